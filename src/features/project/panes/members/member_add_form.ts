import { ValueNotifier } from '../../../../core/notifier';
import type { MemberCandidate } from './member_candidates';

export interface MemberAddSetup {
  /** Who is known to be in the project. */
  readonly existing: Iterable<string>;
  /** Which of them are in the project; absent when `existing` is complete. */
  readonly inProject?: (ids: readonly string[]) => Promise<readonly string[]>;
  readonly candidates: (query: string) => Promise<readonly MemberCandidate[]>;
  readonly add: (id: string) => Promise<unknown>;
  /** What to tell the member of a failure. */
  readonly failTextOf: (error: unknown) => string;
}

/** The candidates that fit the search; `undefined` while they are on their way for the first time. */
export type CandidateState = readonly MemberCandidate[] | 'failed' | undefined;

const typingPause = 300;
const mostAtOnce = 50;

/** Finds people and agents, and adds those that the member picks to the project, one after the other. */
export class MemberAddForm {
  readonly found = new ValueNotifier<CandidateState>(undefined);
  readonly query = new ValueNotifier('');
  readonly existing: ValueNotifier<ReadonlySet<string>>;
  /** In the order in which they were picked. */
  readonly selected = new ValueNotifier<readonly string[]>([]);
  readonly busy = new ValueNotifier(false);
  readonly error = new ValueNotifier<string | undefined>(undefined);
  readonly #setup: MemberAddSetup;
  readonly #asked = new Set<string>();
  readonly #queue: string[] = [];
  #asking = false;
  #typing: ReturnType<typeof setTimeout> | undefined;
  /** Moves on with every search, which leaves earlier answers behind. */
  #generation = 0;

  constructor(setup: MemberAddSetup) {
    this.#setup = setup;
    this.existing = new ValueNotifier<ReadonlySet<string>>(new Set(setup.existing));
  }

  /** Searches anew, with nothing on screen meanwhile. */
  async load(): Promise<void> {
    this.found.value = undefined;
    await this.#search();
  }

  /** Those on screen stay until the answer is there, and when there is none. */
  type(text: string): void {
    const query = text.trim();
    if (query === this.query.value) return;
    this.query.value = query;
    clearTimeout(this.#typing);
    this.#typing = setTimeout(() => void this.#search(), typingPause);
  }

  toggle(id: string): void {
    if (this.busy.value || this.existing.value.has(id)) return;
    const { value } = this.selected;
    this.selected.value = value.includes(id)
      ? value.filter((other) => other !== id)
      : [...value, id];
  }

  /** How many were added, once all are. */
  async submit(): Promise<number | undefined> {
    const ids = this.selected.value;
    if (this.busy.value || ids.length === 0) return undefined;
    this.busy.value = true;
    this.error.value = undefined;
    const added: string[] = [];
    try {
      for (const id of ids) {
        await this.#setup.add(id);
        added.push(id);
      }
      return added.length;
    } catch (error) {
      this.#noteExisting(added);
      this.error.value = this.#setup.failTextOf(error);
      this.busy.value = false;
      return undefined;
    }
  }

  dispose(): void {
    clearTimeout(this.#typing);
    this.#generation += 1;
    this.#queue.length = 0;
  }

  async #search(): Promise<void> {
    this.#generation += 1;
    const generation = this.#generation;
    try {
      const found = await this.#setup.candidates(this.query.value);
      if (generation !== this.#generation) return;
      this.found.value = found;
      this.#askFor(found);
    } catch {
      if (generation === this.#generation && !Array.isArray(this.found.value)) {
        this.found.value = 'failed';
      }
    }
  }

  /** Has the server tell who of them is in the project already, each once unless that fails. */
  #askFor(people: readonly MemberCandidate[]): void {
    if (!this.#setup.inProject) return;
    for (const { id } of people) {
      if (this.existing.value.has(id) || this.#asked.has(id)) continue;
      this.#asked.add(id);
      this.#queue.push(id);
    }
    if (!this.#asking) void this.#ask(this.#setup.inProject);
  }

  async #ask(inProject: NonNullable<MemberAddSetup['inProject']>): Promise<void> {
    this.#asking = true;
    while (this.#queue.length > 0) {
      const ids = this.#queue.splice(0, mostAtOnce);
      try {
        this.#noteExisting(await inProject(ids));
      } catch {
        for (const id of ids) this.#asked.delete(id);
      }
    }
    this.#asking = false;
  }

  #noteExisting(ids: readonly string[]): void {
    if (ids.length === 0) return;
    const existing = new Set([...this.existing.value, ...ids]);
    this.existing.value = existing;
    const { value } = this.selected;
    if (value.some((id) => existing.has(id))) {
      this.selected.value = value.filter((id) => !existing.has(id));
    }
  }
}
