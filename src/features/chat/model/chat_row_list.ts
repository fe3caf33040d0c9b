import { ValueNotifier } from '../../../core/notifier';
import { sameValue } from '../../../core/same_value';
import { isCardType } from '../../../protocol/card_payload_parser';
import type { Message } from '../../../protocol/message';
import type { ChatBgWorkVm, ChatMessageVm, ChatThinkingVm } from './chat_item_vms';
import * as ChatMessageTime from './chat_message_time';

type Rows<T> = Map<string, ValueNotifier<T>>;

interface ChatMessagesBuild {
  readonly messages: readonly Message[];
  /** The first message that may differ from the last build. */
  readonly from: number;
  readonly now: Date;
  readonly vmOf: (message: Message, folded: boolean) => ChatMessageVm;
}

/** Messages further apart have the time between them; closer ones of one sender belong together. */
export const foldTime = 300_000;

/**
 * The rows of the conversation: their keys in order, and a notifier for each. The rows are set part by part;
 * `publish` then tells of a new order, if there is one.
 */
export class ChatRowList {
  readonly keys = new ValueNotifier<readonly string[]>([]);
  readonly messageRows = new MessageRows();
  readonly separatorRows: Rows<string> = new Map();
  readonly thinkingRows: Rows<ChatThinkingVm> = new Map();
  readonly bgWorkRows: Rows<ChatBgWorkVm> = new Map();
  firstChangedIndex = 0;

  /** Senders of the messages that are being written, by message id. */
  readonly #writing = new Map<string, string>();
  /** The ids that the member's own messages had before the server's, by those. */
  readonly #firstIds = new Map<string, string>();
  #messageKeys: readonly string[] = [];
  #tailKeys: readonly string[] = [];
  #published: readonly unknown[] = [];

