/** Width and height from the header of a PNG, JPEG, GIF or WebP file; absent for anything else. */
export function imageSize(file: Buffer): { w: number; h: number } | undefined {
  if (file.length < 30) return undefined;
  if (file.toString('latin1', 1, 4) === 'PNG') {
    return { w: file.readUInt32BE(16), h: file.readUInt32BE(20) };
  }
  if (file.toString('latin1', 0, 3) === 'GIF') {
    return { w: file.readUInt16LE(6), h: file.readUInt16LE(8) };
  }
  if (file.toString('latin1', 8, 12) === 'WEBP') return webpSize(file);
  if (file.readUInt16BE(0) === 0xffd8) return jpegSize(file);
  return undefined;
}

function webpSize(file: Buffer) {
  const chunk = file.toString('latin1', 12, 16);
  if (chunk === 'VP8 ')
    return { w: file.readUInt16LE(26) & 0x3fff, h: file.readUInt16LE(28) & 0x3fff };
  if (chunk === 'VP8X') return { w: file.readUIntLE(24, 3) + 1, h: file.readUIntLE(27, 3) + 1 };
  if (chunk !== 'VP8L') return undefined;
  const bits = file.readUInt32LE(21);
  return { w: (bits & 0x3fff) + 1, h: ((bits >> 14) & 0x3fff) + 1 };
}

/** Walks the segments to the frame header, which tells how the picture is stored. */
function jpegSize(file: Buffer) {
  let at = 2;
  let isOnSide = false;
  while (at + 9 < file.length && file[at] === 0xff) {
    const marker = file[at + 1] ?? 0;
    const end = at + 2 + file.readUInt16BE(at + 2);
    const isFrame = marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker);
    if (isFrame) {
      const [h, w] = [file.readUInt16BE(at + 5), file.readUInt16BE(at + 7)];
      return isOnSide ? { w: h, h: w } : { w, h };
    }
    if (marker === 0xe1) isOnSide ||= exifOrientation(file.subarray(at + 4, end)) > 4;
    at = end;
  }
  return undefined;
}

/** From 5 on, the picture is shown turned by a quarter; 1 is as it is stored. */
function exifOrientation(segment: Buffer): number {
  if (segment.toString('latin1', 0, 6) !== 'Exif\0\0') return 1;
  const tiff = segment.subarray(6);
  const isLittle = tiff.toString('latin1', 0, 2) === 'II';
  const short = (at: number) => {
    if (at + 2 > tiff.length) return 0;
    return isLittle ? tiff.readUInt16LE(at) : tiff.readUInt16BE(at);
  };
  // The first directory lies within the first 64 KB, as the whole segment does.
  const directory = short(isLittle ? 4 : 6);
  for (let entry = 0; entry < short(directory); entry++) {
    const at = directory + 2 + entry * 12;
    if (short(at) === 0x0112) return short(at + 8);
  }
  return 1;
}
