/** The brand name as ten strokes and two dots, drawn upright; `shiftX` goes with the slant that it gets. */
export interface WordmarkGeometry {
  readonly bounds: readonly [left: number, top: number, right: number, bottom: number];
  readonly strokeWidth: number;
  readonly shiftX: number;
  /** In the order in which they are written, each with its length. */
  readonly strokes: readonly (readonly [path: string, length: number])[];
  readonly circleDot: { readonly center: readonly [number, number]; readonly radius: number };
  /** `radius` is half its side. */
  readonly squareDot: {
    readonly center: readonly [number, number];
    readonly radius: number;
    readonly corner: number;
  };
}

/** 启屿: the dots are the top and the mouth of 启. */
export const zhWordmark: WordmarkGeometry = {
  bounds: [-8, -8, 243.101, 108],
  strokeWidth: 14,
  shiftX: 18.867,
  strokes: [
    ['M17 27H94', 77],
    ['M94 27V55', 28],
    ['M94 55H17', 77],
    ['M17 27V60C17 78 10 92 -2 101', 79.935],
    ['M136 6.47V84', 77.53],
    ['M114 46V84H158', 82],
    ['M158 46V84', 38],
    ['M192 27H221', 29],
    ['M192 -1V53H226V85C226 96 218 101 206 101', 149.104],
    ['M178 77H213', 35],
  ],
  circleDot: { center: [57, 2], radius: 10 },
  squareDot: { center: [62, 90], radius: 18, corner: 10 },
};

/** Quenlo: the dots are the heart of the Q and the o. */
export const enWordmark: WordmarkGeometry = {
  bounds: [-3, 7.5, 289.937, 97.5],
  strokeWidth: 13,
  shiftX: 17.016,
  strokes: [
    ['M25.5 20A29 32.5 0 0 0 25.5 85', 96.696],
    ['M25.5 20A29 32.5 0 0 1 25.5 85', 96.696],
    ['M37.5 73.14L53.5 91', 23.979],
    ['M76 39V70A15 15 0 0 0 106 70', 78.131],
    ['M106 39V85', 46],
    ['M126 62H156', 30],
    ['M156 62A15 23 0 1 0 150 80', 101.363],
    ['M176 39V85', 46],
    ['M176 54A15 15 0 0 1 206 54V85', 78.131],
    ['M227 14V85', 71],
  ],
  circleDot: { center: [261, 63], radius: 22 },
  squareDot: { center: [25.5, 52.5], radius: 10, corner: 6 },
};
