import { Emitter, ValueNotifier } from '../../../core/notifier';

/**
 * The field that the member writes into. Its words outlive the element, which goes while the member speaks or the
 * chat is locked. Only the browser edits the element's text as it is typed; what is changed from here neither pulls
 * it from under an input method nor, where the member still needs it, out of reach of undo.
 */
export class MessageInput {
  readonly text = new ValueNotifier('');
  /** An input method is at work on a part of the text. */
  readonly composing = new ValueNotifier(false);
  /** The text or the caret is another one. */
  readonly edits = new Emitter();
  readonly #onSubmit: () => void;
  #element?: HTMLTextAreaElement;
  #focusLater = false;

  /** `onSubmit`: the member pressed the keyboard's send key. */
  constructor(onSubmit: () => void) {
    this.#onSubmit = onSubmit;
  }

  /** For the `ref` of the text area. */
  readonly attach = (element: HTMLTextAreaElement) => {
    this.#element = element;
    element.value = this.text.value;
    const stop = this.#listenTo(element);
    if (this.#focusLater) this.focus();
    return () => {
      stop();
      // The browser would keep one that goes with the cursor in it, and with it the whole chat around it.
      element.blur();
      if (this.#element !== element) return;
      this.#element = undefined;
      this.composing.value = false;
      this.edits.emit();
    };
  };

  /** There is a field on screen. */
  get attached(): boolean {
    return this.#element !== undefined;
  }

  get caret(): number {
    return this.#element?.selectionStart ?? this.text.value.length;
  }

  /** Without an element, as soon as there is one. */
  focus(): void {
    this.#focusLater = !this.#element;
    this.#element?.focus();
  }

  /** Puts the words between `start` and `end`, or where the selection is, as if they were typed. */
  type(words: string, start = this.caret, end = this.#element?.selectionEnd ?? start): void {
    this.focus();
    this.#endComposition();
    const element = this.#element;
    element?.setSelectionRange(start, end);
    // Of all ways to change a field, only this old one can be undone. It goes to whatever has the focus.
    const typed =
      document.activeElement === element && document.execCommand('insertText', false, words);
    if (typed) return;
    const { value } = this.text;
    this.set(value.slice(0, start) + words + value.slice(end));
  }

  /** The caret stands at the end then. */
  set(text: string): void {
    this.#endComposition();
    if (this.#element) this.#element.value = text;
    this.#changed(text);
  }

  /** Adds a line below what is written, once no input method is at work, and leaves the caret where it is. */
  append(line: string): void {
    if (this.composing.value) {
      const stop = this.composing.listen(() => {
        stop();
        this.append(line);
      });
      return;
    }
    const { value } = this.text;
    if (value) {
      this.#element?.setRangeText(`\n${line}`, value.length, value.length, 'preserve');
      this.#changed(`${value}\n${line}`);
    } else {
      this.set(line);
    }
  }

  #listenTo(element: HTMLTextAreaElement): () => void {
    const ending = new AbortController();
    const { signal } = ending;
    let shift = false;
    const on = <K extends keyof HTMLElementEventMap>(
      type: K,
      listener: (event: HTMLElementEventMap[K]) => void,
    ) => element.addEventListener(type, listener, { signal });
    on('input', () => this.#changed(element.value));
    on('compositionstart', () => {
      this.composing.value = true;
    });
    on('compositionend', () => {
      this.#changed(element.value);
      this.composing.value = false;
    });
    on('keydown', (event) => {
      shift = event.shiftKey;
    });
    // Not the key itself: on-screen keyboards do not always tell of one, and input methods take it for themselves.
    on('beforeinput', (event) => {
      if (event.inputType !== 'insertLineBreak' || shift) return;
      event.preventDefault();
      this.#onSubmit();
    });
    const onSelection = () => {
      if (document.activeElement === element) this.edits.emit();
    };
    document.addEventListener('selectionchange', onSelection, { signal });
    return () => ending.abort();
  }

  #changed(text: string): void {
    this.text.value = text;
    this.edits.emit();
  }

  /** Has the input method commit its words: it would bring them back into a text that changed without it. */
  #endComposition(): void {
    if (!this.composing.value) return;
    this.#element?.blur();
    this.#element?.focus();
  }
}
