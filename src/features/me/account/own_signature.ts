import { ValueNotifier } from '../../../core/notifier';

/** The member's signature, at first as the device knows it; undefined until it is known. */
export class OwnSignature extends ValueNotifier<string | undefined> {
  readonly #read: () => Promise<string>;
  /** Rises with each question and each change: what has a lower number than the text that is shown is older. */
  #turn = 0;
  #shownTurn = 0;

  constructor(read: () => Promise<string>, known?: string) {
    super(known);
    this.#read = read;
  }

  /** Reads it, also again; fails with the server's error. */
  async load(): Promise<void> {
    const turn = ++this.#turn;
    this.#show(turn, await this.#read());
  }

  /** The member has changed it. */
  change(text: string): void {
    this.#show(++this.#turn, text);
  }

  #show(turn: number, text: string): void {
    if (turn < this.#shownTurn) return;
    this.#shownTurn = turn;
    this.value = text;
  }
}
