import { useEffect, useLayoutEffect, useState } from 'react';
import { MotionDriver } from './motion_driver';
import { useMotionReduce, useMuted } from './motion_scope';

/**
 * A driver that lives as long as the view. When motion becomes reduced, or the view is muted, a running
 * animation ends at once instead of finishing.
 */
export function useDriver(options: { duration: number; reverseDuration?: number; value?: number }) {
  const [driver] = useState(() => new MotionDriver(options));
  const reduce = useMotionReduce();
  const muted = useMuted();
  const { duration, reverseDuration = duration } = options;
  useLayoutEffect(() => {
    driver.duration = duration;
    driver.reverseDuration = reverseDuration;
  }, [driver, duration, reverseDuration]);
  useLayoutEffect(() => {
    if (reduce || muted.value) driver.finish();
    return muted.listen((mute) => mute && driver.finish());
  }, [driver, reduce, muted]);
  useEffect(() => () => driver.stop(), [driver]);
  return driver;
}
