import type { DuoStripSide, DuoWindow } from './duo_layout';
import {
  isAbout,
  occlusions,
  type Rect,
  resolve as resolveStrip,
  type SystemReservedRegions,
  stripOf,
} from './duo_strip_regions';

/** `fallback`: there is a strip, but no room in it for the tabs. `tight`: they stand closer together. */
type DuoStripDockMode = 'none' | 'fallback' | 'normal' | 'tight';

/** Where the tab bar stands when it leaves the foot of the window for a strip at the side. */
export interface DuoStripDockLayout {
  readonly mode: DuoStripDockMode;
  readonly side?: DuoStripSide;
  /** The bar; absent when it stays at the foot. */
  readonly capsule?: Rect;
  /** The places of the four tabs on it. */
  readonly slots: readonly Rect[];
}

const capsuleWidth = 56;
const slotWidth = 48;
const padding = 4;
const sizes = {
  normal: { height: 212, slot: 48, gap: 4 },
  tight: { height: 190, slot: 44, gap: 2 },
} as const;

export function resolve(
  report: SystemReservedRegions | undefined,
  window: DuoWindow,
): DuoStripDockLayout {
  const geometry = resolveStrip(report, window);
  if (!geometry) return { mode: 'none', slots: [] };
  const { side, strip } = geometry;
  const room = largest(geometry.free.flatMap((free) => usable(free, strip, window) ?? []));
  const height = room ? room.bottom - room.top : 0;
  if (!room || height < 196) return { mode: 'fallback', side, slots: [] };

  const mode = height < 228 ? 'tight' : 'normal';
  const size = sizes[mode];
  // Its middle stands 48 from the edge of the window, in a strip that is wide enough.
  const wanted = (side === 'left' ? strip.left + 48 : strip.right - 48) - capsuleWidth / 2;
  const left = Math.min(Math.max(wanted, strip.left), strip.right - capsuleWidth);
  const top = room.bottom - size.height;
  return {
    mode,
    side,
    capsule: { left, top, right: left + capsuleWidth, bottom: room.bottom },
    slots: [0, 1, 2, 3].map((index) => {
      const slotTop = top + padding + index * (size.slot + size.gap);
      const slotLeft = left + padding;
      return {
        left: slotLeft,
        top: slotTop,
        right: slotLeft + slotWidth,
        bottom: slotTop + size.slot,
      };
    }),
  };
}

/** The window has a strip, but the host has not confirmed it yet: it may be about to turn. */
export function isTransientMismatch(
  report: SystemReservedRegions | undefined,
  window: DuoWindow,
  initialPending: boolean,
): boolean {
  const found = stripOf(window);
  if (!found) return false;
  if (initialPending) return true;
  if (!report?.supported) return false;
  if (!isAbout(report, window)) return true;
  const elsewhere = found.side === 'left' ? 'trailing' : 'leading';
  return report.verticalBarEdge === elsewhere || occlusions(report, found.strip).length === 0;
}

/** What is left of a free part between its margins; none when they take it all. */
function usable(free: Rect, strip: Rect, { viewPadding }: DuoWindow): Rect | undefined {
  const atFoot = free.bottom >= strip.bottom - 0.5;
  const top = free.top + 12;
  const bottom = free.bottom - (atFoot ? Math.max(viewPadding.bottom, 16) : 12);
  return bottom > top ? { ...free, top, bottom } : undefined;
}

/** The highest; of two that are as good as equal, the lower one. */
function largest(rooms: readonly Rect[]): Rect | undefined {
  const heightOf = ({ top, bottom }: Rect) => bottom - top;
  return rooms.reduce<Rect | undefined>((best, room) => {
    const more = best ? heightOf(room) - heightOf(best) : Number.POSITIVE_INFINITY;
    return more > 0.5 || (more >= -0.5 && room.bottom > (best?.bottom ?? 0)) ? room : best;
  }, undefined);
}
