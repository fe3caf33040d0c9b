import { createContext, type ReactNode, useContext, useSyncExternalStore } from 'react';
import { systemSetting } from './system_setting';

const ReduceContext = createContext<boolean | undefined>(undefined);
const MuteContext = createContext(false);
const reducedMotion = systemSetting('(prefers-reduced-motion: reduce)');

/** Sets reduced motion for what is below it; elsewhere the system's setting holds. */
export function MotionReduceScope({ reduce, children }: { reduce: boolean; children: ReactNode }) {
  return <ReduceContext value={reduce}>{children}</ReduceContext>;
}

/** Switches off the motion of what is below it: a hidden tab, a covered page. */
export function MotionMuteScope({ mute, children }: { mute: boolean; children: ReactNode }) {
  const outer = useContext(MuteContext);
  return <MuteContext value={outer || mute}>{children}</MuteContext>;
}

/** True when movement must give way to short fades. */
export function useMotionReduce(): boolean {
  const set = useContext(ReduceContext);
  const system = useSyncExternalStore(reducedMotion.listen, reducedMotion.read);
  return set ?? system;
}

/** True when views must jump to the end of whatever they animate. */
export function useMotionMute(): boolean {
  return useContext(MuteContext);
}
