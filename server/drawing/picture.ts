/*
 * Makes up a PNG picture from a seed, in one of four scenes. The seed feeds a `Random` that first
 * picks the scene and then supplies its colours, positions and sizes, so the same seed and size
 * give the same picture. Each scene covers the whole ground first and then paints from far to
 * near, relying on later shapes to hide earlier ones. Most measures are shares of the width or
 * height, which lets a scene fit different formats.
 */
import { Random } from '../core/random';
import { type Colour, hsl, mix, Painting } from './painting';

/** A picture such as people send: a landscape, a city at night, or a screen full of figures. */
export function drawPicture(seed: string, width: number, height: number): Buffer {
  const random = new Random(`picture ${seed}`);
  const painting = new Painting(width, height);
  // The four share one signature. This is the first number drawn, so the scene hangs on the seed
  // and not on the size.
  random.pick([drawHills, drawSea, drawCity, drawDashboard])(painting, random);
  return painting.toPng();
}

/** A soft line of hills: height above the lower edge, as a share of the picture, for each column. */
function ridge(random: Random, base: number, reach: number): (x: number) => number {
  // Four sine waves, each faster and smaller than the one before: their sizes are `reach` divided
  // by 1, 2.9, 4.8 and 6.7. Together they stray from `base` by at most about 1.7 times `reach`.
  // All chance is used up here, so the returned function gives the same height whenever it is
  // asked for the same place.
  const waves = [1, 2.3, 4.9, 11].map((frequency, index) => ({
    frequency: frequency * (0.7 + random.next() * 0.6),
    phase: random.next() * 7,
    size: reach / (index * 1.9 + 1),
  }));
  return (x) =>
    waves.reduce(
      (sum, { frequency, phase, size }) => sum + Math.sin(x * frequency * 3 + phase) * size,
      base,
    );
}

function drawSky(painting: Painting, random: Random, hue: number, horizon: number): void {
  const top = hsl(hue, 0.6, 0.42);
  const low = hsl((hue + 0.42) % 1, 0.85, 0.8);
  const { width, height } = painting;
  // Reaches the lower colour at the horizon and keeps it below. The power holds the upper colour
  // longer: halfway down, the share is 0.38 instead of 0.5.
  painting.wash((down) => mix(top, low, Math.min(down / horizon, 1) ** 1.4));
  const x = width * (0.2 + random.next() * 0.6);
  const y = height * horizon * (0.45 + random.next() * 0.35);
  const radius = width * 0.05;
  // The wide, faint glow goes first and the small, nearly solid disc last, so the sun stays bright
  // in the middle.
  for (const [size, opacity] of [
    [4, 0.08],
    [2.4, 0.14],
    [1, 0.95],
  ] as const) {
    painting.disc([255, 246, 220], x, y, radius * size, opacity);
  }
}

function drawHills(painting: Painting, random: Random): void {
  const { width, height } = painting;
  const hue = 0.52 + random.next() * 0.18;
  drawSky(painting, random, hue, 0.75);
  // From the farthest ridge to the nearest: the base falls from 0.52 to 0.08 of the height while
  // the colour darkens, so each ridge leaves the ones behind it visible above.
  for (let layer = 0; layer < 5; layer++) {
    const line = ridge(random, 0.52 - layer * 0.11, 0.06);
    const colour = mix(hsl(hue, 0.3, 0.66), hsl((hue + 0.9) % 1, 0.5, 0.14), layer / 4);
    // Worked out once per column, because `fill` asks for every pixel and the height depends on x
    // alone.
    const tops = Array.from({ length: width }, (_, x) => height * (1 - line(x / width)));
    painting.fill(colour, (x, y) => (tops[Math.floor(x)] ?? 0) - y, { top: Math.min(...tops) - 1 });
  }
}

function drawSea(painting: Painting, random: Random): void {
  const { width, height } = painting;
  const hue = 0.55 + random.next() * 0.3;
  const horizon = 0.55;
  drawSky(painting, random, hue, horizon);
  const water = hsl(hue, 0.55, 0.3);
  painting.rect(water, { left: 0, right: width, top: height * horizon, bottom: height });
  for (let wave = 0; wave < 260; wave++) {
    // The power draws the values towards 0, for example 0.5 to 0.33, so the glints crowd near the
    // horizon. The same depth makes the nearer ones longer and thicker.
    const depth = random.next() ** 1.6;
    const y = height * (horizon + (1 - horizon) * depth);
    const length = width * (0.02 + depth * 0.12);
    // Half the length is taken off so that the middle of a glint, not its left end, falls within
    // the picture.
    const left = random.next() * width - length / 2;
    const thickness = 1 + depth * 5;
    const box = { left, right: left + length, top: y, bottom: y + thickness };
    painting.rect([255, 240, 214], box, thickness / 2, 0.12 + random.next() * 0.3);
  }
}

