export type FormFactor = 'phone' | 'pad';

interface WindowSize {
  readonly width: number;
  readonly height: number;
  /** While an on-screen keyboard makes the window lower: how high it was. */
  readonly heightBefore?: number;
}

export function resolve({ width, height, heightBefore = height }: WindowSize): FormFactor {
  return Math.min(width, heightBefore) >= 600 ? 'pad' : 'phone';
}
