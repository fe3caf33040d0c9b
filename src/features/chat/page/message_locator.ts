import { afterFrame } from '../../../core/after_frame';
import { ValueNotifier } from '../../../core/notifier';
import type { ChatHistory } from '../model/chat_history';
import { messageKeyOf } from '../model/chat_row_list';
import type { ChatViewController } from '../model/chat_view_controller';
import type { ListScroll } from './list_scroll';

/** The message glows a little shorter. */
const highlightTime = 2100;
/** By then the rows around a message have found their heights. */
const mostFrames = 30;

interface LocatorSetup {
  readonly chat: Pick<ChatViewController, 'setLocateHighlight'> & {
    readonly history: Pick<ChatHistory, 'locateToMessage'>;
  };
  readonly scroll: ListScroll;
  readonly onFailure: () => void;
}

/** Brings the member to a message, wherever in the history it is, and lets it glow. */
export class MessageLocator {
  /** The messages around the wanted one are on their way. */
  readonly loading = new ValueNotifier(false);
  /** The key of a row that must be built, far from what is on screen. */
  readonly wanted = new ValueNotifier<string | undefined>(undefined);
  /** The list is finding its place there, which nobody needs to see. */
  readonly hidden = new ValueNotifier(false);
  readonly #setup: LocatorSetup;
  /** Only the last wish counts. */
  #wishes = 0;
  #highlight?: ReturnType<typeof setTimeout>;

  constructor(setup: LocatorSetup) {
    this.#setup = setup;
  }

  async locate(messageId: string): Promise<void> {
    const { chat, scroll, onFailure } = this.#setup;
    const wish = ++this.#wishes;
    const isOver = () => wish !== this.#wishes;
    clearTimeout(this.#highlight);
    chat.setLocateHighlight(undefined);
    this.loading.value = true;
    const outcome = await chat.history.locateToMessage(messageId);
    if (isOver()) return;
    this.loading.value = false;
    if (outcome !== 'located') {
      // An overtaken wish may have left the list out of sight.
      this.hidden.value = false;
      if (outcome === 'failed') onFailure();
      return;
    }

    const key = messageKeyOf(messageId);
    const row = scroll.rowOf(key);
    const isNear = row?.checkVisibility({ contentVisibilityAuto: true }) === true;
    this.hidden.value = !isNear;
    if (isNear) await scroll.glideToRow(row);
    else await this.#settleAt(key, isOver);
    if (isOver()) return;
    this.hidden.value = false;
    chat.setLocateHighlight(messageId);
    this.#highlight = setTimeout(() => chat.setLocateHighlight(undefined), highlightTime);
  }

  dispose(): void {
    this.#wishes++;
    clearTimeout(this.#highlight);
    for (const notifier of [this.loading, this.wanted, this.hidden]) notifier.dispose();
  }

  /** Rows are built as they come near, and find their heights then: it takes a few frames. */
  async #settleAt(key: string, isOver: () => boolean): Promise<void> {
    const { scroll } = this.#setup;
    this.wanted.value = key;
    let offset: number | undefined;
    for (let frame = 0; frame < mostFrames; frame++) {
      await new Promise<void>((resolve) => afterFrame(resolve));
      if (isOver()) return;
      const row = scroll.rowOf(key);
      if (!row) continue;
      scroll.showRow(row);
      if (scroll.offset === offset) return;
      offset = scroll.offset;
    }
  }
}
