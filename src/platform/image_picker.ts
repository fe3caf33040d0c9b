export interface ImagePicker {
  /** One picture from the camera or the gallery, as it is; undefined when the member backs out. */
  pick(camera: boolean): Promise<File | undefined>;
}

/** Picks through the browser's file chooser. */
export class BrowserImagePicker implements ImagePicker {
  async pick(camera: boolean): Promise<File | undefined> {
    // Long after a tap the browser opens no chooser, and says nothing about it.
    if (!navigator.userActivation.isActive) throw new Error('a picture is picked after a tap');
    const input = document.createElement('input');
    input.type = 'file';
    input.accept = 'image/*';
    if (camera) input.capture = 'environment';
    return new Promise((resolve) => {
      input.onchange = () => resolve(input.files?.[0]);
      input.oncancel = () => resolve(undefined);
      input.click();
    });
  }
}
