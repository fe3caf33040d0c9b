import { Emitter, ValueNotifier } from '../core/notifier';
import { isOther, type KeptEdits } from './kept_edits';

type Kept = Pick<KeptEdits, 'resume' | 'keep' | 'putAside' | 'forget' | 'forgetAll'>;

interface Sent {
  readonly text: string;
  /** What stood in the field, and what was saved, when it was sent. */
  readonly written: string;
  readonly saved: string;
  /** Ends the wait for the answer. */
  readonly resolve: () => void;
}

/**
 * A text in its field, which others may save meanwhile: what they save comes into an untouched field, and beside what
 * was written. What the member does not save waits for the next time, however the page is left.
 */
export class EditedText {
  /** What stands in the field. */
  readonly text: ValueNotifier<string>;
  /** What is saved, as far as it is known here. */
  readonly saved: ValueNotifier<string>;
  /** It is not what is saved. */
  readonly dirty = new ValueNotifier(false);
  /** What the member can have in the field instead: an old edit, or what is saved. */
  readonly other = new ValueNotifier<string | undefined>(undefined);
  /** What the member sent is saved. Where the answer was lost, that shows only later. */
  readonly arrived = new Emitter();
  readonly #id: string;
  readonly #kept: Kept;
  /** What of the saved text the member has had in the field. */
  #seen: string;
  /** What was sent last, until it is known to be saved. */
  #sent: Sent | undefined;

  /** `id`: under which it is kept while it is not saved. */
  constructor(id: string, saved: string, kept: Kept) {
    this.#id = id;
    this.#kept = kept;
    this.#seen = saved;
    this.text = new ValueNotifier(saved);
    this.saved = new ValueNotifier(saved);
  }

  /** Goes on with what the member wrote last time and did not save, or offers it beside what was saved since. */
  async resume(): Promise<void> {
    while (!this.dirty.value) {
      const { value: saved } = this.saved;
      const { text, aside } = await this.#kept.resume(this.#id, saved);
      if (this.dirty.value || isOther(saved, this.saved.value)) continue;
      this.text.value = text;
      this.other.value = aside;
      this.#compare();
      return;
    }
  }

  write(text: string): void {
    this.text.value = text;
    this.#kept.keep(this.#id, text, this.#seen);
    this.#compare();
  }

  /** Goes on with the other version; the one that stood in the field is kept in its place. */
  swap(): void {
    const { value: other } = this.other;
    if (other === undefined) return;
    const { value: text } = this.text;
    this.#kept.putAside(this.#id, text, this.saved.value);
    this.other.value = text;
    this.#seen = this.saved.value;
    this.write(other);
  }

  /** Goes back to what is saved. */
  discard(): void {
    this.#sent = undefined;
    this.#kept.forget(this.#id);
    this.#show(this.saved.value);
  }

  /** Ends as soon as the text is known to be saved; else it fails as `send` does. */
  save(text: string, send: (text: string) => Promise<unknown>): Promise<void> {
    return new Promise((resolve, reject) => {
      const sent = { text, written: this.text.value, saved: this.saved.value, resolve };
      this.#sent = sent;
      send(text).then(
        () => (this.#sent === sent ? this.#arrive(sent) : resolve()),
        (error) => (this.#sent === sent ? reject(error) : resolve()),
      );
    });
  }

  /** Tells what is saved by now. */
  follow(saved: string): void {
    const { value: before } = this.saved;
    this.saved.value = saved;
    if (!isOther(saved, before)) return;
    const { value: text } = this.text;
    this.#withdraw(before);
    if (this.#sent && !isOther(saved, this.#sent.text)) this.#arrive(this.#sent);
    else if (!this.dirty.value) this.#show(saved);
    else if (isOther(saved, text)) this.other.value = saved;
    else {
      this.#kept.forget(this.#id);
      this.#show(text);
    }
  }

  dispose(): void {
    for (const owned of [this.text, this.saved, this.dirty, this.other, this.arrived]) {
      owned.dispose();
    }
  }

  #arrive({ text, written, saved, resolve }: Sent): void {
    this.#sent = undefined;
    resolve();
    this.#kept.forgetAll(this.#id);
    this.other.value = undefined;
    if (this.text.value !== written) {
      // The member has written on since it was sent.
      this.#seen = text;
      this.write(this.text.value);
      return;
    }
    const { value: latest } = this.saved;
    this.#show(isOther(latest, saved) ? latest : text);
    this.arrived.emit();
  }

  /** Puts into the field what is saved. */
  #show(text: string): void {
    this.text.value = text;
    this.#seen = text;
    this.#withdraw(text);
    this.#compare();
  }

  /** There is no use in offering what is in the field, or no longer saved. */
  #withdraw(version: string): void {
    const { value: other } = this.other;
    if (other !== undefined && !isOther(other, version)) this.other.value = undefined;
  }

  #compare(): void {
    this.dirty.value = isOther(this.text.value, this.saved.value);
  }
}
