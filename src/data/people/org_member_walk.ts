import { ChangeNotifier } from '../../core/notifier';
import type { OrgNodeRow, OrgNodesPage } from '../../protocol/organisation';

export interface OrgNodeClient {
  fetchOrgNodes(
    orgId: string,
    page: { limit: number; cursor?: string; parentId?: string },
  ): Promise<OrgNodesPage>;
}

/** One department with the members directly in it. */
export interface OrgWalkSection {
  /** Absent for the organisation's own level. */
  readonly id: string | undefined;
  readonly name: string;
  /** How many people the department says it has. */
  readonly declared: number;
  readonly rows: readonly OrgNodeRow[];
  readonly complete: boolean;
}

const shortPage = 50;
const longPage = 200;
/** Most departments are small: so many are asked for together. */
const departmentsAtOnce = 6;

/** One pass over an organisation's tree, a department before its sub-departments. */
class Walker {
  done = false;
  /** Continues the current section; none at its start. */
  cursor?: string;
  #current: OrgWalkSection = section(undefined);
  readonly #walked: OrgWalkSection[] = [];
  /** Departments still to walk, the next first. */
  #pending: readonly OrgNodeRow[] = [];
  /** Departments met in the current section. */
  #found: readonly OrgNodeRow[] = [];

  /** The department whose nodes come next. */
  get parentId(): string | undefined {
    return this.#current.id;
  }

  /** The departments that come next, the current one first. */
  get nextIds(): readonly string[] {
    return [this.#current, ...this.#pending].flatMap(({ id }) => id ?? []);
  }

  /** The organisation's own level is no section when nobody is in it. */
  get sections(): readonly OrgWalkSection[] {
    return [...this.#walked, this.#current].filter(({ id, rows }) => id || rows.length > 0);
  }

  /** Takes the next page and returns how many members it held. */
  apply({ nodes, nextCursor }: OrgNodesPage): number {
    const members = nodes.filter((node) => node.nodeType !== 'dept');
    this.#found = [...this.#found, ...nodes.filter((node) => node.nodeType === 'dept')];
    const complete = nextCursor === undefined;
    this.#current = { ...this.#current, rows: [...this.#current.rows, ...members], complete };
    this.cursor = nextCursor;
    if (complete) this.#nextSection();
    return members.length;
  }

  #nextSection(): void {
    const [next, ...pending] = [...this.#found, ...this.#pending];
    this.#found = [];
    this.#pending = pending;
    if (next) {
      this.#walked.push(this.#current);
      this.#current = section(next);
    } else {
      this.done = true;
    }
  }
}

/** The members of one organisation, department by department, as far as the member has scrolled. */
export class OrgMemberWalk extends ChangeNotifier {
  readonly #client: OrgNodeClient;
  readonly #orgId: string;
  #walker?: Walker;
  #sections: readonly OrgWalkSection[] = [];
  #loading = false;
  #failed = false;
  #arrivals: ReadonlySet<string> = new Set();
  /** The first pages of departments that the walk has yet to reach. */
  #ahead = new Map<string, Promise<OrgNodesPage>>();
  /** Rises with each refresh and at the end: answers from before are dropped. */
  #generation = 0;

  constructor(client: OrgNodeClient, orgId: string) {
    super();
    this.#client = client;
    this.#orgId = orgId;
  }

  get sections(): readonly OrgWalkSection[] {
    return this.#sections;
  }

  get loaded(): boolean {
    return this.#walker !== undefined;
  }

  get loading(): boolean {
    return this.#loading;
  }

  /** The last request failed; `more` waits for `retry`. */
  get failed(): boolean {
    return this.#failed;
  }

  /** Every department has been walked. */
  get done(): boolean {
    return this.#walker?.done ?? false;
  }

  *memberIds(): Iterable<string> {
    for (const { rows } of this.#sections) for (const row of rows) yield row.id;
  }

  /** The members that the last refresh found new; told once. */
  takeArrivals(): ReadonlySet<string> {
    const arrivals = this.#arrivals;
    this.#arrivals = new Set();
    return arrivals;
  }

  /** Walks again from the top, at least as far as before. Never fails: see `failed`. */
  async refresh(): Promise<void> {
    this.#generation += 1;
    const shown = new Set(this.memberIds());
    const limit = shown.size <= shortPage ? shortPage : longPage;
    const walker = new Walker();
    this.#ahead.clear();
    this.#begin();
    this.notify();
    let count = 0;
    do {
      const members = await this.#step(walker, limit);
      if (members === undefined) return;
      count += members;
    } while (!walker.done && count < shown.size);
    this.#show(walker);
    if (shown.size > 0) {
      this.#arrivals = new Set([...this.memberIds()].filter((id) => !shown.has(id)));
    }
    this.notify();
  }

  more(): void {
    if (!this.#loading && !this.#failed) void this.#next();
  }

  async retry(): Promise<void> {
    if (!this.#walker || this.done) {
      await this.refresh();
      return;
    }
    const next = this.#next();
    this.notify();
    await next;
  }

  override dispose(): void {
    this.#generation += 1;
    super.dispose();
  }

  async #next(): Promise<void> {
    const walker = this.#walker;
    if (!walker || walker.done) return;
    this.#begin();
    this.#askAhead(walker);
    do {
      if ((await this.#step(walker, shortPage)) === undefined) return;
    } while (this.#ahead.has(walker.parentId ?? ''));
    this.#show(walker);
    this.notify();
  }

  #askAhead({ cursor, nextIds }: Walker): void {
    if (cursor !== undefined) return;
    for (const parentId of nextIds.slice(0, departmentsAtOnce)) {
      if (this.#ahead.has(parentId)) continue;
      const asked = this.#client.fetchOrgNodes(this.#orgId, { parentId, limit: shortPage });
      this.#ahead.set(parentId, asked);
      // Who is not waited for yet is asked again when the walk gets there.
      asked.catch(() => {
        if (this.#ahead.get(parentId) === asked) this.#ahead.delete(parentId);
      });
    }
  }

  #begin(): void {
    this.#loading = true;
    this.#failed = false;
  }

  #show(walker: Walker): void {
    this.#walker = walker;
    this.#sections = walker.sections;
    this.#loading = false;
  }

  /** Reads one page into the walker; nothing when that failed or no longer counts. */
  async #step(walker: Walker, limit: number): Promise<number | undefined> {
    const generation = this.#generation;
    const { parentId, cursor } = walker;
    try {
      const ahead = this.#ahead.get(parentId ?? '');
      this.#ahead.delete(parentId ?? '');
      const page = await (ahead ??
        this.#client.fetchOrgNodes(this.#orgId, { parentId, cursor, limit }));
      return generation === this.#generation ? walker.apply(page) : undefined;
    } catch {
      if (generation !== this.#generation) return undefined;
      this.#loading = false;
      this.#failed = true;
      // What came before it is shown.
      if (this.#walker === walker) this.#sections = walker.sections;
      this.notify();
      return undefined;
    }
  }
}

function section(dept: OrgNodeRow | undefined): OrgWalkSection {
  return {
    id: dept?.id,
    name: dept?.name ?? '',
    declared: dept?.directHumans ?? 0,
    rows: [],
    complete: false,
  };
}
