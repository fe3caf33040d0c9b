/*
 * Shows the spinners, the thinking and busy indicators, and the tab badge. All but the badge are
 * fixed samples in different sizes. The two badges share one `ValueNotifier`, which the numbered
 * buttons write to, so the normal and the compact form can be compared at the same count.
 */
import { useState } from 'react';
import { ValueNotifier } from '../../core/notifier';
import { KelvoTabBadge } from '../../widgets/icons/tab_badge';
import { KelvoBreatheDot } from '../../widgets/loaders/breathe_dot';
import { KelvoSpinLoader } from '../../widgets/loaders/spin_loader';
import { KelvoThinkWave } from '../../widgets/loaders/think_wave';
import { Group } from '../group';
import styles from './loaders.module.css';

function Demo() {
  // State is used here just to keep the same notifier across renders. Assigning its `value` does
  // not re-render `Demo`; the badges get the notifier as `changes` and read the number through the
  // `count` callback.
  const [count] = useState(() => new ValueNotifier(3));
  return (
    <>
      <Group title="Spinners; the last one stands still under reduced motion">
        {[14, 16, 20, 24].map((size) => (
          <KelvoSpinLoader key={size} size={size} />
        ))}
        <KelvoSpinLoader size={24} stillOnReduce />
      </Group>
      <Group title="Thinking, and busy">
        <KelvoThinkWave />
        <KelvoThinkWave />
        <KelvoBreatheDot size={7} className={styles.busy} />
        <KelvoBreatheDot size={8} className={styles.busy} />
        <KelvoBreatheDot size={14} className={styles.ringed} />
      </Group>
      <Group title="Tab badges">
        <KelvoTabBadge changes={count} count={() => count.value} />
        <KelvoTabBadge changes={count} count={() => count.value} compact />
        {[0, 3, 42, 100].map((value) => (
          <button
            key={value}
            type="button"
            onClick={() => {
              // Starting from 3, the choices cover zero and counts of one, two and three digits.
              count.value = value;
            }}
          >
            {value}
          </button>
        ))}
      </Group>
    </>
  );
}

export default { title: 'Loaders and tab badge', Demo };
