/**
 * Where a picture or video stands that fills the screen, in CSS pixels. An offset says how far it was moved from the
 * middle of the view; it is scaled about that middle first.
 */

export interface Size {
  readonly width: number;
  readonly height: number;
}

export interface Offset {
  readonly x: number;
  readonly y: number;
}

/** How a picture of this size stands in the view: moved and zoomed. */
export interface Stand {
  readonly offset: Offset;
  readonly scale: number;
}

/** The picture's size at scale 1, and the view that it stands in. */
export interface Stage {
  readonly contain: Size;
  readonly view: Size;
}

export const atRest: Stand = { offset: { x: 0, y: 0 }, scale: 1 };

const maxScale = 4;
const doubleTapScale = 2.4;
/** How much of the finger's way a picture goes beyond its edge. */
const band = 1 / 3;

/** The largest size of these proportions that fits into the view; small pictures grow to it too. */
export function containSize(raw: Size, view: Size): Size {
  if (Math.min(raw.width, raw.height, view.width, view.height) <= 0) return view;
  const factor = Math.min(view.width / raw.width, view.height / raw.height);
  return { width: raw.width * factor, height: raw.height * factor };
}

/** The nearest offset at which no gap shows beside a picture that is larger than the view. */
export function clampOffset({ offset, scale }: Stand, { contain, view }: Stage): Offset {
  const clamp = (at: number, size: number, room: number) => {
    const most = Math.max(0, (size * scale - room) / 2);
    return Math.min(most, Math.max(-most, at));
  };
  return {
    x: clamp(offset.x, contain.width, view.width),
    y: clamp(offset.y, contain.height, view.height),
  };
}

/** Beyond its edge the picture follows the finger only a part of the way. */
export function rubberBand(stand: Stand, stage: Stage): Offset {
  return stretch(stand, stage, band);
}

/** Where the finger has to be for `rubberBand` to give this offset. */
export function unRubberBand(stand: Stand, stage: Stage): Offset {
  return stretch(stand, stage, 1 / band);
}

function stretch(stand: Stand, stage: Stage, factor: number): Offset {
  const edge = clampOffset(stand, stage);
  const { x, y } = stand.offset;
  return { x: edge.x + (x - edge.x) * factor, y: edge.y + (y - edge.y) * factor };
}

/** Keeps the point of the picture that was between the fingers there, wherever they go. */
export function scaleGesture(
  { from, to, zoom }: { from: Offset; to: Offset; zoom: number },
  start: Stand,
  view: Size,
): Stand {
  const scale = Math.min(maxScale, Math.max(1, start.scale * zoom));
  const grown = scale / start.scale;
  const along = (focus: number, first: number, offset: number, room: number) =>
    focus - room / 2 - (first - room / 2 - offset) * grown;
  return {
    scale,
    offset: {
      x: along(to.x, from.x, start.offset.x, view.width),
      y: along(to.y, from.y, start.offset.y, view.height),
    },
  };
}

/** Zooms in on the tapped point, or out again. */
export function doubleTapTarget(tap: Offset, stand: Stand, stage: Stage): Stand {
  if (stand.scale > 1.01) return atRest;
  const zoom = doubleTapScale / stand.scale;
  const target = scaleGesture({ from: tap, to: tap, zoom }, stand, stage.view);
  return { ...target, offset: clampOffset(target, stage) };
}

/** How much is left of the backdrop when the picture is pulled down by `y`. */
export function dismissOpacity(y: number): number {
  return Math.min(1, Math.max(0, 1 - Math.max(0, y) / 400));
}

/** How much smaller the picture gets meanwhile. */
export function dismissScale(y: number): number {
  return Math.max(0.7, 1 - (Math.max(0, y) / 100) * 0.06);
}
