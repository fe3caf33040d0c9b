/** In pixels, as the picture is shown. */
export interface ImageSize {
  readonly w: number;
  readonly h: number;
}

/** Read from the picture's header, without decoding it; undefined for what is no picture. */
export async function imageSizeOf(picture: Blob): Promise<ImageSize | undefined> {
  const url = URL.createObjectURL(picture);
  const image = new Image();
  try {
    await new Promise((resolve, reject) => {
      image.onload = resolve;
      image.onerror = reject;
      image.src = url;
    });
    return { w: image.naturalWidth, h: image.naturalHeight };
  } catch {
    return undefined;
  } finally {
    URL.revokeObjectURL(url);
  }
}
