import * as BreakpointResolver from './breakpoint_resolver';

interface Insets {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
}

/** What the rules for strips look at. */
export interface DuoWindow {
  readonly width: number;
  readonly height: number;
  readonly heightBefore?: number;
  /** What system bars and cut-outs cover. */
  readonly viewPadding: Insets;
}

export type DuoStripSide = 'left' | 'right';

/** Some devices keep a strip along one side of the window for themselves: the side that it is on. */
export function stripSideOf({ viewPadding: { left, right } }: DuoWindow): DuoStripSide | undefined {
  if (left >= 64 && right <= 1) return 'left';
  return right >= 64 && left <= 1 ? 'right' : undefined;
}

/** What pages keep free at the top: buttons must not touch the edge, also where the system covers nothing. */
export function topPaddingOf(window: Pick<DuoWindow, 'viewPadding'>): number {
  return Math.max(window.viewPadding.top, 8);
}

/** A phone on its side, next to a strip: there is little height, and the tab bar takes less of it. */
export function isCompactLandscape(window: DuoWindow): boolean {
  const side = stripSideOf(window);
  if (!side) return false;
  const { height, heightBefore } = window;
  const width = window.width - window.viewPadding[side];
  const form = BreakpointResolver.resolve({ width, height, heightBefore });
  return form === 'phone' && width > height && height <= 500;
}
