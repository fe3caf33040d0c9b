import type { AttachmentCache } from '../../data/media/attachment_cache';
import type { MediaActionResult } from '../../data/media/attachment_media_gateway';
import { BusyGrace } from '../../motion/busy_grace';
import type { MessageMedia } from '../../protocol/message';
import type { KelvoToast } from '../overlays/kelvo_toast';

interface ChatViewerActionsSetup {
  media: MessageMedia;
  cache: Pick<AttachmentCache, 'download' | 'exportCached' | 'shareCached'>;
  toast: Pick<KelvoToast, 'show'>;
}

/** Saves and shares the picture that fills the screen, one at a time; it is fetched first if need be. */
export class ChatViewerActions {
  /** True while the member waits for it. */
  readonly saving = new BusyGrace();
  readonly sharing = new BusyGrace();
  readonly #setup: ChatViewerActionsSetup;
  #isBusy = false;
  #isOver = false;

  constructor(setup: ChatViewerActionsSetup) {
    this.#setup = setup;
  }

  /** Goes on when the viewer is closed meanwhile, and then says nothing. */
  save(): Promise<void> {
    const { cache, media } = this.#setup;
    return this.#alone(async () => {
      const result = await during(this.saving, async () => {
        const fetched = await this.#fetch();
        return fetched.ok ? cache.exportCached(media.url, 'image/*') : fetched;
      });
      if (result.ok) this.#tell('已保存到相册');
      else this.#tell(result.message || '保存到相册失败', true);
    });
  }

  share(): Promise<void> {
    const { cache, media } = this.#setup;
    return this.#alone(async () => {
      const fetched = await during(this.sharing, () => this.#fetch());
      if (this.#isOver) return;
      const result = fetched.ok ? await cache.shareCached(media.url, media.mime) : fetched;
      if (!result.ok) this.#tell('分享失败，请稍后重试', true);
    });
  }

  dispose(): void {
    this.#isOver = true;
    this.saving.dispose();
    this.sharing.dispose();
  }

  #fetch(): Promise<MediaActionResult> {
    const { url, name = '' } = this.#setup.media;
    return this.#setup.cache.download(url, name);
  }

  async #alone(act: () => Promise<void>): Promise<void> {
    if (this.#isBusy) return;
    this.#isBusy = true;
    try {
      await act();
    } finally {
      this.#isBusy = false;
    }
  }

  #tell(text: string, failed = false): void {
    if (!this.#isOver) this.#setup.toast.show(failed ? 'alert' : 'ok', text, { failed });
  }
}

async function during<T>(grace: BusyGrace, work: () => Promise<T>): Promise<T> {
  grace.start();
  try {
    return await work();
  } finally {
    grace.stop();
  }
}
