import { useEffect, useLayoutEffect, useState } from 'react';
import { MotionDriver } from './motion_driver';
import { useMotionMute, useMotionReduce } from './motion_scope';

/**
 * A driver that lives as long as the view. When motion becomes reduced, or the view is muted, a running
 * animation ends at once instead of finishing.
 */
export function useDriver(options: { duration: number; reverseDuration?: number; value?: number }) {
  const [driver] = useState(() => new MotionDriver(options));
  const reduce = useMotionReduce();
  const mute = useMotionMute();
  const { duration, reverseDuration = duration } = options;
  useLayoutEffect(() => {
    driver.duration = duration;
    driver.reverseDuration = reverseDuration;
  }, [driver, duration, reverseDuration]);
  useLayoutEffect(() => {
    if (reduce || mute) driver.finish();
  }, [driver, reduce, mute]);
  useEffect(() => () => driver.stop(), [driver]);
  return driver;
}
