/** Closed shapes as path data, in the 24 × 24 grid that all icons are drawn in. */

export function circle(x: number, y: number, radius: number): string {
  const half = `a${radius} ${radius} 0 1 0 `;
  return `M${x - radius} ${y}${half}${2 * radius} 0${half}${-2 * radius} 0z`;
}

/** A rectangle from one corner to the other, its corners rounded by `radius`. */
export function box(
  left: number,
  top: number,
  right: number,
  bottom: number,
  radius: number,
): string {
  const corner = `a${radius} ${radius} 0 0 1 `;
  return [
    `M${left + radius} ${top}H${right - radius}${corner}${radius} ${radius}`,
    `V${bottom - radius}${corner}${-radius} ${radius}`,
    `H${left + radius}${corner}${-radius} ${-radius}`,
    `V${top + radius}${corner}${radius} ${-radius}z`,
  ].join('');
}
