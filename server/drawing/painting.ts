/*
 * Paints smooth-edged shapes into an RGB buffer and hands it over as a PNG. A shape is a function
 * that gives a point's distance from its edge, and `fill` turns that distance into how much of a
 * pixel is covered. Because shapes are plain functions, callers can combine them with `Math.max`,
 * `Math.abs` or a minus sign before filling. There are no layers: each call blends into what is
 * already there, so the order of calls decides what lies on top.
 */
import { encodePng } from './png';

export type Colour = readonly [red: number, green: number, blue: number];

/** How far a point lies outside a shape; negative inside. */
export type Shape = (x: number, y: number) => number;

/**
 * In pixels, fractions allowed. Sides may lie outside the picture, since `fill` clips them.
 */
export interface Box {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
}

/** A picture in the making; every shape gets smooth edges. */
export class Painting {
  /**
   * Three bytes per pixel, row by row, black at first. The clamped array rounds and limits what is
   * written, so colours may be fractions.
   */
  private readonly rgb: Uint8ClampedArray;

  constructor(
    readonly width: number,
    readonly height: number,
  ) {
    this.rgb = new Uint8ClampedArray(width * height * 3);
  }

  /** Colours everything anew, row by row; `down` runs from 0 at the top to 1. */
  wash(colourAt: (down: number) => Colour): void {
    for (let y = 0; y < this.height; y++) {
      const [red, green, blue] = colourAt(y / this.height);
      const end = (y + 1) * this.width * 3;
      for (let at = y * this.width * 3; at < end; at += 3) {
        this.rgb[at] = red;
        this.rgb[at + 1] = green;
        this.rgb[at + 2] = blue;
      }
    }
  }

  /**
   * The box only limits which pixels are tried and so saves time; one that is smaller than the
   * shape cuts it off.
   */
  fill(colour: Colour, shape: Shape, box: Partial<Box> = {}, opacity = 1): void {
    const left = Math.max(0, Math.floor(box.left ?? 0));
    const right = Math.min(this.width, Math.ceil(box.right ?? this.width));
    const bottom = Math.min(this.height, Math.ceil(box.bottom ?? this.height));
    for (let y = Math.max(0, Math.floor(box.top ?? 0)); y < bottom; y++) {
      for (let x = left; x < right; x++) {
        // Measured at the middle of the pixel. A point 0.2 outside still gives a cover of 0.3, one
        // on the edge 0.5, and from 0.5 inside it is full.
        const cover = 0.5 - shape(x + 0.5, y + 0.5);
        if (cover > 0) this.blend(x, y, colour, Math.min(cover, 1) * opacity);
      }
    }
  }

  disc(colour: Colour, x: number, y: number, radius: number, opacity = 1): void {
    // One pixel wider than the disc, which leaves room for the soft edge.
    const box = { left: x - radius - 1, right: x + radius + 1, top: y - radius - 1 };
    this.fill(colour, disc(x, y, radius), { ...box, bottom: y + radius + 1 }, opacity);
  }

  rect(colour: Colour, box: Box, corner = 0, opacity = 1): void {
    this.fill(colour, rect(box, corner), box, opacity);
  }

  toPng(): Buffer {
    return encodePng(this.width, this.height, this.rgb);
  }

  /**
   * Expects a point within the picture, which the clipping in `fill` ensures. At opacity 0.25, a
   * 200 over a 100 gives 125.
   */
  private blend(x: number, y: number, [red, green, blue]: Colour, opacity: number): void {
    const { rgb } = this;
    const at = (y * this.width + x) * 3;
    rgb[at] = (rgb[at] as number) * (1 - opacity) + red * opacity;
    rgb[at + 1] = (rgb[at + 1] as number) * (1 - opacity) + green * opacity;
    rgb[at + 2] = (rgb[at + 2] as number) * (1 - opacity) + blue * opacity;
  }
}

export const disc =
  (centreX: number, centreY: number, radius: number): Shape =>
  (x, y) =>
    Math.sqrt((x - centreX) ** 2 + (y - centreY) ** 2) - radius;

export const rect =
  ({ left, top, right, bottom }: Box, corner: number): Shape =>
  (x, y) => {
    // How far the point lies beyond the box once that is shrunk by `corner` on each side. For a
    // box from 0 to 10 with corner 2, the point (11, 5) gives 3 and -3, hence a distance of 1.
    const outX = Math.max(left + corner - x, x - right + corner);
    const outY = Math.max(top + corner - y, y - bottom + corner);
    if (outX <= 0 || outY <= 0) return Math.max(outX, outY) - corner;
    // Beyond both sides at once the distance runs from the centre of the corner's circle, which
    // rounds it.
    return Math.sqrt(outX * outX + outY * outY) - corner;
  };

export const mix = (a: Colour, b: Colour, share: number): Colour => [
  a[0] + (b[0] - a[0]) * share,
  a[1] + (b[1] - a[1]) * share,
  a[2] + (b[2] - a[2]) * share,
];

/** Hue in turns, saturation and lightness from 0 to 1. */
export function hsl(hue: number, saturation: number, lightness: number): Colour {
  // One channel; the three differ only in their offset on a circle of 12 steps. For hue 0,
  // saturation 1 and lightness 0.5, offset 0 gives 255 and offsets 8 and 4 give 0, which is red.
  const part = (offset: number) => {
    const turn = (offset + hue * 12) % 12;
    const reach = saturation * Math.min(lightness, 1 - lightness);
    return 255 * (lightness - reach * Math.max(-1, Math.min(turn - 3, 9 - turn, 1)));
  };
  return [part(0), part(8), part(4)];
}
