import { type Unsubscribe, type ValueListenable, ValueNotifier } from '../../core/notifier';
import type { ShareBatch } from '../../data/share_in/share_batch';
import type { MotionRoute } from '../../motion/pages/motion_route';
import type { KelvoToast } from '../../widgets/overlays/kelvo_toast';

interface ShareOffersSetup {
  inbox: {
    readonly pending: ValueListenable<ShareBatch | undefined>;
    release(batch: ShareBatch): Promise<void>;
  };
  sender: {
    send(batch: ShareBatch, channelId: string): Promise<void>;
    sweepOutbox(): Promise<boolean>;
  };
  /** What is open over the whole screen. */
  stack: {
    readonly entries: ValueListenable<
      readonly { readonly route: Pick<MotionRoute, 'barrier'>; pop(): void }[]
    >;
  };
  toast: Pick<KelvoToast, 'show'>;
  /** Resolves like `showShareSend`. */
  choose: (batch: ValueListenable<ShareBatch>) => Promise<string | undefined>;
  /** Opens the chosen conversation. */
  land: (channelId: string) => void;
}

/** How long nothing must lie over the app before a share is offered again. */
const uncoveredTime = 400;
/** Where toasts float while the sheet is open. */
const overSheet = { bottom: 120, aboveSheet: false };
const menuLabels = new Set(['popover', '关闭菜单', '关闭附件菜单']);

/** Asks the member where shared things go, and has them sent there. */
export class ShareOffers {
  readonly #setup: ShareOffersSetup;
  /** What the open sheet shows. */
  #open: ValueNotifier<ShareBatch> | undefined;
  /** The batch whose sheet was pushed away by something else. */
  #waiting: ShareBatch | undefined;
  #stopWaiting: Unsubscribe = () => {};
  #disposed = false;

  constructor(setup: ShareOffersSetup) {
    this.#setup = setup;
  }

  /** Tells when the app ended before it had sent an earlier share. */
  async reportUnfinished(): Promise<void> {
    const unfinished = await this.#setup.sender.sweepOutbox();
    if (!unfinished || this.#disposed) return;
    this.#setup.toast.show('alert', '上次分享有内容没发完，请重新分享', {
      failed: true,
      ...(this.#open && overSheet),
    });
  }

  /** To be called when nothing keeps the member from deciding. A sheet that is open takes the newer batch. */
  offer(batch: ShareBatch): void {
    if (batch.dir === this.#waiting?.dir) return;
    if (!this.#open) void this.#ask(batch);
    else if (this.#open.value.dir !== batch.dir) {
      this.#open.value = batch;
      this.#setup.toast.show('check', '已换成刚分享的内容', overSheet);
    }
  }

  dispose(): void {
    this.#disposed = true;
    this.#stopWaiting();
  }

  async #ask(first: ShareBatch): Promise<void> {
    const { inbox, sender, choose, land } = this.#setup;
    this.#endWait();
    this.#closeMenus();
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
    const open = new ValueNotifier(first);
    this.#open = open;
    let answer: string | undefined;
    try {
      answer = await choose(open);
    } catch (error) {
      // The sheet could not be loaded. The batch stays, and is offered with the next one or at the next start.
      console.warn('[share-in]', error);
      return;
    } finally {
      this.#open = undefined;
    }
    if (this.#disposed) return;
    const batch = open.value;
    if (answer === undefined) this.#offerWhenUncovered(batch);
    else if (answer === '') await inbox.release(batch);
    else {
      land(answer);
      await sender.send(batch, answer);
    }
  }

  #closeMenus(): void {
    const { entries } = this.#setup.stack;
    for (let top = entries.value.at(-1); top; top = entries.value.at(-1)) {
      if (!menuLabels.has(top.route.barrier?.label ?? '')) return;
      top.pop();
    }
  }

  #offerWhenUncovered(batch: ShareBatch): void {
    const { stack, toast, inbox } = this.#setup;
    if (stack.entries.value.length > 0) toast.show('check', '分享的内容还在，返回后接着发');
    this.#waiting = batch;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const check = () => {
      clearTimeout(timer);
      if (stack.entries.value.length > 0) return;
      timer = setTimeout(() => {
        this.#endWait();
        const { value: pending } = inbox.pending;
        if (pending?.dir === batch.dir) this.offer(pending);
      }, uncoveredTime);
    };
    const unlisten = stack.entries.listen(check);
    this.#stopWaiting = () => {
      clearTimeout(timer);
      unlisten();
    };
    check();
  }

  #endWait(): void {
    this.#waiting = undefined;
    this.#stopWaiting();
  }
}
