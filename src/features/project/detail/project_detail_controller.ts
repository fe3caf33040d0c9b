import * as FailText from '../../../core/fail_text';
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { Emitter, type Unsubscribe, ValueNotifier } from '../../../core/notifier';
import { sameValue } from '../../../core/same_value';
import type { PageTiming, PageTimingMark } from '../../../data/page_timing';
import type { ProjectRepository } from '../../../data/projects/project_repository';
import type { ProjectHome, ProjectView } from '../../../protocol/project';
import * as ProjectTaskLogic from '../rules/project_task_logic';
import type { ProjectTab } from './project_tab';
import { ProjectTabSlot } from './project_tab_slot';

/** `gone`: the project was deleted, or the member may not see it any more. */
export type ProjectDetailPhase = 'loading' | 'ready' | 'failed' | 'gone';

/** What the member may do in the project. */
export interface ProjectAccess {
  /** Edit the project and its members. */
  readonly govern: boolean;
  readonly member: boolean;
}

interface ProjectDetailSetup {
  readonly projectId: string;
  readonly repository: ProjectRepository;
  readonly initialTab?: ProjectTab;
  /** Measures how long the project takes to open, where that is of interest. */
  readonly timing?: Pick<PageTiming, 'begin'>;
}

/** One open project: what its head, its tabs and their panes show and share. */
export class ProjectDetailController {
  readonly projectId: string;
  readonly repository: ProjectRepository;
  readonly home = new ValueNotifier<ProjectHome | undefined>(undefined);
  /** The project with its texts; loaded for `ensureCard`. */
  readonly card = new ValueNotifier<ProjectView | undefined>(undefined);
  /** It could not be read, and there is nothing to show. */
  readonly cardFailed = new ValueNotifier(false);
  readonly phase = new ValueNotifier<ProjectDetailPhase>('loading');
  /** Why it `failed`: the server has no such project for the member. */
  readonly missing = new ValueNotifier(false);
  readonly access = new ValueNotifier<ProjectAccess>({ govern: false, member: false }, sameValue);
  /** What is shown could not be read again: the server's words, if they are worth showing. */
  readonly refreshFailed = new Emitter<string | undefined>();
  readonly slot: ProjectTabSlot;
  readonly #setup: ProjectDetailSetup;
  #stopCard: Unsubscribe | undefined;
  #hasLeft = false;

  constructor(setup: ProjectDetailSetup) {
    const { projectId, repository, initialTab = 'tasks' } = setup;
    this.#setup = setup;
    this.projectId = projectId;
    this.repository = repository;
    this.slot = new ProjectTabSlot(initialTab);
    // A project that was open before is whole from the first rendering on.
    const known = repository.cachedHome(projectId);
    if (known) this.#onHome(known);
  }

  get lanes() {
    return this.repository.lanesOf(this.projectId);
  }

  get members() {
    return this.repository.membersOf(this.projectId);
  }

  get channels() {
    return this.repository.channelsOf(this.projectId);
  }

  /** The member went themselves, and knows why the project is gone. */
  get hasLeft(): boolean {
    return this.#hasLeft;
  }

  /** Follows the project until the returned function is called. */
  start(): Unsubscribe {
    const { lanes } = this;
    const stops = [
      this.repository.watchHome(this.projectId, {
        onValue: (home) => this.#onHome(home),
        onError: (error) => this.#onHomeError(error),
      }),
      this.slot.tab.listen(() => this.#loadTab()),
    ];
    lanes.attach();
    this.#loadTab();
    if (this.slot.tab.value === 'tasks') stops.push(this.#measureOpening());
    return () => {
      for (const stop of stops) stop();
      this.#stopCard?.();
      this.#stopCard = undefined;
      lanes.detach();
    };
  }

  selectTab(tab: ProjectTab): void {
    this.slot.select(tab === 'localEnv' && !this.access.value.member ? 'tasks' : tab);
  }

  /** Watches the project's texts as long as the page is open. */
  ensureCard(): void {
    if (!this.#stopCard) void this.loadCard();
  }

  /** Reads the texts, and anew when called again; resolves with the first answer, whatever that is. */
  loadCard(): Promise<void> {
    return new Promise((resolve) => {
      this.#stopCard?.();
      this.#stopCard = this.repository.watchCard(this.projectId, {
        onValue: (card) => {
          this.card.value = card;
          this.cardFailed.value = false;
          resolve();
        },
        onError: (error) => {
          if (this.card.value) this.refreshFailed.emit(FailText.apiMessage(error));
          else this.cardFailed.value = true;
          resolve();
        },
      });
    });
  }

  /** Loads the project again; false when that failed. */
  async retry(): Promise<boolean> {
    if (this.slot.tab.value === 'tasks') void this.lanes.refresh();
    await this.repository.reloadHome(this.projectId);
    return this.phase.value === 'ready';
  }

  /** Takes the member out of the project. */
  async leave(memberId: string): Promise<void> {
    // Its news may be here before the answer.
    this.#hasLeft = true;
    try {
      await this.repository.removeProjectMember(this.projectId, memberId);
    } catch (error) {
      this.#hasLeft = false;
      throw error;
    }
  }

  dispose(): void {
    this.slot.dispose();
    this.refreshFailed.dispose();
  }

  #onHome(home: ProjectHome): void {
    this.home.value = home;
    const { govern, member } = home.me;
    // The project outlived that: if it goes later, that is news.
    if (!member) this.#hasLeft = false;
    this.access.value = { govern, member };
    if (this.slot.tab.value === 'localEnv' && !member) this.slot.select('tasks');
    this.phase.value = 'ready';
  }

  #onHomeError(error: unknown): void {
    const isGone = error instanceof KelvoApiError && error.isGone;
    if (!this.home.value) {
      this.missing.value = isGone;
      this.phase.value = 'failed';
      return;
    }
    if (isGone) this.phase.value = 'gone';
    else this.refreshFailed.emit(FailText.apiMessage(error));
  }

  /** Panes load what is theirs; these are shared. */
  #loadTab(): void {
    const tab = this.slot.tab.value;
    if (tab === 'members') void this.members.ensure();
    if (tab === 'channels') void this.channels.ensure();
    if (tab === 'background') this.ensureCard();
    if (tab === 'tasks' && !this.lanes.shown) {
      this.lanes.show(ProjectTaskLogic.queryOf('board', 'all'));
    }
  }

  /** Until the project stands with the first page of its board, unless the member goes elsewhere. */
  #measureOpening(): Unsubscribe {
    const mark: PageTimingMark | undefined = this.#setup.timing?.begin('project.open');
    if (!mark) return () => {};
    const stops: Unsubscribe[] = [];
    const close = () => {
      for (const stop of stops) stop();
      mark.cancel();
    };
    const check = () => {
      const board = this.lanes.shown;
      const phase = this.phase.value;
      const isOver = this.slot.tab.value !== 'tasks' || phase === 'failed' || phase === 'gone';
      if (phase === 'ready' && board?.loaded) mark.end();
      else if (!isOver && !board?.error) return;
      close();
    };
    stops.push(this.slot.tab.listen(check), this.phase.listen(check), this.lanes.listen(check));
    check();
    return close;
  }
}
