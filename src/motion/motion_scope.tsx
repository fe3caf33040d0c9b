import { createContext, type ReactNode, useContext, useSyncExternalStore } from 'react';

const ReduceContext = createContext<boolean | undefined>(undefined);
const MuteContext = createContext(false);
const reducedMotion = '(prefers-reduced-motion: reduce)';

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
  const system = useSyncExternalStore(listenToSystem, systemReducesMotion);
  return set ?? system;
}

/** True when views must jump to the end of whatever they animate. */
export function useMotionMute(): boolean {
  return useContext(MuteContext);
}

export function systemReducesMotion(): boolean {
  return matchMedia(reducedMotion).matches;
}

function listenToSystem(onChange: () => void): () => void {
  const query = matchMedia(reducedMotion);
  query.addEventListener('change', onChange);
  return () => query.removeEventListener('change', onChange);
}
