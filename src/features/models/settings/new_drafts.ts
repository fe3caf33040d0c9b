import { ValueNotifier } from '../../../core/notifier';

/** What the member enters for something new: it waits there until that is created, however the sheet was closed. */
export class NewDrafts<T> {
  readonly #begin: () => T;
  readonly #drafts = new Map<string, ValueNotifier<T>>();

  constructor(begin: () => T) {
    this.#begin = begin;
  }

  /** `place`: where the new one belongs. */
  of(place: string): ValueNotifier<T> {
    const draft = this.#drafts.get(place) ?? new ValueNotifier(this.#begin());
    this.#drafts.set(place, draft);
    return draft;
  }

  /** It is created; the sheet that still closes keeps showing it. */
  forget(place: string): void {
    this.#drafts.delete(place);
  }
}
