import { expect, test } from 'vitest';
import { displaySize } from './chat_image_size';

test.each([
  [{ w: 1000, h: 500 }, false, 220, 110],
  [{ w: 40, h: 30 }, false, 96, 72],
  [{ w: 100, h: 20 }, false, 220, 72],
  [{ w: 10, h: 1000 }, false, 72, 293.33],
  [{ w: 3000, h: 4000 }, true, 280, 373.33],
  [{ w: 1000 }, false, 220, 165],
  [{}, true, 280, 210],
])('%o on a tablet (%s) shows at %d × %d', (picture, pad, width, height) => {
  const size = displaySize(picture, pad);
  expect(size.width).toBeCloseTo(width);
  expect(size.height).toBeCloseTo(height, 1);
});
