import { KelvoApiError } from '../../core/kelvo_api_error';
import { ValueNotifier } from '../../core/notifier';
import type { SkillItemView, SkillListResult } from '../../protocol/skill';
import { keyOf } from './skill_text';

interface SkillPages {
  pageSkills(page: { cursor?: string; limit?: number }): Promise<SkillListResult>;
}

const pageSize = 50;
const mostAtOnce = 200;

/** What the page shows. Rows are meant by the key of their skill. */
export interface SkillsShown {
  /** `offline` and `unsupported`: the machine on which the agents live cannot tell. */
  readonly phase: 'loading' | 'ready' | 'offline' | 'unsupported' | 'failed';
  /** Those in use and archived ones, in the server's order. */
  readonly skills: readonly SkillItemView[];
  /** What is wrong with skills on the machine. */
  readonly diagnostics: readonly string[];
  readonly nextCursor: string | undefined;
  readonly loadingMore: boolean;
  /** The rows that came after an action; the first of them is to be seen. */
  readonly born: readonly string[];
  /** The row that is on its way out. */
  readonly leaving: string | undefined;
}

/** The skills of the member's agents, page by page. */
export class SkillList extends ValueNotifier<SkillsShown> {
  readonly #client: SkillPages;
  /** Another number makes answers void that were asked for before. */
  #asked = 0;
  #onGone: (() => void) | undefined;

  constructor(client: SkillPages) {
    super({
      phase: 'loading',
      skills: [],
      diagnostics: [],
      nextCursor: undefined,
      loadingMore: false,
      born: [],
      leaving: undefined,
    });
    this.#client = client;
  }

  /** Reads the list from its start, as far as it is shown. After an action `landing` marks what is new. Never fails. */
  async load({ landing = false } = {}): Promise<void> {
    const known = new Set(this.value.skills.map(keyOf));
    const limit = known.size > 0 ? Math.min(mostAtOnce, Math.max(pageSize, known.size)) : undefined;
    const asked = ++this.#asked;
    try {
      const { diagnostics, nextCursor, ...page } = await this.#client.pageSkills({ limit });
      if (asked !== this.#asked) return;
      const skills = distinct(page.skills);
      const born = landing ? skills.map(keyOf).filter((key) => !known.has(key)) : [];
      this.#show({ phase: 'ready', skills, diagnostics, nextCursor, loadingMore: false, born });
    } catch (error) {
      if (asked === this.#asked) this.#show({ phase: phaseAfter(error), loadingMore: false });
    }
  }

  /** Answers false when the next page did not come. */
  async more(): Promise<boolean> {
    const { nextCursor: cursor, loadingMore } = this.value;
    if (loadingMore || cursor === undefined) return true;
    const asked = this.#asked;
    this.#show({ loadingMore: true });
    const page = await this.#client.pageSkills({ cursor, limit: pageSize }).catch(() => undefined);
    if (asked !== this.#asked) return true;
    this.#show({ loadingMore: false });
    if (!page) return false;
    const skills = distinct([...this.value.skills, ...page.skills]);
    this.#show({ skills, nextCursor: page.nextCursor });
    return true;
  }

  /** Takes a row off the screen; resolves once it has gone. */
  leave(key: string): Promise<void> {
    this.#show({ leaving: key, born: [] });
    return new Promise((resolve) => {
      this.#onGone = resolve;
    });
  }

  /** The leaving row has left the screen. */
  rowGone(): void {
    const { skills, leaving } = this.value;
    this.#show({ skills: skills.filter((skill) => keyOf(skill) !== leaving), leaving: undefined });
    this.#onGone?.();
  }

  override dispose(): void {
    this.#asked += 1;
    super.dispose();
  }

  #show(changes: Partial<SkillsShown>): void {
    this.value = { ...this.value, ...changes };
  }
}

function distinct(skills: readonly SkillItemView[]): readonly SkillItemView[] {
  const seen = new Set<string>();
  return skills.filter((skill) => {
    const key = keyOf(skill);
    return !seen.has(key) && seen.add(key);
  });
}

function phaseAfter(error: unknown): SkillsShown['phase'] {
  const code = error instanceof KelvoApiError ? error.code : undefined;
  if (code === 'CAPABILITY_UNSUPPORTED') return 'unsupported';
  return code === 'AGENT_OFFLINE' ? 'offline' : 'failed';
}
