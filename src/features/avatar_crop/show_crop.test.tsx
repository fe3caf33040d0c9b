/*
 * Runs the crop in a browser from a blob to its result: pictures are painted on a canvas, the page
 * is worked through its texts and buttons, and the promise from `showCrop` tells what came of it.
 * The stripes let a single pixel prove which part was cut out.
 */
import { expect, test } from 'vitest';
import { showOverlayApp } from '../../widgets/overlays/overlay_test_app';
import { showCrop } from './show_crop';

/** Red at the left, green in the middle, blue at the right. */
async function flag(width: number, height: number): Promise<Blob> {
  const canvas = new OffscreenCanvas(width, height);
  const pen = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
  for (const [index, colour] of ['#f00', '#0f0', '#00f'].entries()) {
    pen.fillStyle = colour;
    pen.fillRect((index * width) / 3, 0, width / 3, height);
  }
  return canvas.convertToBlob();
}

async function open(picture: Blob) {
  const { stack, screen } = await showOverlayApp();
  // Not awaited, since it settles only after the test has pressed a button. It is returned inside
  // an object because an async function that returned the promise itself would wait for it.
  const cropped = showCrop({ stack, picture, shape: 'square', isWanted: () => true });
  return { screen, cropped };
}

/**
 * `share` is how far across the picture to look, from 0 to below 1, halfway down. The alpha value
 * is left out.
 */
async function pixelAt(png: Blob | undefined, share: number) {
  const image = await createImageBitmap(png as Blob);
  const canvas = new OffscreenCanvas(image.width, image.height);
  const pen = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
  pen.drawImage(image, 0, 0);
  const { data } = pen.getImageData(image.width * share, image.height / 2, 1, 1);
  return { size: image.width, colour: [...data.slice(0, 3)] };
}

test('what stands in the window is cut out, and zooming in narrows it', async () => {
  const { screen, cropped } = await open(await flag(1800, 600));
  await expect.element(screen.getByText('原图 1800×600 · 输出 512×512')).toBeVisible();
  const slider = screen.getByRole('slider', { name: '缩放' });
  // The slider's end is a zoom of 6, so the window covers 600 / 6 = 100 picture pixels.
  await slider.fill('1');
  await expect.element(screen.getByText('原图 1800×600 · 输出 100×100')).toBeVisible();
  await screen.getByRole('button', { name: '设为头像' }).click();
  // The cut runs from x 850 to 950, inside the green stripe from 600 to 1200, so even its left
  // edge is green.
  expect(await pixelAt(await cropped, 0.02)).toEqual({ size: 100, colour: [0, 255, 0] });
});

test('a small picture is told to be one', async () => {
  const { screen, cropped } = await open(await flag(400, 300));
  await expect.element(screen.getByText('源图较小（400×300），头像清晰度可能受限')).toBeVisible();
  await screen.getByRole('button', { name: '取消' }).click();
  expect(await cropped).toBeUndefined();
});

test('what is no picture opens no page', async () => {
  // The type claims a PNG, but `openPicture` goes by whether the content decodes.
  const { cropped } = await open(new Blob(['text'], { type: 'image/png' }));
  await expect(cropped).rejects.toThrow('图片解析失败，请换一张');
});
