import type { FileHandover } from '../../platform/file_handover';
import type { FileStore } from '../../platform/file_store';

export type MediaActionResult =
  | { readonly ok: true }
  /** The message is for the member. */
  | { readonly ok: false; readonly message: string };

/** What the member can do with a stored file outside the app. Nothing here throws. */
export class AttachmentMediaGateway {
  readonly #files: Pick<FileStore, 'read'>;
  readonly #handover: FileHandover;

  constructor(files: Pick<FileStore, 'read'>, handover: FileHandover) {
    this.#files = files;
    this.#handover = handover;
  }

  openFile(path: string, mime?: string): Promise<MediaActionResult> {
    return this.#handOver(path, '打开文件失败', (file) => this.#handover.open(typed(file, mime)));
  }

  shareFile(path: string, mime?: string): Promise<MediaActionResult> {
    return this.#handOver(path, '分享失败', (file) => this.#handover.share(typed(file, mime)));
  }

  saveFileToPicker(path: string): Promise<MediaActionResult> {
    return this.#handOver(path, '保存文件失败', (file) => this.#handover.save(file));
  }

  saveImageToGallery(path: string): Promise<MediaActionResult> {
    return this.#handOver(path, '保存到相册失败', (file) => this.#handover.save(file));
  }

  async #handOver(
    path: string,
    failure: string,
    act: (file: File) => void | Promise<void>,
  ): Promise<MediaActionResult> {
    try {
      const file = await this.#files.read(path);
      if (!file) return { ok: false, message: '文件不存在' };
      await act(file);
      return { ok: true };
    } catch {
      return { ok: false, message: failure };
    }
  }
}

/** The file as one of the type that its message states; a pattern such as "image/*" is none. */
function typed(file: File, mime: string | undefined): File {
  return mime && !mime.includes('*') ? new File([file], file.name, { type: mime }) : file;
}
