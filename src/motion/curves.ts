/** Maps progress to eased progress; 0 gives 0 and 1 gives 1. */
export type Curve = (t: number) => number;

/** A curve that style sheets and Web Animations can run too, by the text that names it there. */
export type CssCurve = Curve & { readonly css: string };

export const linear: CssCurve = Object.assign((t: number) => t, { css: 'linear' });

/** The curve that CSS writes as `cubic-bezier(x1, y1, x2, y2)`. */
export function cubic(x1: number, y1: number, x2: number, y2: number): CssCurve {
  const curve: Curve = (t) => {
    if (t <= 0) return 0;
    if (t >= 1) return 1;
    // x grows with s, so halving finds the s of this t; 20 halvings are finer than a pixel.
    let low = 0;
    let high = 1;
    for (let step = 0; step < 20; step++) {
      const middle = (low + high) / 2;
      if (bezier(x1, x2, middle) < t) low = middle;
      else high = middle;
    }
    return bezier(y1, y2, (low + high) / 2);
  };
  return Object.assign(curve, { css: `cubic-bezier(${x1}, ${y1}, ${x2}, ${y2})` });
}

/** The curve squeezed into the part of the run from `begin` to `end`. */
export function interval(begin: number, end: number, curve: Curve = linear): Curve {
  return (t) => {
    if (t <= begin) return 0;
    if (t >= end) return 1;
    return curve((t - begin) / (end - begin));
  };
}

function bezier(a: number, b: number, s: number): number {
  const r = 1 - s;
  return 3 * r * r * s * a + 3 * r * s * s * b + s * s * s;
}