  /** Whose answers are growing. */
  get writers(): ReadonlySet<string> {
    return new Set(this.#writing.values());
  }

  setMessages({ messages, from, now, vmOf }: ChatMessagesBuild): void {
    if (from === 0) this.#writing.clear();
    this.messageRows.vmOf = vmOf;
    const keys: string[] = [];
    for (let i = from; i < messages.length; i++) {
      const message = messages[i] as Message;
      const before = messages[i - 1];
      const { id, ts, senderId, status } = message;
      if (status === 'streaming') this.#writing.set(id, senderId);
      else this.#writing.delete(id);
      if (!before || ts - before.ts > foldTime) {
        const key = `sep-${id}`;
        put(this.separatorRows, key, ChatMessageTime.daySeparator(ts, now));
        keys.push(key);
      }
      const key = messageKeyOf(id);
      this.messageRows.put(key, message, isFolded(message, before));
      keys.push(key);
    }
    const last = messages[from - 1];
    const start = last ? this.#messageKeys.lastIndexOf(messageKeyOf(last.id)) + 1 : 0;
    this.#messageKeys = withEnd(this.#messageKeys, start, keys);
  }

  /** The messages are the same, but what their rows show besides may be another. */
  refresh(vmOf: ChatMessagesBuild['vmOf'], concerns?: (message: Message) => boolean): void {
    this.messageRows.vmOf = vmOf;
    this.messageRows.refresh(concerns);
  }

  setTail(thinking: readonly ChatThinkingVm[], bgWork: readonly ChatBgWorkVm[]): void {
    const keys: string[] = [];
    for (const vm of thinking) {
      const key = `think-${vm.agentId}`;
      put(this.thinkingRows, key, vm);
      keys.push(key);
    }
    for (const vm of bgWork) {
      const key = bgWorkKeyOf(vm.agentId);
      put(this.bgWorkRows, key, vm);
      keys.push(key);
    }
    this.#tailKeys = withEnd(this.#tailKeys, 0, keys);
  }

  publish(topKey: string | undefined): void {
    const parts = [topKey, this.#messageKeys, this.#tailKeys];
    if (parts.every((part, i) => part === this.#published[i])) return;
    this.#published = parts;
    const old = this.keys.value;
    const keys = [...(topKey ? [topKey] : []), ...this.#messageKeys, ...this.#tailKeys];
    let same = 0;
    while (same < old.length && old[same] === keys[same]) same++;
    this.#drop(old.slice(same), new Set(keys.slice(same)));
    this.firstChangedIndex = same;
    this.keys.value = keys;
  }

  /** The server's copy of a message takes the row of the member's own, unless it has one already. */
  noteConfirmed(echoId: string, messageId: string): void {
    const { messageRows } = this;
    if (!messageRows.has(messageKeyOf(echoId)) || messageRows.has(messageKeyOf(messageId))) return;
    this.#firstIds.set(messageId, echoId);
  }

  /** For the view of a row: unlike the key, it stays when a sent message gets the server's id. */
  viewIdOf(key: string): string {
    const firstId = this.#firstIds.get(key.slice(4));
    return firstId === undefined ? key : key.slice(0, 4) + firstId;
  }

  dispose(): void {
    this.#drop(this.keys.value, new Set());
    this.keys.dispose();
  }

  #drop(keys: readonly string[], except: ReadonlySet<string>): void {
    const all = [this.separatorRows, this.thinkingRows, this.bgWorkRows];
    for (const key of keys) {
      if (except.has(key)) continue;
      this.messageRows.drop(key);
      for (const rows of all) {
        rows.get(key)?.dispose();
        rows.delete(key);
      }
    }
  }
}

interface PlacedMessage {
  readonly message: Message;
  readonly folded: boolean;
}

/**
 * The rows of the messages by their keys. What a row shows is worked out when it is first asked for: of a long
 * conversation only the end is read, as a rule.
 */
class MessageRows {
  /** As of the last build. */
  vmOf?: ChatMessagesBuild['vmOf'];
  readonly #messages = new Map<string, PlacedMessage>();
  readonly #rows: Rows<ChatMessageVm> = new Map();

  get size(): number {
    return this.#messages.size;
  }

  has(key: string): boolean {
    return this.#messages.has(key);
  }

  get(key: string): ValueNotifier<ChatMessageVm> | undefined {
    const row = this.#rows.get(key);
    const placed = this.#messages.get(key);
    if (row || !placed || !this.vmOf) return row;
    const made = new ValueNotifier(this.vmOf(placed.message, placed.folded), sameRow);
    this.#rows.set(key, made);
    return made;
  }

  messageOf(key: string): Message | undefined {
    return this.#messages.get(key)?.message;
  }

  *[Symbol.iterator](): Generator<[string, ValueNotifier<ChatMessageVm>]> {
    for (const key of this.#messages.keys()) {
      const row = this.get(key);
      if (row) yield [key, row];
    }
  }

  put(key: string, message: Message, folded: boolean): void {
    this.#messages.set(key, { message, folded });
    const row = this.#rows.get(key);
    if (row && this.vmOf) row.value = this.vmOf(message, folded);
  }

  refresh(concerns: (message: Message) => boolean = () => true): void {
    for (const row of this.#rows.values()) {
      const { message, folded } = row.value;
      if (this.vmOf && concerns(message)) row.value = this.vmOf(message, folded);
    }
  }

  drop(key: string): void {
    this.#rows.get(key)?.dispose();
    this.#rows.delete(key);
    this.#messages.delete(key);
  }
}

/**
 * The first message that may differ from the last build. `changedIds` names those that came or changed; one
 * that went without being named left a gap, by which the lists differ.
 */
export function firstChange(
  old: readonly Message[],
  messages: readonly Message[],
  changedIds: ReadonlySet<string>,
): number {
  // From the end, for that is where a conversation changes.
  const missing = new Set(changedIds);
  let i = Math.max(old.length, messages.length);
  while (i > 0 && (missing.size > 0 || old[i - 1] !== messages[i - 1])) {
    i--;
    missing.delete(old[i]?.id ?? '');
    missing.delete(messages[i]?.id ?? '');
  }
  return i;
}

/** Cards, events and recalled messages stand for themselves. */
export function breaksFolding({ status, msgType }: Message): boolean {
  return status === 'recalled' || isCardType(msgType);
}

export function bgWorkKeyOf(agentId: string): string {
  return `bgw-${agentId}`;
}

/** The row follows the messages: an agent that thinks, or one that works in the background. */
export function isTailKey(key: string): boolean {
  return key.startsWith('think-') || key.startsWith('bgw-');
}

export function messageKeyOf(messageId: string): string {
  return `msg-${messageId}`;
}

function isFolded(message: Message, before: Message | undefined): boolean {
  if (!before || breaksFolding(before) || breaksFolding(message)) return false;
  return before.senderId === message.senderId && message.ts - before.ts <= foldTime;
}

function put<T>(rows: Rows<T>, key: string, value: T): void {
  const row = rows.get(key);
  if (row) row.value = value;
  else rows.set(key, new ValueNotifier(value, sameRow));
}

/** `sameValue`, but quick for the many rows that are as they were; a row always has all its fields. */
function sameRow<T>(a: T, b: T): boolean {
  if (typeof a !== 'object') return a === b;
  for (const key in a) if (a[key] !== b[key] && !sameValue(a[key], b[key])) return false;
  return true;
}

/** The same list when its end from `start` on is the same already. */
function withEnd(
  keys: readonly string[],
  start: number,
  end: readonly string[],
): readonly string[] {
  const isSame =
    keys.length === start + end.length && end.every((key, i) => key === keys[start + i]);
  return isSame ? keys : [...keys.slice(0, start), ...end];
}
