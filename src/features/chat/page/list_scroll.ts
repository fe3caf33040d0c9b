import { afterFrame } from '../../../core/after_frame';
import { Emitter, type Unsubscribe, ValueNotifier } from '../../../core/notifier';
import { steadyScroll } from '../../../motion/list/steady_scroll';
import { watchTouches } from '../../../motion/list/watch_touches';
import { MotionDriver } from '../../../motion/motion_driver';
import * as MotionTokens from '../../../motion/motion_tokens';
import type { ChatHistory } from '../model/chat_history';
import type { ChatViewDelta } from '../model/chat_item_vms';
import type { ChatViewController } from '../model/chat_view_controller';

/** Closer to its end than this, the list follows what is new. */
const followRange = 40;
/** A finger that was just lifted may have thrown the list, or come down again. */
const touchPause = 150;
/** In views: farther than this, the list jumps instead of running past. */
const farAway = 1.5;

interface ScrolledChat extends Pick<ChatViewController, 'keys' | 'deltas'> {
  readonly history: Pick<ChatHistory, 'isWindowMode' | 'markReadIfNeeded' | 'noteReadingBack'>;
}

/**
 * Where the conversation stands. The scroller is turned round (`column-reverse`): its offset counts from the
 * newest message, so that older ones come in without a trace. Near its end the list follows what is new; elsewhere
 * the browser keeps what is being read in its place, whatever grows below it.
 */
export class ListScroll {
  /** Messages that came while the member was reading further up. */
  readonly unreadBelow = new ValueNotifier(0);
  /** More of the list lies above what is on screen. */
  readonly contentAbove = new ValueNotifier(false);
  /** Set where nothing may move: the list jumps. */
  still = false;
  /** Where the list begins. */
  readonly startOffset: number;
  /** Told once, when the list is first touched or scrolled; undefined from then on. */
  #firstMove?: Emitter = new Emitter();
  readonly #chat: ScrolledChat;
  readonly #glide = new MotionDriver({ duration: MotionTokens.page });
  #scroller?: HTMLElement;
  #following: boolean;
  #inWindow: boolean;
  /** The row that must be where it was once the new rows are rendered. */
  #anchor?: { readonly row: Element; readonly top: number };
  /** Of the last scrolling. */
  #lastOffset: number;
  #cancelLook = () => {};
  #touching = false;
  #lastTouch = Number.NEGATIVE_INFINITY;

  constructor(chat: ScrolledChat, startOffset = 0) {
    this.#chat = chat;
    this.startOffset = startOffset;
    this.#lastOffset = startOffset;
    this.#inWindow = chat.history.isWindowMode;
    this.#following = !this.#inWindow && startOffset <= followRange;
  }

