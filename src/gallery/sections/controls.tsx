import { useState } from 'react';
import { KelvoDecisionMark, KelvoDecisionQ } from '../../widgets/controls/decision_mark';
import { MobileSwitch } from '../../widgets/controls/mobile_switch';
import { KelvoPillButton } from '../../widgets/controls/pill_button';
import { KelvoTag } from '../../widgets/controls/tag';
import styles from './controls.module.css';

const sizes = ['small', 'regular', 'large'] as const;

function Demo() {
  const [on, setOn] = useState(false);
  return (
    <>
      <div className={styles.row}>
        {sizes.map((size) => (
          <KelvoTag key={size} label="Agent" size={size} />
        ))}
        {sizes.map((size) => (
          <KelvoTag key={size} label="负责人" size={size} look="accent" />
        ))}
        <KelvoDecisionMark count={3} size="row" />
        <KelvoDecisionMark count={120} size="row" />
        <KelvoDecisionMark count={2} size="bubble" />
        <KelvoDecisionQ diameter={18} />
      </div>
      <div className={`${styles.row} ${styles.selected}`}>
        <KelvoTag label="Agent" look="inverted" />
        <KelvoDecisionMark count={3} size="row" inverted />
        <KelvoDecisionMark count={2} size="bubble" />
      </div>
      <div className={styles.row}>
        <MobileSwitch value={on} />
        <MobileSwitch value={!on} />
        <KelvoPillButton label="切换" onClick={() => setOn(!on)} />
        <KelvoPillButton label="正在保存" busy onClick={() => undefined} />
      </div>
    </>
  );
}

export default { title: 'Controls', Demo };
