/*
 * Binds a plain input to a ChatSearch. Typed text flows through `#onInput` to `search.type`
 * without the mark; the other way, the field is written on attaching, clearing, leaving the chat
 * and mending. While a scope is set the text should begin with `scopeMark`, and an empty field
 * then means that the mark itself was deleted, which leaves the chat.
 */
import { isEnter } from '../../../widgets/keyboard/form_keyboard';
import type { ChatSearch } from './chat_search';
import { mended, scopeMark, withoutMark } from './scope_mark';

/** Keeps the text field and the search in step. */
export class SearchField {
  readonly #search: ChatSearch;
  #input?: HTMLInputElement;

  constructor(search: ChatSearch) {
    this.#search = search;
  }

  /** For the input's `ref`. */
  readonly attach = (input: HTMLInputElement) => {
    // One signal removes all four listeners when React calls the returned cleanup. As `attach` is
    // a property of the instance, it stays the same function between renders and is not run again
    // by them.
    const ending = new AbortController();
    const { signal } = ending;
    this.#input = input;
    this.#write(this.#search.query.value);
    input.addEventListener('input', (event) => this.#onInput(event as InputEvent), { signal });
    input.addEventListener('compositionend', () => this.#mend(), { signal });
    input.addEventListener('keydown', (event) => this.#onKey(event), { signal });
    document.addEventListener('selectionchange', () => this.#keepCaretBehindMark(), { signal });
    input.focus({ preventScroll: true });
    return () => {
      ending.abort();
      this.#input = undefined;
    };
  };

  clear(): void {
    this.#search.clear();
    this.#write('');
    this.#input?.focus();
  }

  /** Searches everywhere from now on, for the same text. */
  leaveScope(): void {
    // The order matters. `type` stores the latest text, which `search.leaveScope` searches for at
    // once, cancelling the typing timer. Writing comes last, when the scope is gone, so the text
    // gets no mark.
    const text = withoutMark(this.#input?.value ?? '');
    this.#search.type(text);
    this.#search.leaveScope();
    this.#write(text);
    this.#input?.focus();
  }

  blur(): void {
    this.#input?.blur();
  }

  get #isScoped(): boolean {
    return this.#search.scope.value !== undefined;
  }

  #write(text: string): void {
    const input = this.#input;
    if (!input) return;
    input.value = this.#isScoped ? scopeMark + text : text;
    input.setSelectionRange(input.value.length, input.value.length);
  }

  #onInput({ isComposing }: InputEvent): void {
    const { value = '' } = this.#input ?? {};
    // Written to now, the field would take the text away from the input method.
    if (!isComposing) {
      // With the mark in place a scoped field is never empty, so this is a deletion of the mark.
      if (this.#isScoped && value === '') {
        this.leaveScope();
        return;
      }
      this.#mend();
    }
    this.#search.type(withoutMark(value));
  }

  #mend(): void {
    const input = this.#input;
    if (!input || !this.#isScoped) return;
    // A null caret becomes Infinity, which `mended` caps at the end of the text. Setting the value
    // moves the caret, so it is put back: 'b' with the caret at 1 becomes mark and 'b' with the
    // caret at 2.
    const { text, caret } = mended(input.value, input.selectionStart ?? Infinity) ?? {};
    if (text === undefined || caret === undefined) return;
    input.value = text;
    input.setSelectionRange(caret, caret);
  }

  #keepCaretBehindMark(): void {
    const input = this.#input;
    if (document.activeElement !== input || !input?.value.startsWith(scopeMark)) return;
    // Tests the end of the selection, not its start, so selecting everything, mark included, stays
    // possible. The move raises the event again, but the end is then 1 and it stops there.
    if (input.selectionEnd === 0) input.setSelectionRange(1, 1);
  }

  #onKey(event: KeyboardEvent): void {
    if (isEnter(event)) this.blur();
    // During a composition Backspace edits the input method's text, not the field's.
    if (event.isComposing) return;
    if (event.key === 'Backspace' && this.#isScoped && this.#search.query.value === '') {
      // Keeps the same key press from also editing the field that `leaveScope` has just rewritten.
      event.preventDefault();
      this.leaveScope();
    }
  }
}