function drawCity(painting: Painting, random: Random): void {
  const { width, height } = painting;
  const hue = 0.62 + random.next() * 0.12;
  const dark = hsl(hue, 0.6, 0.12);
  const low = hsl((hue + 0.2) % 1, 0.6, 0.46);
  painting.wash((down) => mix(dark, low, down));
  for (let star = 0; star < 90; star++) {
    painting.disc([255, 255, 255], random.next() * width, random.next() * height * 0.5, 1.2, 0.7);
  }
  // Each row of houses starts 0.14 of the height lower than the last and is darker. Its windows
  // are lit before the next row is painted, so nearer houses cover them.
  for (let layer = 0; layer < 3; layer++) {
    const colour = mix(hsl(hue, 0.35, 0.32), hsl(hue, 0.4, 0.07), layer / 2);
    // Starts left of the picture so that the first house may be cut by the edge. The step is at
    // the end of the body, as it depends on the width drawn there.
    for (let left = -20; left < width; ) {
      const wide = width * (0.05 + random.next() * 0.07);
      const top = height * (0.35 + layer * 0.14 + random.next() * 0.25);
      painting.rect(colour, { left, right: left + wide, top, bottom: height });
      lightWindows(painting, random, left, top, wide);
      left += wide + random.between(0, 8);
    }
  }
}

function lightWindows(painting: Painting, random: Random, left: number, top: number, wide: number) {
  const warm: Colour = [255, 214, 130];
  for (let y = top + 12; y < painting.height - 10; y += 20) {
    // A window is 7 wide in steps of 16. Stopping 12 short of the wall leaves at least 5 pixels of
    // it beside the last window.
    for (let x = left + 8; x < left + wide - 12; x += 16) {
      if (random.chance(0.4))
        painting.rect(warm, { left: x, right: x + 7, top: y, bottom: y + 10 });
    }
  }
}

function drawDashboard(painting: Painting, random: Random): void {
  const { width, height } = painting;
  const hue = random.next();
  // The layout is a grid of 24 units across the width, so cards and bars keep their proportions at
  // any size.
  const unit = width / 24;
  painting.wash(() => [244, 246, 250]);
  painting.rect(hsl(hue, 0.5, 0.3), { left: 0, right: width, top: 0, bottom: unit * 1.6 });
  // A white card with a short grey strip where its title would stand.
  const card = (left: number, top: number, right: number, bottom: number) => {
    painting.rect([255, 255, 255], { left, top, right, bottom }, unit * 0.4);
    painting.rect([206, 212, 224], {
      left: left + unit * 0.6,
      top: top + unit * 0.6,
      right: left + unit * 4,
      bottom: top + unit,
    });
  };
  for (let index = 0; index < 4; index++) {
    // Cards of 5.1 units in steps of 5.6, so the fourth ends at 22.9, just inside the right margin
    // at 23.
    const left = unit * (1 + index * 5.6);
    card(left, unit * 2.6, left + unit * 5.1, unit * 6);
    // From 1 to 4 units; with the inset of 0.6 even the longest stays within its card.
    const bar = unit * (1 + random.next() * 3);
    painting.rect(
      hsl((hue + index * 0.12) % 1, 0.65, 0.55),
      { left: left + unit * 0.6, top: unit * 4, right: left + unit * 0.6 + bar, bottom: unit * 5 },
      unit * 0.2,
    );
  }
  // In a low, wide picture the card keeps a height of 3 units and runs off the lower edge instead
  // of collapsing.
  const [top, bottom] = [unit * 7, Math.max(height - unit, unit * 10)];
  card(unit, top, width - unit, bottom);
  const line = ridge(random, 0.5, 0.14);
  for (let column = 0; column < 20; column++) {
    const left = unit * (2 + column);
    // The ridge serves as a row of figures here. The 2.4 units held back keep the tallest bar
    // below the title strip, and the bars stand 0.7 above the card's lower edge.
    const tall = (bottom - top - unit * 2.4) * Math.min(Math.max(line(column / 20), 0.08), 1);
    painting.rect(
      hsl(hue, 0.6, 0.6),
      {
        left,
        right: left + unit * 0.6,
        top: bottom - unit * 0.7 - tall,
        bottom: bottom - unit * 0.7,
      },
      unit * 0.15,
    );
  }
}
