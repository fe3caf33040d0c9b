/*
 * Turns the written conversations into threads of lines and deals them out in random order. The
 * texts are parsed once, when the module loads, and decks share the result; next() therefore
 * builds new lines with their slots filled and leaves the parsed ones unchanged.
 */
import type { Random } from '../core/random';
import { ENGINEERING_TALK } from './texts/engineering_talk';
import { MIXED_TALK } from './texts/mixed_talk';
import { SlotFiller } from './texts/slots';
import { FAMILY_TALK, SMALL_TALK } from './texts/small_talk';
import { WORK_TALK } from './texts/work_talk';

export type Topic = 'work' | 'engineering' | 'mixed' | 'life' | 'family';

/** One line of a conversation: who says it (0 is who begins) and what. */
export interface Line {
  readonly speaker: number;
  readonly text: string;
}

/**
 * A blank line ends a thread, and the letter before each line is its speaker: "B OK" becomes
 * speaker 1 with the text "OK". Without the trim, the line break opening each template would
 * become an empty line with NaN as speaker.
 */
const parse = (talk: string): readonly (readonly Line[])[] =>
  talk
    .trim()
    .split('\n\n')
    .map((thread) =>
      thread.split('\n').map((line) => ({ speaker: line.charCodeAt(0) - 65, text: line.slice(2) })),
    );

const THREADS: Readonly<Record<Topic, readonly (readonly Line[])[]>> = {
  work: parse(WORK_TALK),
  engineering: parse(ENGINEERING_TALK),
  mixed: parse(MIXED_TALK),
  life: parse(SMALL_TALK),
  family: parse(FAMILY_TALK),
};

/** Deals conversations about some topics; each comes again only after all others were told. */
export class TalkDeck {
  private readonly threads: readonly (readonly Line[])[];
  private rest: (readonly Line[])[] = [];

  constructor(
    private readonly random: Random,
    topics: readonly Topic[],
  ) {
    this.threads = topics.flatMap((topic) => THREADS[topic]);
  }

  next(): Line[] {
    if (this.rest.length === 0) this.rest = this.random.sample(this.threads, this.threads.length);
    // One filler per conversation keeps a name the same throughout it, while the next conversation
    // draws afresh.
    const filler = new SlotFiller(this.random);
    const thread = this.rest.pop() ?? [];
    return thread.map(({ speaker, text }) => ({ speaker, text: filler.fill(text) }));
  }
}
