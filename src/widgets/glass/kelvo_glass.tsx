import { createContext, type ReactNode, useContext, useSyncExternalStore } from 'react';
import { systemSetting } from '../../motion/system_setting';

/**
 * How much the device can afford: `premium` blurs and lights the edges, `standard` blurs less, `minimal`
 * shows plain tints.
 */
export type GlassQuality = 'minimal' | 'standard' | 'premium';

const QualityContext = createContext<GlassQuality>('premium');
const TransparencyContext = createContext<boolean | undefined>(undefined);
const reducedTransparency = systemSetting('(prefers-reduced-transparency: reduce)');

/** Sets the quality of every pane below it. */
export function GlassQualityScope({
  quality,
  children,
}: {
  quality: GlassQuality;
  children: ReactNode;
}) {
  return <QualityContext value={quality}>{children}</QualityContext>;
}

export function useGlassQuality(): GlassQuality {
  return useContext(QualityContext);
}

/** Sets reduced transparency for what is below it; elsewhere the system's setting holds. */
export function ReduceTransparencyScope({
  reduce,
  children,
}: {
  reduce: boolean;
  children: ReactNode;
}) {
  return <TransparencyContext value={reduce}>{children}</TransparencyContext>;
}

/** True when panes must be solid. */
export function useReduceTransparency(): boolean {
  const set = useContext(TransparencyContext);
  const system = useSyncExternalStore(reducedTransparency.listen, reducedTransparency.read);
  return set ?? system;
}
