import type { ReactNode } from 'react';
import type { Listenable, ValueListenable } from '../../core/notifier';
import type { CssCurve } from '../curves';
import type { PageEntry } from './page_stack';

/**
 * Something that can be pushed on a `PageStack`: a page, a sheet, an alert, a menu. `MotionRoutes` makes
 * them. `T` is what it is closed with.
 */
export interface MotionRoute<T = void> {
  /** Gives the view to show. It closes itself with `page.pop(result)`. */
  build(page: PageEntry<T>): ReactNode;
  /** Covers the whole stack, so that what is beneath can be hidden once this one stands. */
  readonly opaque: boolean;
  readonly motion: RouteMotion;
  /** Takes the place of `motion` when the member wants reduced motion. */
  readonly reducedMotion: RouteMotion;
  /** The page beneath gives way to the side. */
  readonly shiftsBeneath?: boolean;
  /** What a screen reader takes it for; its name is its first heading. */
  readonly role: 'region' | 'dialog' | 'alertdialog';
  /** What lies between this and the page beneath; without one this is a page. */
  readonly barrier?: RouteBarrier;
  /** The focus stays on the page beneath, and with it the on-screen keyboard. */
  readonly leavesFocus?: boolean;
  /** It does by itself what the member asks of it: it stays when the part of the app goes that has opened it. */
  readonly actsAlone?: boolean;
  /** Puts the panel somewhere; without it the view has the whole area. */
  readonly placement?: PanelPlacement;
}

/** How a route comes and goes; `v` is 0 when it is away and 1 when it stands. */
export interface RouteMotion {
  /** Milliseconds for the whole way in. */
  readonly enter: number;
  /** Milliseconds for the whole way out. */
  readonly exit: number;
  readonly curve: CssCurve;
  readonly fades?: boolean;
  /** The CSS transform at `v`, changing evenly with it. */
  readonly transform?: (v: number) => string;
  /** Fades out at the size that it had reached, rather than shrinking back. */
  readonly keepsSize?: boolean;
}

/** Takes every touch beside the panel. */
export interface RouteBarrier {
  /** What a screen reader calls it. */
  readonly label: string;
  /** A CSS colour; transparent when absent. */
  readonly color?: string;
  /** Whether a tap beside the panel, or Escape, closes it; always when absent. */
  readonly dismissible?: ValueListenable<boolean>;
}

interface Size {
  readonly width: number;
  readonly height: number;
}

/** Decides where a panel stands, in the coordinates of the window. */
export interface PanelPlacement {
  /** The most height that the panel may take. */
  maxHeight?(area: DOMRectReadOnly): number;
  /** `origin` is the point of the panel that stays in place while it grows, as CSS writes it. */
  place(panel: Size, area: DOMRectReadOnly): { left: number; top: number; origin?: string };
  /** Tells when the panel may belong elsewhere, though neither it nor the area has another size. */
  readonly changes?: Listenable;
}
