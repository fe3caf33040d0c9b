import { isInert } from './file_urls';

/** Hands files of the app to the member and to other apps. */
export interface FileHandover {
  /** Shows the file outside the app. */
  open(file: File): void;
  /** Saves a copy where the member keeps files. */
  save(file: File): void;
  /** Offers the file to other apps; resolves once the member has chosen one, or none. */
  share(file: File): Promise<void>;
}

export class BrowserFileHandover implements FileHandover {
  /** In a tab of its own, or saved for another app to open. */
  open(file: File): void {
    if (isInert(file.type)) {
      // Stays valid as long as the app: the other tab may load it again.
      const url = URL.createObjectURL(file);
      if (window.open(url)) return;
      URL.revokeObjectURL(url);
    }
    this.save(file);
  }

  save(file: File): void {
    const link = document.createElement('a');
    link.href = URL.createObjectURL(file);
    link.download = file.name;
    link.click();
    URL.revokeObjectURL(link.href);
  }

  /** Saved for other apps to take where the device offers it to none: WebViews share nothing, and no browser all types. */
  async share(file: File): Promise<void> {
    if (!navigator.canShare?.({ files: [file] })) return this.save(file);
    try {
      await navigator.share({ files: [file] });
    } catch (error) {
      if (!(error instanceof DOMException) || error.name !== 'AbortError') throw error;
    }
  }
}
