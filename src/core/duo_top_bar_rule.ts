import type { DuoTopBarRegion } from './duo_strip_regions';

/** The part of the window that a page takes, in the coordinates of the window. */
export interface DuoPane {
  readonly left: number;
  readonly right: number;
}

/** What a page asks for its top bar. */
export interface DuoTopBar {
  /** Where the bar stands unless it is lifted. */
  readonly barTop: number;
  readonly barHeight: number;
  /** A lifted bar must leave its title this much; 0 for a bar that can do without one. */
  readonly minTitleWidth?: number;
  /** What the title leaves free before it, for a button that leads back. */
  readonly leadPad?: number;
  readonly normalRightPad?: number;
  /** Of the buttons at the end, and the gap before them. */
  readonly trailWidth?: number;
  readonly trailTitleGap?: number;
}

/** Where a top bar stands, and what is around it. */
export interface DuoTopBarLayout {
  /** The bar stands in the area at the top that the system shares with the app. */
  readonly lifted: boolean;
  /** The pane reaches under the corner that the system keeps. */
  readonly crossesSystemCorner: boolean;
  readonly barTop: number;
  readonly barHeight: number;
  /** Where content begins that scrolls under the bar. */
  readonly contentTop: number;
  /** Where what floats below the bar begins. */
  readonly floaterTop: number;
  /** Between the bar's last button and the edge of the pane. */
  readonly rightInset: number;
  /** Between the title and the edges of the pane, for a lifted bar beside the corner. */
  readonly titleLeft?: number;
  readonly titleRight?: number;
  /** The room for the title, where the window has such an area. */
  readonly titleAvail: number;
}

const liftedMiddle = 46;
const floaterGap = 6;
const tiny = 0.000001;

/** Without a region, all bars are normal. */
export function of(
  region: DuoTopBarRegion | undefined,
  pane: DuoPane,
  bar: DuoTopBar,
): DuoTopBarLayout {
  return region ? resolvePane(region, pane, bar) : normal(bar);
}

export function normal({ barTop, barHeight, normalRightPad = 16 }: DuoTopBar): DuoTopBarLayout {
  const contentTop = barTop + barHeight;
  return {
    lifted: false,
    crossesSystemCorner: false,
    barTop,
    barHeight,
    contentTop,
    floaterTop: contentTop + floaterGap,
    rightInset: normalRightPad,
    titleAvail: 0,
  };
}

/** Lifts the bar if the region is high enough for it, and wide enough for what is on it. */
function resolvePane(region: DuoTopBarRegion, pane: DuoPane, bar: DuoTopBar): DuoTopBarLayout {
  const { barHeight, minTitleWidth = 0, leadPad = 16, normalRightPad = 16 } = bar;
  const { trailWidth = 0, trailTitleGap = 8 } = bar;
  const barTop = liftedMiddle - barHeight / 2;
  const barBottom = barTop + barHeight;
  if (barTop < -tiny || barBottom > region.bottom + tiny) return normal(bar);

  const width = Math.max(0, pane.right - pane.left);
  const trail = trailWidth > 0 ? trailWidth + trailTitleGap : 0;
  const lifted = { ...normal({ ...bar, barTop }), lifted: true };
  if (isBesideCorner(region, pane)) {
    return { ...lifted, titleAvail: Math.max(0, width - leadPad - normalRightPad - trail) };
  }

  const rightInset = Math.max(normalRightPad, pane.right - region.maxRight);
  const titleAvail = width - rightInset - trail - leadPad;
  const fits =
    minTitleWidth > 0
      ? titleAvail >= minTitleWidth - tiny
      : width - rightInset - trailWidth >= leadPad - tiny;
  if (!fits) return { ...normal(bar), crossesSystemCorner: true, titleAvail };
  const contentTop = Math.max(barBottom, region.bottom);
  return {
    ...lifted,
    crossesSystemCorner: true,
    contentTop,
    floaterTop: contentTop + floaterGap,
    rightInset,
    titleLeft: leadPad,
    titleRight: rightInset + trail,
    titleAvail,
  };
}

/** The pane ends before the corner that the system keeps. */
function isBesideCorner(region: DuoTopBarRegion, pane: DuoPane): boolean {
  return pane.right <= region.maxRight + tiny;
}

/** Where the me tab, which has no bar, begins under such an area; undefined where it begins as ever. */
export function meTabHeroTopPadding(
  region: DuoTopBarRegion | undefined,
  pane: DuoPane,
): number | undefined {
  return region && isBesideCorner(region, pane) ? 76 : undefined;
}
