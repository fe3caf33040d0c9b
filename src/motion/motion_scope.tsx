import {
  createContext,
  type ReactNode,
  useContext,
  useLayoutEffect,
  useState,
  useSyncExternalStore,
} from 'react';
import { type ValueListenable, ValueNotifier } from '../core/notifier';
import { useValue } from '../core/use_value';
import { systemSetting } from './system_setting';

const ReduceContext = createContext<boolean | undefined>(undefined);
const MuteContext = createContext<ValueListenable<boolean>>(new ValueNotifier(false));
/** What the system says; views have `useMotionReduce`. */
export const reducedMotion = systemSetting('(prefers-reduced-motion: reduce)');

/** Sets reduced motion for what is below it; elsewhere the system's setting holds. */
export function MotionReduceScope({ reduce, children }: { reduce: boolean; children: ReactNode }) {
  return <ReduceContext value={reduce}>{children}</ReduceContext>;
}

/**
 * Switches off the motion of what is below it: a hidden tab, a covered page. The element around it carries
 * `data-muted` at the same time, for the transitions and endless animations of style sheets. These name what they mean
 * by its class: with `[data-muted] *` the browser would look at every element of the page.
 */
export function MotionMuteScope({ mute, children }: { mute: boolean; children: ReactNode }) {
  const outer = useContext(MuteContext);
  // A notifier, because a whole page would render again with every change of a context's value.
  const [muted] = useState(() => new ValueNotifier(outer.value || mute));
  useLayoutEffect(() => {
    const update = () => {
      muted.value = outer.value || mute;
    };
    update();
    return outer.listen(update);
  }, [muted, outer, mute]);
  return <MuteContext value={muted}>{children}</MuteContext>;
}

/** True when movement must give way to short fades. */
export function useMotionReduce(): boolean {
  const set = useContext(ReduceContext);
  const system = useSyncExternalStore(reducedMotion.listen, reducedMotion.read);
  return set ?? system;
}

/** True when views must jump to the end of whatever they animate. */
export function useMotionMute(): boolean {
  return useValue(useMuted());
}

/** The same for effects and handlers: the view does not render when it changes. */
export function useMuted(): ValueListenable<boolean> {
  return useContext(MuteContext);
}
