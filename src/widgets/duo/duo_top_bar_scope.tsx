import type { ReactNode } from 'react';
import { type SystemReservedRegions, topBarRegionOf } from '../../core/duo_strip_regions';
import type { ValueListenable } from '../../core/notifier';
import { useRead, useValue } from '../../core/use_value';
import { useOverlayHost } from '../overlays/overlay_context';
import { DuoTopBarRegionContext } from './duo_top_bar';

/** Gives the top bars below it the area that the host reports for them. */
export function DuoTopBarScope({
  report,
  children,
}: {
  report: ValueListenable<SystemReservedRegions | undefined>;
  children: ReactNode;
}) {
  const { metrics } = useOverlayHost();
  const told = useValue(report);
  const region = useRead(metrics, (metrics) => topBarRegionOf(told, metrics.value));
  return <DuoTopBarRegionContext value={region}>{children}</DuoTopBarRegionContext>;
}
