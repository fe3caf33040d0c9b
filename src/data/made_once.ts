import { djb2 } from '../core/djb2';
import { nowMs } from '../core/time_stamp_util';
import { answerOrRead, isUnanswered } from './answer_once';
import type { KeptEdits } from './kept_edits';

export type KeptCalls = Pick<KeptEdits, 'of' | 'keep' | 'forget'>;

interface MakingSetup<Draft, Made, Known> {
  /** What is made, as a name for its calls in what is kept. */
  readonly kind: string;
  make(draft: Draft): Promise<Made>;
  idOf(made: Made): string;
  /** What tells older things from new ones, as JSON has it; undefined while that cannot be told. */
  known(draft: Draft): Known | undefined;
  /** What the member has made of the draft since then, as the server has it now. */
  find(draft: Draft, known: Known): Promise<readonly Made[]>;
  /** The draft without what must not be stored in any form, if it has such. */
  withoutSecret?(draft: Draft): unknown;
}

/** A call whose answer has not come. */
interface Doubt<Known> {
  readonly known: Known;
  readonly since: number;
  /** What was made here before it. */
  readonly made: readonly string[];
}

/** A form that comes back full is sent again; whoever wants the same on another day means another one. */
const doubtLasts = 12 * 60 * 60_000;

/**
 * Makes things that the server would make anew with each call. Where nobody knows what became of a call, its work is
 * looked for at once, and before the same goes out again, also from the next page.
 */
export class MadeOnce<Draft, Made, Known> {
  readonly #kept: KeptCalls;
  readonly #setup: MakingSetup<Draft, Made, Known>;
  readonly #madeIds = new Set<string>();

  constructor(kept: KeptCalls, setup: MakingSetup<Draft, Made, Known>) {
    this.#kept = kept;
    this.#setup = setup;
  }

  /** Fails with the server's error. */
  async make(draft: Draft): Promise<Made> {
    const { kind, make, known, withoutSecret = (all) => all } = this.#setup;
    const id = `making.${kind}.${djb2(JSON.stringify(withoutSecret(draft)))}`;
    // As it is now: news of what is made here may be faster than the answer.
    const before = known(draft);
    const earlier = await this.#doubtOf(id);
    const found = earlier && (await this.#find(draft, earlier));
    if (found) return this.#done(id, found);
    const begun = before !== undefined && {
      known: before,
      since: nowMs(),
      made: [...this.#madeIds],
    };
    const doubt = earlier ?? begun;
    // The page may go before the answer comes.
    if (doubt) this.#kept.keep(id, JSON.stringify(doubt));
    try {
      const find = async () => (doubt ? this.#find(draft, doubt) : undefined);
      return this.#done(id, await answerOrRead(make(draft), find, () => true));
    } catch (error) {
      if (!isUnanswered(error) && !earlier) this.#kept.forget(id);
      throw error;
    }
  }

  /** The next member has nothing to do with it. */
  clear(): void {
    this.#madeIds.clear();
  }

  async #doubtOf(id: string): Promise<Doubt<Known> | undefined> {
    const stored = await this.#kept.of(id);
    const doubt: Doubt<Known> | undefined = stored && JSON.parse(stored);
    return doubt && nowMs() - doubt.since < doubtLasts ? doubt : undefined;
  }

  async #find(draft: Draft, { known, made }: Doubt<Known>): Promise<Made | undefined> {
    const { find, idOf } = this.#setup;
    const older = new Set([...made, ...this.#madeIds]);
    return (await find(draft, known)).find((one) => !older.has(idOf(one)));
  }

  #done(id: string, made: Made): Made {
    this.#kept.forget(id);
    this.#madeIds.add(this.#setup.idOf(made));
    return made;
  }
}
