import { type Listenable, type Unsubscribe, ValueNotifier } from './notifier';
import { sameValue } from './same_value';

/**
 * Answers questions about ids. The value is another function as soon as one of the answers that it gave would be
 * another one, so views that show names render for those that they show and for no others.
 */
export class Answers<T> extends ValueNotifier<(id: string) => T> {
  readonly #answer: (id: string) => T;
  readonly #given = new Map<string, T>();
  readonly #stops: readonly Unsubscribe[];

  /** `sources` tell when answers may have changed. */
  constructor(answer: (id: string) => T, sources: readonly Listenable[]) {
    super((id) => this.#give(id));
    this.#answer = answer;
    this.#stops = sources.map((source) => source.listen(() => this.#check()));
  }

  override dispose(): void {
    for (const stop of this.#stops) stop();
    super.dispose();
  }

  #give(id: string): T {
    const given = this.#given.get(id);
    if (given !== undefined) return given;
    const answer = this.#answer(id);
    this.#given.set(id, answer);
    return answer;
  }

  #check(): void {
    const old = [...this.#given].filter(([id, given]) => !sameValue(given, this.#answer(id)));
    if (old.length === 0) return;
    for (const [id] of old) this.#given.delete(id);
    this.value = (id) => this.#give(id);
  }
}
