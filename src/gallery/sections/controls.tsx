/*
 * Sets out the small controls side by side: tags, decision marks, switches and pill buttons. The
 * tags and marks are fixed samples, some repeated in inverted form on a green surface. The one
 * piece of state is `on`, which a pill button flips for both switches.
 */
import { useState } from 'react';
import { KelvoDecisionMark, KelvoDecisionQ } from '../../widgets/controls/decision_mark';
import { MobileSwitch } from '../../widgets/controls/mobile_switch';
import { KelvoPillButton } from '../../widgets/controls/pill_button';
import { KelvoTag } from '../../widgets/controls/tag';
import { Group } from '../group';

/**
 * Mapped over once for each look of the tag. The repeated keys do not clash, because React
 * compares keys within one array and each `map` makes its own.
 */
const sizes = ['small', 'regular', 'large'] as const;

/**
 * The switches receive `on` and `!on`, so they show opposite positions and a click on 切换 moves
 * both at once: off and on become on and off. They get no handler here, which leaves that button
 * as their sole control.
 */
function Demo() {
  const [on, setOn] = useState(false);
  return (
    <>
      <Group title="Tags">
        {sizes.map((size) => (
          <KelvoTag key={size} label="Agent" size={size} />
        ))}
        {sizes.map((size) => (
          <KelvoTag key={size} label="负责人" size={size} look="accent" />
        ))}
      </Group>
      <Group title="Decision marks">
        <KelvoDecisionMark count={3} size="row" />
        <KelvoDecisionMark count={120} size="row" />
        <KelvoDecisionMark count={2} size="bubble" />
        {[12, 14, 18].map((diameter) => (
          <KelvoDecisionQ key={diameter} diameter={diameter} />
        ))}
      </Group>
      <Group title="On a selected row" surface="var(--green)">
        {sizes.map((size) => (
          <KelvoTag key={size} label="Agent" size={size} look="inverted" />
        ))}
        <KelvoDecisionMark count={3} size="row" inverted />
        <KelvoDecisionMark count={2} size="bubble" />
      </Group>
      <Group title="Switches and pill buttons">
        <MobileSwitch value={on} />
        <MobileSwitch value={!on} />
        <KelvoPillButton label="切换" onClick={() => setOn(!on)} />
        <KelvoPillButton label="正在保存" busy onClick={() => undefined} />
      </Group>
    </>
  );
}

export default { title: 'Controls', Demo };