  attach(scroller: HTMLElement): Unsubscribe {
    this.#scroller = scroller;
    this.#follow(this.#following);
    const ending = new AbortController();
    const options = { passive: true, signal: ending.signal };
    scroller.addEventListener('scroll', () => this.#onScroll(), options);
    scroller.addEventListener('wheel', () => this.#onHand(false), options);
    const stops = [
      steadyScroll(scroller),
      watchTouches(scroller, (touching) => this.#onHand(touching)),
      this.#glide.listen((offset) => {
        this.offset = offset;
      }),
      this.#chat.keys.listen(() => this.#onKeys()),
      this.#chat.deltas.listen((delta) => this.#onDelta(delta)),
    ];
    if (this.startOffset > 0) stops.push(this.#takeStart());
    return () => {
      ending.abort();
      for (const stop of stops) stop();
      this.#cancelLook();
      this.#glide.stop();
    };
  }

  /** How far the list is scrolled away from the newest message; or was, when it has left the screen. */
  get offset(): number {
    return this.#scroller?.isConnected ? -this.#scroller.scrollTop : this.#lastOffset;
  }

  set offset(offset: number) {
    if (this.#scroller) this.#scroller.scrollTop = -offset;
  }

  /** How much of the list lies above what is on screen. */
  get wayUp(): number {
    const { scrollHeight = 0, clientHeight = 0 } = this.#scroller ?? {};
    return scrollHeight - clientHeight - this.offset;
  }

  get following(): boolean {
    return this.#following;
  }

  /**
   * The member's hand is on the list, or was until just now. Then what others write counts as unread and leaves the
   * list where it is. Rows of agents at work are followed even so, but nothing slides.
   */
  get held(): boolean {
    return this.#touching || performance.now() - this.#lastTouch < touchPause;
  }

  /** Calls `work` as soon as somebody has moved the list, or is about to. */
  onceMoved(work: () => void): Unsubscribe {
    if (this.#firstMove) return this.#firstMove.listen(work);
    work();
    return () => {};
  }

  /** The rows have changed. */
  settle(): void {
    const anchor = this.#anchor;
    this.#anchor = undefined;
    if (!anchor?.row.isConnected) return;
    // Under the hand, too, the list follows if no message has come.
    const way = this.#following ? 0 : anchor.top - anchor.row.getBoundingClientRect().top;
    if (way !== 0) this.offset += way;
    this.#lastOffset = this.offset;
  }

  /** Scrolls to the newest message; all are read then. */
  toNewest(): void {
    this.#follow(true);
    this.#allRead();
    void this.glideTo(0);
  }

  /** The element of the row with this key, if it is built. */
  rowOf(key: string): HTMLElement | undefined {
    return (
      this.#scroller?.querySelector<HTMLElement>(`[data-key="${CSS.escape(key)}"]`) ?? undefined
    );
  }

  /** Puts the row into the middle; of one that is higher than the list, the beginning shows. */
  showRow(row: HTMLElement): void {
    const isHigh = row.offsetHeight > (this.#scroller?.clientHeight ?? 0);
    this.#glide.stop();
    row.scrollIntoView({ block: isHigh ? 'start' : 'center' });
    // The browser tells of it only with the next frame. Until then, a growing answer would lead back to the end.
    this.#onScroll();
  }

  async glideToRow(row: HTMLElement): Promise<void> {
    const { offset: from } = this;
    this.showRow(row);
    const { offset: to } = this;
    this.offset = from;
    await this.glideTo(to);
  }

  /** Resolves when the list has arrived, or was stopped. */
  async glideTo(offset: number): Promise<void> {
    const { offset: from } = this;
    const isFar = Math.abs(offset - from) > farAway * (this.#scroller?.clientHeight ?? 0);
    this.#glide.value = from;
    const duration = this.still || isFar ? 0 : MotionTokens.page;
    await this.#glide.animateTo(offset, duration, MotionTokens.glide);
  }

  /** The member stopped the list `way` before what is new was in its place. */
  stopShort(way: number, newMessages: number): void {
    this.offset += way;
    if (this.offset < followRange) return;
    this.#follow(false);
    this.unreadBelow.value += newMessages;
  }

  dispose(): void {
    this.#glide.dispose();
    this.unreadBelow.dispose();
    this.contentAbove.dispose();
  }

  /** Once more after a frame: only then have the rows their heights. */
  #takeStart(): Unsubscribe {
    this.offset = this.startOffset;
    return afterFrame(() => {
      this.offset = this.startOffset;
    });
  }

  #follow(following: boolean): void {
    this.#following = following;
    this.#chat.history.noteReadingBack(!following);
    if (following) this.#anchor = undefined;
    // Where it follows, the browser must not hold the list in its place.
    this.#scroller?.toggleAttribute('data-following', following);
  }

  #allRead(): void {
    this.unreadBelow.value = 0;
    this.#chat.history.markReadIfNeeded();
  }

  #onMove(): void {
    const first = this.#firstMove;
    this.#firstMove = undefined;
    first?.emit();
  }

  #onScroll(): void {
    this.#onMove();
    // The hand has gone on since the rows changed, and they are not rendered yet.
    if (this.#anchor) this.#holdPlaceOf(this.#anchor.row);
    this.#lastOffset = this.offset;
    if (this.#inWindow || this.#glide.running) return;
    const following = this.#lastOffset < followRange;
    if (following === this.#following) return;
    this.#follow(following);
    if (following) this.#allRead();
  }

  #onHand(touching: boolean): void {
    this.#onMove();
    this.#touching = touching;
    this.#lastTouch = performance.now();
    this.#glide.stop();
  }

  /**
   * The rows are about to change. The browser holds the list when single rows grow, but may lose its place when many
   * come and go at once, and has none at the very end.
   */
  #onKeys(): void {
    if (!this.#scroller || (this.#following && !this.held)) return;
    const { left, top, width, height } = this.#scroller.getBoundingClientRect();
    const middle = document.elementFromPoint(left + width / 2, top + height / 2);
    // Further up the rows may not be built yet.
    const row = middle?.closest('[data-key]') ?? this.#scroller.querySelector('[data-key]');
    if (row) this.#holdPlaceOf(row);
    else this.#anchor = undefined;
  }

  #holdPlaceOf(row: Element): void {
    this.#anchor = { row, top: row.getBoundingClientRect().top };
  }

  #onDelta({ type, appendedIsMine, missed = 0 }: ChatViewDelta): void {
    const { isWindowMode } = this.#chat.history;
    if (isWindowMode !== this.#inWindow) {
      this.#inWindow = isWindowMode;
      this.unreadBelow.value = 0;
      if (isWindowMode) this.#follow(false);
      // Paged up to the newest messages, the list may stand at its end.
      else this.#cancelLook = afterFrame(() => this.#onScroll());
    }
    if (isWindowMode) return;
    const isNew = type === 'append';
    if (isNew && appendedIsMine) {
      this.toNewest();
    } else if (this.#following && !this.held) {
      if (!this.#glide.running) this.offset = 0;
      if (type !== 'patch') this.#allRead();
    } else if (isNew) {
      this.#follow(false);
      this.unreadBelow.value++;
    } else {
      this.unreadBelow.value += missed;
    }
  }
}
