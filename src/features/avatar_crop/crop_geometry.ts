/** How a picture stands under the fixed square that is cut out of it, in CSS pixels of the stage. */

/** Agents have square avatars with round corners, people round ones. */
export type AvatarShape = 'square' | 'round';

export interface Point {
  readonly x: number;
  readonly y: number;
}

export interface Size {
  readonly width: number;
  readonly height: number;
}

/** Where the picture's upper left corner is, and how many pixels of the stage one of its own takes. */
export interface Placement extends Point {
  readonly scale: number;
}

export interface CropFrame {
  readonly stage: Size;
  /** Of the square, which stands in the middle of the stage. */
  readonly side: number;
  readonly picture: Size;
  /** How many times larger than needed the picture can be made. */
  readonly maxZoom: number;
}

interface Square extends Point {
  readonly side: number;
}

const maxOutput = 512;

function squareOf({ stage, side }: CropFrame): Square {
  return { x: (stage.width - side) / 2, y: (stage.height - side) / 2, side };
}

/** At this scale the picture's shorter side just fills the square. */
export function baseScaleOf({ side, picture }: CropFrame): number {
  return side / Math.min(picture.width, picture.height);
}

/** The picture in the middle of the stage. */
export function centred({ stage, picture }: CropFrame, scale: number): Placement {
  return {
    x: (stage.width - picture.width * scale) / 2,
    y: (stage.height - picture.height * scale) / 2,
    scale,
  };
}

/** The nearest placement at which the picture covers the whole square. */
export function covering(frame: CropFrame, { x, y, scale: wanted }: Placement): Placement {
  const { picture, maxZoom } = frame;
  const base = baseScaleOf(frame);
  const scale = clamp(wanted, base, base * maxZoom);
  const square = squareOf(frame);
  const along = (at: number, start: number, length: number) =>
    clamp(at, start + square.side - length * scale, start);
  return {
    x: along(x, square.x, picture.width),
    y: along(y, square.y, picture.height),
    scale,
  };
}

/** Zooms, and takes the point of the picture that was at `from` to `to`. */
export function zoomed(
  frame: CropFrame,
  start: Placement,
  { from, to, scale: wanted }: { from: Point; to: Point; scale: number },
): Placement {
  const base = baseScaleOf(frame);
  const scale = clamp(wanted, base, base * frame.maxZoom);
  const grown = scale / start.scale;
  return {
    x: to.x - (from.x - start.x) * grown,
    y: to.y - (from.y - start.y) * grown,
    scale,
  };
}

/** Where a slider from 0 to 1 stands, along which the picture grows evenly. */
export function sliderOfScale(frame: CropFrame, scale: number): number {
  return clamp(Math.log(scale / baseScaleOf(frame)) / Math.log(frame.maxZoom), 0, 1);
}

export function scaleOfSlider(frame: CropFrame, value: number): number {
  return baseScaleOf(frame) * frame.maxZoom ** value;
}

/** What lies under the square, in pixels of the picture. */
export function sourceOf(frame: CropFrame, { x, y, scale }: Placement): Square {
  const { picture } = frame;
  const square = squareOf(frame);
  const side = Math.min(square.side / scale, picture.width, picture.height);
  return {
    x: clamp((square.x - x) / scale, 0, picture.width - side),
    y: clamp((square.y - y) / scale, 0, picture.height - side),
    side,
  };
}

/** How many pixels an avatar gets on each side: no more than the picture has there. */
export function outputSideOf(sourceSide: number): number {
  return Math.max(1, Math.min(maxOutput, Math.round(sourceSide)));
}

function clamp(value: number, least: number, most: number): number {
  return Math.min(most, Math.max(least, value));
}
