import { useState } from 'react';
import { linear } from '../../motion/curves';
import { MotionDriver } from '../../motion/motion_driver';
import { KelvoLockup, lockupMetrics } from '../../widgets/brand/kelvo_lockup';
import { KelvoMark } from '../../widgets/brand/kelvo_mark';
import styles from './brand.module.css';

function Demo() {
  const [time] = useState(() => new MotionDriver({ duration: 0, value: 10 }));
  const play = () => {
    const { duration } = lockupMetrics(true);
    time.value = 0;
    void time.animateTo(duration, duration * 1000, linear);
  };
  return (
    <div className={styles.marks}>
      <KelvoMark size={120} />
      <KelvoMark size={32} />
      <KelvoLockup zh time={time} />
      <KelvoLockup zh={false} time={time} />
      <button type="button" onClick={play}>
        play the intro
      </button>
    </div>
  );
}

export default { title: 'Brand', Demo };
