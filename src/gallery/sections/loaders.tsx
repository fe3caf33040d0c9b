import { useState } from 'react';
import { ValueNotifier } from '../../core/notifier';
import { KelvoTabBadge } from '../../widgets/icons/tab_badge';
import { KelvoBreatheDot } from '../../widgets/loaders/breathe_dot';
import { KelvoSpinLoader } from '../../widgets/loaders/spin_loader';
import { KelvoThinkWave } from '../../widgets/loaders/think_wave';
import styles from './loaders.module.css';

function Demo() {
  const [count] = useState(() => new ValueNotifier(3));
  return (
    <>
      <div className={styles.row}>
        <KelvoSpinLoader size={14} />
        <KelvoSpinLoader size={24} />
        <KelvoThinkWave />
        <KelvoBreatheDot size={8} className={styles.busy} />
        <KelvoBreatheDot size={14} className={styles.ringed} />
      </div>
      <div className={styles.row}>
        <KelvoTabBadge changes={count} count={() => count.value} />
        <KelvoTabBadge changes={count} count={() => count.value} compact />
        {[0, 3, 42, 100].map((value) => (
          <button
            key={value}
            type="button"
            onClick={() => {
              count.value = value;
            }}
          >
            {value}
          </button>
        ))}
      </div>
    </>
  );
}

export default { title: 'Loaders and tab badge', Demo };
