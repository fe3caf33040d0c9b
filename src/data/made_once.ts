import { KelvoApiError } from '../core/kelvo_api_error';
import { nowMs } from '../core/time_stamp_util';

interface MakingSetup<Draft, Made, Known> {
  make(draft: Draft): Promise<Made>;
  idOf(made: Made): string;
  /** What tells older things from new ones; undefined while that cannot be told. */
  known(draft: Draft): Known | undefined;
  /** What the member has made of the draft since then, as the server has it now. */
  find(draft: Draft, known: Known): Promise<readonly Made[]>;
}

interface Doubt<Known> {
  readonly known: Known;
  readonly since: number;
}

/** Whoever wants the same again after that means another one. */
const doubtLasts = 10 * 60_000;

/**
 * Makes things that the server would make anew with each call. Where nobody knows what became of a call, its work is
 * looked for at once, and before another one goes out.
 */
export class MadeOnce<Draft, Made, Known> {
  readonly #setup: MakingSetup<Draft, Made, Known>;
  readonly #doubts = new Map<string, Doubt<Known>>();
  readonly #madeIds = new Set<string>();

  constructor(setup: MakingSetup<Draft, Made, Known>) {
    this.#setup = setup;
  }

  /** Fails with the server's error. */
  async make(draft: Draft): Promise<Made> {
    const { make, known } = this.#setup;
    const key = JSON.stringify(draft);
    const earlier = this.#doubts.get(key);
    const doubt = earlier && nowMs() - earlier.since < doubtLasts ? earlier : undefined;
    const found = doubt && (await this.#find(draft, doubt.known));
    if (found) return this.#done(key, found);
    // As it is now: news of what is made here may be faster than the answer.
    const before = doubt?.known ?? known(draft);
    try {
      return this.#done(key, await make(draft));
    } catch (error) {
      const isUnanswered = error instanceof KelvoApiError && error.isUnanswered;
      if (!isUnanswered || before === undefined) throw error;
      this.#doubts.set(key, doubt ?? { known: before, since: nowMs() });
      const made = await this.#find(draft, before).catch(() => undefined);
      if (!made) throw error;
      return this.#done(key, made);
    }
  }

  /** The next member has nothing to do with it. */
  clear(): void {
    this.#doubts.clear();
    this.#madeIds.clear();
  }

  async #find(draft: Draft, known: Known): Promise<Made | undefined> {
    const { find, idOf } = this.#setup;
    const all = await find(draft, known);
    return all.find((made) => !this.#madeIds.has(idOf(made)));
  }

  #done(key: string, made: Made): Made {
    this.#doubts.delete(key);
    this.#madeIds.add(this.#setup.idOf(made));
    return made;
  }
}
