/*
 * Draws the square PNG portraits of people and agents from an id alone. The id seeds a `Random`,
 * whose numbers settle colours and features, and the shapes are laid on a `Painting` from back to
 * front, later ones covering earlier ones. The order of the random calls is therefore part of the
 * result: adding, removing or moving one changes the portraits that exist for the same ids.
 */
import { Random } from '../core/random';
import { type Colour, disc, hsl, mix, Painting, rect } from './painting';

/**
 * The coordinates below are written out for this size, with 96 as the middle. Another value would
 * crop the figure or leave it off centre, not scale it.
 */
const SIZE = 192;
const SKIN: readonly Colour[] = [
  [255, 224, 196],
  [247, 205, 170],
  [230, 180, 140],
  [198, 142, 104],
];
const HAIR: readonly Colour[] = [
  [38, 30, 34],
  [62, 44, 36],
  [98, 66, 46],
  [150, 104, 62],
  [120, 120, 128],
];

/** A picture for a person or an agent: the same one for the same id. */
export function drawAvatar(id: string, isAgent: boolean): Buffer {
  const random = new Random(`avatar ${id}`);
  const painting = new Painting(SIZE, SIZE);
  const hue = random.next();
  const light = hsl(hue, 0.7, isAgent ? 0.58 : 0.82);
  // The remainder keeps the hue within one turn: 0.95 + 0.08 gives 0.03.
  const deep = hsl((hue + 0.08) % 1, 0.65, isAgent ? 0.36 : 0.66);
  painting.wash((down) => mix(light, deep, down));
  if (isAgent) drawRobot(painting, random, hue);
  else drawPerson(painting, random, hue);
  return painting.toPng();
}

function drawPerson(painting: Painting, random: Random, hue: number): void {
  const skin = random.pick(SKIN);
  const hair = random.pick(HAIR);
  const clothes = hsl(
    (hue + random.pick([0.3, 0.5, 0.6])) % 1,
    0.45,
    random.pick([0.32, 0.5, 0.72]),
  );
  const isLong = random.chance(0.45);
  const shade = mix(skin, [120, 60, 40], 0.2);

  // Long hair lies behind all else. The face, painted later from 56 to 136, leaves 8 pixels of it
  // showing on either side.
  if (isLong) painting.rect(hair, { left: 48, right: 144, top: 56, bottom: 158 }, 40);
  // Reaches past the lower edge, so the rounded lower corners fall outside the picture.
  painting.rect(clothes, { left: 28, right: 164, top: 142, bottom: 260 }, 46);
  painting.rect(shade, { left: 80, right: 112, top: 112, bottom: 158 }, 14);
  painting.disc(skin, 54, 92, 9);
  painting.disc(skin, 138, 92, 9);
  painting.rect(skin, { left: 56, right: 136, top: 42, bottom: 134 }, 38);

  // The hair is a cap whose lower edge is cut by the forehead.
  const cap = disc(96, 78, 46);
  const parting = random.between(70, 122);
  const brow = random.between(62, 72);
  // The larger of two distances is the overlap of both shapes. With a brow of 66 the hair ends at
  // y 66 on the parting and at 70 when 25 pixels to the side.
  painting.fill(hair, (x, y) => {
    const line = y - brow - Math.abs(x - parting) * 0.16;
    return Math.max(cap(x, y), line);
  });

  const dark: Colour = [44, 34, 40];
  painting.disc(dark, 79, 92, 4.5);
  painting.disc(dark, 113, 92, 4.5);
  if (random.chance(0.3)) drawGlasses(painting, dark);
  painting.disc([240, 130, 120], 70, 106, 7, 0.35);
  painting.disc([240, 130, 120], 122, 106, 7, 0.35);
  const smile = disc(96, 104, 13);
  const above = disc(96, 100, 14);
  // Negating a distance turns a shape inside out, so this is the lower disc without the upper one:
  // a crescent that runs from y 114 to 117 in its middle.
  painting.fill([176, 74, 72], (x, y) => Math.max(smile(x, y), -above(x, y)));
}

function drawGlasses(painting: Painting, colour: Colour): void {
  for (const x of [79, 113]) {
    const ring = disc(x, 92, 13);
    // The absolute distance from the edge, less 1.4, leaves a ring 2.8 pixels wide.
    painting.fill(colour, (px, py) => Math.abs(ring(px, py)) - 1.4);
  }
  painting.rect(colour, { left: 91, right: 101, top: 90, bottom: 93 });
}

function drawRobot(painting: Painting, random: Random, hue: number): void {
  const white: Colour = [250, 252, 255];
  const glow = hsl((hue + 0.45) % 1, 0.9, 0.68);
  const face = hsl(hue, 0.45, 0.16);
  const corner = random.between(18, 44);
  painting.disc(white, 96, 92, 84, 0.12);
  painting.rect(white, { left: 92, right: 100, top: 24, bottom: 50 });
  painting.disc(glow, 96, 24, 9);
  painting.rect(white, { left: 30, right: 44, top: 84, bottom: 118 }, 7);
  painting.rect(white, { left: 148, right: 162, top: 84, bottom: 118 }, 7);
  painting.rect(white, { left: 40, right: 152, top: 48, bottom: 150 }, corner);
  // The corner is capped because the face is only 70 high, while the head around it has room for
  // 44.
  painting.rect(face, { left: 52, right: 140, top: 64, bottom: 134 }, Math.min(corner, 28));
  // Drawn once, before the loop, so that both eyes get the same form.
  const eye = random.between(0, 2);
  for (const x of [76, 116]) {
    if (eye === 0) painting.disc(glow, x, 92, 9);
    else if (eye === 1) painting.rect(glow, { left: x - 6, right: x + 6, top: 80, bottom: 104 }, 6);
    else {
      const arc = disc(x, 98, 11);
      // A ring as in the glasses, cut off below y 98, which leaves an arch.
      painting.fill(glow, (px, py) => Math.max(Math.abs(arc(px, py)) - 2.6, py - 98));
    }
  }
  painting.rect(glow, { left: 84, right: 108, top: 114, bottom: 119 }, 2.5);
  const badge = rect({ left: 64, right: 128, top: 158, bottom: 230 }, 22);
  painting.fill(white, badge);
}
