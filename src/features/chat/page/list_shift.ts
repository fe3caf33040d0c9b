import type { Unsubscribe } from '../../../core/notifier';
import * as MotionTokens from '../../../motion/motion_tokens';
import type { Arrival } from '../../../motion/settle_in';
import { isTailKey } from '../model/chat_row_list';
import type { ChatViewController } from '../model/chat_view_controller';
import type { ListScroll } from './list_scroll';

type ShiftedChat = Pick<ChatViewController, 'keys' | 'firstChangedIndex' | 'messageRows'>;

/** The end of the list, just before it changes. */
interface EndChange {
  /** Where the rows that stay are on screen: the one above the change first, then those below it. */
  readonly tops: ReadonlyMap<string, number>;
  readonly added: readonly string[];
  /** Pictures of rows that go without a message in their place. */
  readonly ghosts: readonly HTMLElement[];
}

interface MovedRow {
  readonly row: HTMLElement;
  /** How far it went up. */
  readonly way: number;
}

/** In views: what grows by more than this is just there. */
const farAway = 1.5;

/**
 * Moves the end of the list as rows come and go there. While the list follows, it slides: what is new rises into
 * sight, what stands below that does not move, and what goes fades where it was.
 */
export class ListShift {
  reduce = false;
  mute = false;
  readonly #chat: ShiftedChat;
  readonly #scroll: ListScroll;
  #list?: HTMLElement;
  #change?: EndChange;
  #slides: Animation[] = [];
  /** Rows that stand still while the list slides. */
  #pinned: readonly MovedRow[] = [];
  /** How many messages the last change brought. */
  #messages = 0;

  constructor(chat: ShiftedChat, scroll: ListScroll) {
    this.#chat = chat;
    this.#scroll = scroll;
  }

  attach(list: HTMLElement): Unsubscribe {
    this.#list = list;
    const onTouch = () => this.#freeze();
    list.addEventListener('pointerdown', onTouch);
    const stop = this.#chat.keys.listen((keys, before) => {
      const isSeen = this.#scroll.following && !this.#scroll.held && !this.mute;
      this.#change = isSeen ? this.#endBefore(keys, before) : undefined;
    });
    return () => {
      stop();
      list.removeEventListener('pointerdown', onTouch);
    };
  }

  /** Whether the row comes before the member's eyes; asked while it is first rendered. */
  isArriving(key: string): boolean {
    return this.#change?.added.includes(key) === true;
  }

  /** Where the row stands among those that come below the messages together; asked as `isArriving` is. */
  arrivalOf(key: string): Arrival | undefined {
    const rows = this.#change?.added.filter(isTailKey) ?? [];
    const index = rows.indexOf(key);
    return index < 0 ? undefined : { index, count: rows.length };
  }

  /** The change has been rendered. */
  settle(): void {
    const change = this.#change;
    this.#change = undefined;
    if (!change || !this.#list) return;
    this.#stop();
    const [above, ...below] = [...change.tops].flatMap(([key, top]) => {
      const row = this.#scroll.rowOf(key);
      return row ? { row, way: top - row.getBoundingClientRect().top } : [];
    });
    const way = above?.way ?? 0;
    const { clientHeight } = this.#list.parentElement ?? this.#list;
    if (Math.abs(way) > farAway * clientHeight) return;
    for (const ghost of change.ghosts) this.#fade(ghost);
    if (way !== 0 && !this.reduce) this.#slide(way, below, change.added);
  }

  /** Undefined when something else has changed too, or the member did it: then nothing moves. */
  #endBefore(keys: readonly string[], before: readonly string[]): EndChange | undefined {
    const from = this.#chat.firstChangedIndex;
    const oldEnd = before.slice(from);
    const above = keys[from - 1];
    if (above === undefined || !oldEnd.every(isTailKey)) return undefined;
    const newEnd = keys.slice(from);
    const added = newEnd.filter((key) => !oldEnd.includes(key));
    const messages = added.flatMap((key) => this.#chat.messageRows.get(key)?.value ?? []);
    if (messages.some(({ senderKind }) => senderKind === 'me')) return undefined;
    this.#messages = messages.length;
    // While the list slides, this row may stand still or rise by itself; what counts is where the list has it.
    for (const own of this.#scroll.rowOf(above)?.getAnimations() ?? []) own.cancel();
    const stay = [above, ...oldEnd.filter((key) => newEnd.includes(key))];
    const gone = messages.length > 0 ? [] : oldEnd.filter((key) => !newEnd.includes(key));
    return {
      tops: new Map(
        stay.map((key) => [key, this.#scroll.rowOf(key)?.getBoundingClientRect().top ?? 0]),
      ),
      added,
      ghosts: gone.flatMap((key) => this.#pictureOf(key) ?? []),
    };
  }

  #slide(way: number, below: readonly MovedRow[], added: readonly string[]): void {
    const [duration, curve] =
      way > 0 ? [MotionTokens.page, MotionTokens.glide] : [MotionTokens.base, MotionTokens.quint];
    const move = (element: Element | null | undefined, from: number, look?: Keyframe) => {
      const frames = [
        { ...look, translate: `0 ${from}px` },
        { ...look, translate: '0 0' },
      ];
      const slide = element?.animate(frames, { duration, easing: curve.css });
      if (slide) this.#slides.push(slide);
    };
    move(this.#list, way);
    this.#pinned = below.filter((one) => one.way !== way);
    for (const { row, way: own } of this.#pinned) move(row, own - way);
    if (this.#pinned.length === 0) return;
    // What is new comes out from behind them, each row in the window that it will fill.
    for (const key of added) {
      const row = this.#scroll.rowOf(key);
      move(row, -way, { clipPath: 'inset(0)' });
      move(row?.firstElementChild, way);
    }
  }

  /** A finger takes hold of the list as it is on screen. */
  #freeze(): void {
    if (!this.#list || this.#slides.every(({ playState }) => playState === 'finished')) return;
    const { top } = this.#list.getBoundingClientRect();
    this.#stop();
    const way = top - this.#list.getBoundingClientRect().top;
    this.#scroll.stopShort(way, this.#messages);
    if (way < 0) return;
    const timing = { duration: MotionTokens.base, easing: MotionTokens.quint.css };
    for (const { row } of this.#pinned) row.animate({ translate: [`0 ${-way}px`, '0 0'] }, timing);
  }

  #stop(): void {
    for (const slide of this.#slides) slide.cancel();
    this.#slides = [];
  }

  #fade(ghost: HTMLElement): void {
    this.#list?.parentElement?.parentElement?.append(ghost);
    const duration = this.reduce ? MotionTokens.quick : MotionTokens.exit;
    const exit = ghost.animate({ opacity: [1, 0] }, { duration, easing: MotionTokens.quint.css });
    exit.onfinish = () => ghost.remove();
  }

  /** A copy that can stand where the row is now. */
  #pictureOf(key: string): HTMLElement | undefined {
    const row = this.#scroll.rowOf(key);
    const frame = this.#list?.parentElement?.parentElement;
    if (!row || !frame) return undefined;
    const { left, top, width } = row.getBoundingClientRect();
    const origin = frame.getBoundingClientRect();
    const picture = row.cloneNode(true) as HTMLElement;
    picture.inert = true;
    Object.assign(picture.style, {
      position: 'absolute',
      left: `${left - origin.left}px`,
      top: `${top - origin.top}px`,
      width: `${width}px`,
    });
    return picture;
  }
}
