import { type CssCurve, cubic } from './curves';

/** Pages, sheets, and scrolling that follows. */
export const glide: CssCurve = cubic(0.32, 0.72, 0, 1);
/** Fades, scale-ins, menus. */
export const quint: CssCurve = cubic(0.23, 1, 0.32, 1);
/** Press release and pop-in; overshoots before it settles. */
export const spring: CssCurve = cubic(0.34, 1.3, 0.64, 1);

/** Durations in milliseconds. */
export const press = 60;
export const exit = 120;
export const quick = 150;
export const base = 200;
export const page = 240;
