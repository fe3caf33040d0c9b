import { crc32, deflateSync } from 'node:zlib';

/** Packs rows of red, green and blue bytes into a PNG file. */
export function encodePng(width: number, height: number, rgb: Uint8ClampedArray): Buffer {
  const stride = width * 3;
  const rows = Buffer.alloc((stride + 1) * height);
  for (let y = 0; y < height; y++) {
    const from = y * stride;
    const to = y * (stride + 1) + 1;
    rows[to - 1] = 1;
    // Differences to the pixel on the left pack far better than the colours themselves.
    for (let x = stride - 1; x >= 3; x--) {
      rows[to + x] = (rgb[from + x] as number) - (rgb[from + x - 3] as number);
    }
    for (let x = 0; x < 3; x++) rows[to + x] = rgb[from + x] as number;
  }
  const header = Buffer.alloc(13);
  header.writeUInt32BE(width, 0);
  header.writeUInt32BE(height, 4);
  header.set([8, 2, 0, 0, 0], 8);
  return Buffer.concat([
    Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]),
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(rows, { level: 1 })),
    chunk('IEND', Buffer.alloc(0)),
  ]);
}

function chunk(type: string, data: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(type, 'latin1'), data]);
  const packed = Buffer.alloc(body.length + 8);
  packed.writeUInt32BE(data.length, 0);
  packed.set(body, 4);
  packed.writeUInt32BE(crc32(body), body.length + 4);
  return packed;
}
