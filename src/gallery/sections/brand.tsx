/*
 * Shows the brand mark in three sizes and the lockup both in motion and held at fixed moments of
 * its intro. The lockup draws whatever time it is given, so a driver and a plain notifier serve
 * alike.
 */
import { useState } from 'react';
import { ValueNotifier } from '../../core/notifier';
import { linear } from '../../motion/curves';
import { MotionDriver } from '../../motion/motion_driver';
import { KelvoLockup, lockupMetrics } from '../../widgets/brand/kelvo_lockup';
import { KelvoMark } from '../../widgets/brand/kelvo_mark';
import { Group } from '../group';

/** Seconds into the intro. */
const moments = [0.2, 0.45, 0.7, 1, 1.2, 1.6, 2, 2.4, 2.95, 3.2].map((t) => new ValueNotifier(t));

function Demo() {
  // Ten seconds lies well past the last of the moments, 3.2.
  const [time] = useState(() => new MotionDriver({ duration: 0, value: 10 }));
  // Goes back to 0 first, so it can be played again. The duration is in seconds and is also the
  // target; times 1000 it is the running time, so with the linear curve the intro runs at its real
  // speed.
  const play = () => {
    const { duration } = lockupMetrics(true);
    time.value = 0;
    void time.animateTo(duration, duration * 1000, linear);
  };
  return (
    <>
      <Group title="Mark">
        {[120, 64, 32].map((size) => (
          <KelvoMark key={size} size={size} />
        ))}
      </Group>
      <Group title="Lockup">
        <KelvoLockup zh time={time} />
        <KelvoLockup zh={false} time={time} />
        <button type="button" onClick={play}>
          play the intro
        </button>
      </Group>
      <Group title="Moments of the intro">
        {moments.map((moment) => (
          <KelvoLockup key={moment.value} zh time={moment} />
        ))}
      </Group>
    </>
  );
}

export default { title: 'Brand', Demo };
