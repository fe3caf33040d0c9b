/*
 * Collects pages of answers into one growing list and notifies its listeners when a load begins
 * and ends. Both public loaders go through one private method, which lets a single request run at
 * a time and turns an error into a flag and a false result. The cursor of the last good page
 * decides whether there is more. Disposal aborts the signal that every request was given.
 */
import { ChangeNotifier } from '../../../core/notifier';
import type {
  ProjectCoordAnswerItem,
  ProjectCoordAnswerPage,
  ProjectCoordAnswerScope,
} from '../../../protocol/project_coord_answer';
import type { ProjectPeopleRef } from '../../../protocol/project_people';

interface AnswerCall {
  getCoordAnswers(
    projectId: string,
    page: ProjectCoordAnswerScope & { cursor?: string; signal?: AbortSignal },
  ): Promise<ProjectCoordAnswerPage>;
}

/** The questions that a coordinator answered in place of a person, page by page. */
export class ProjectCoordAnswerFeed extends ChangeNotifier {
  readonly #load: (cursor?: string) => Promise<ProjectCoordAnswerPage>;
  readonly #ending = new AbortController();
  #items: readonly ProjectCoordAnswerItem[] = [];
  #people: ReadonlyMap<string, ProjectPeopleRef> = new Map();
  #nextCursor: string | undefined;
  #loaded = false;
  #loading = false;
  #failed = false;

  constructor(client: AnswerCall, projectId: string, scope: ProjectCoordAnswerScope) {
    super();
    const { signal } = this.#ending;
    this.#load = (cursor) => client.getCoordAnswers(projectId, { ...scope, cursor, signal });
  }

  get items(): readonly ProjectCoordAnswerItem[] {
    return this.#items;
  }

  /** Whom the answers name. */
  get people(): ReadonlyMap<string, ProjectPeopleRef> {
    return this.#people;
  }

  /** The first page is there. */
  get loaded(): boolean {
    return this.#loaded;
  }

  get loading(): boolean {
    return this.#loading;
  }

  /** The last page that was asked for did not come. */
  get failed(): boolean {
    return this.#failed;
  }

  get hasMore(): boolean {
    return this.#nextCursor !== undefined;
  }

  /**
   * Pages are appended, never replaced, so this is for use until loaded is true; a later call
   * would add the first page a second time.
   */
  first(): Promise<boolean> {
    return this.#page();
  }

  /** Loads the next page, if there is one; false only when that failed. */
  more(): Promise<boolean> {
    // Having nothing to do is no failure, hence true, also while another page is on its way.
    if (!this.#loaded || this.#loading || !this.hasMore) return Promise.resolve(true);
    return this.#page(this.#nextCursor);
  }

  override dispose(): void {
    this.#ending.abort();
    super.dispose();
  }

  async #page(cursor?: string): Promise<boolean> {
    // There is no await between this check and the next line, so two calls made in a row cannot
    // both pass.
    if (this.#loading) return false;
    this.#loading = true;
    this.#failed = false;
    this.notify();
    try {
      const { items, people, nextCursor } = await this.#load(cursor);
      // The list and the map are built anew, so earlier ones stay unchanged for whoever holds
      // them. If two pages name the same person, the later entry wins.
      this.#items = [...this.#items, ...items];
      this.#people = new Map([...this.#people, ...people]);
      this.#nextCursor = nextCursor;
      this.#loaded = true;
    } catch {
      // Items and cursor are untouched here: if the page at cursor 2 fails, the next call to more
      // asks for cursor 2 again.
      this.#failed = true;
    }
    this.#loading = false;
    this.notify();
    return !this.#failed;
  }
}
