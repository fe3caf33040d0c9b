import * as FailText from '../../../../core/fail_text';
import { KelvoApiError } from '../../../../core/kelvo_api_error';
import { ChangeNotifier } from '../../../../core/notifier';
import type { ChannelBatch, ChannelPage, ChannelSummary } from '../../../../protocol/channel';

/** A group that the project could have. */
export interface ProjectBindCandidate {
  readonly channel: ChannelSummary;
  /** Says which project has it already. */
  readonly blocked: string | undefined;
}

export interface ProjectBindSetup {
  readonly projectId: string;
  /** The groups that the project has. */
  readonly bound: Iterable<string>;
  /** The member's groups, page by page. */
  readonly groupPage: (cursor?: string) => Promise<ChannelPage>;
  readonly channelBatch: (ids: readonly string[]) => Promise<ChannelBatch>;
  readonly bind: (channelId: string) => Promise<unknown>;
  /** Groups have arrived: for their pictures. */
  readonly onGroups?: (channels: readonly ChannelSummary[]) => void;
}

/** Offers the member's groups, and binds those that are picked to the project, one after the other. */
export class ProjectBindForm extends ChangeNotifier {
  readonly #setup: ProjectBindSetup;
  readonly #bound: Set<string>;
  /** In the server's order; undefined until the first page has answered. */
  #groups: ReadonlyMap<string, ChannelSummary> | undefined;
  #cursor: string | undefined;
  #loading = false;
  #loadError: string | undefined;
  #moreFailed = false;
  #candidates: readonly ProjectBindCandidate[] = [];
  #selected: readonly string[] = [];
  #busy = false;
  #error: string | undefined;
  /** Refused because another project has them. */
  readonly #conflicts = new Set<string>();
  #lastConflict: { readonly id: string; readonly boundBefore: number } | undefined;

  constructor(setup: ProjectBindSetup) {
    super();
    this.#setup = setup;
    this.#bound = new Set(setup.bound);
  }

  get isLoaded(): boolean {
    return this.#groups !== undefined;
  }

  /** Why there are no groups at all; until they can be loaded. */
  get loadError(): string | undefined {
    return this.#loadError;
  }

  get hasMore(): boolean {
    return this.#cursor !== undefined;
  }

  get moreFailed(): boolean {
    return this.#moreFailed;
  }

  /** Those that are free come first. */
  get candidates(): readonly ProjectBindCandidate[] {
    return this.#candidates;
  }

  /** In the order in which they were picked. */
  get selected(): readonly string[] {
    return this.#selected;
  }

  get busy(): boolean {
    return this.#busy;
  }

  get error(): string | undefined {
    return this.#error;
  }

  /** Loads the next page of groups. */
  async load(): Promise<void> {
    if (this.#loading || (this.#groups && this.#cursor === undefined)) return;
    this.#loading = true;
    this.#moreFailed = false;
    this.#update();
    try {
      const { channels, nextCursor } = await this.#setup.groupPage(this.#cursor);
      const known = this.#groups ?? new Map<string, ChannelSummary>();
      const fresh = channels.filter(({ id }) => !known.has(id));
      this.#groups = new Map([...known, ...fresh.map((channel) => [channel.id, channel] as const)]);
      this.#cursor = nextCursor;
      this.#loadError = undefined;
      this.#setup.onGroups?.(channels);
    } catch (error) {
      if (this.#groups) this.#moreFailed = true;
      else this.#loadError = FailText.apiMessage(error) ?? '没能加载群聊，请检查网络后重试';
    }
    this.#loading = false;
    this.#update();
  }

  toggle(id: string): void {
    if (this.#busy) return;
    const isPicked = this.#selected.includes(id);
    this.#selected = isPicked
      ? this.#selected.filter((other) => other !== id)
      : [...this.#selected, id];
    this.#error = this.#lastConflict = undefined;
    this.#update();
  }

  /** How many were bound, once all are. The first that fails ends it. */
  async submit(): Promise<number | undefined> {
    const ids = this.#selected;
    if (this.#busy || ids.length === 0) return undefined;
    this.#busy = true;
    this.#error = this.#lastConflict = undefined;
    this.#update();
    let count = 0;
    for (const id of ids) {
      try {
        await this.#setup.bind(id);
      } catch (error) {
        this.#fail(id, count, error);
        return undefined;
      }
      this.#bound.add(id);
      count += 1;
    }
    return count;
  }

  #fail(id: string, boundBefore: number, error: unknown): void {
    const isConflict = error instanceof KelvoApiError && error.status === 409;
    if (isConflict) {
      this.#conflicts.add(id);
      this.#lastConflict = { id, boundBefore };
      void this.#refetch(id);
    }
    const text = isConflict
      ? `「${this.#nameOf(id)}」已被别的项目绑定，没有绑上`
      : (FailText.apiMessage(error) ?? '没能绑定群聊，请检查网络后重试');
    this.#error = text + others(boundBefore);
    this.#busy = false;
    this.#selected = [];
    this.#update();
  }

  /** Finds out which project has the group: it may be this one. */
  async #refetch(id: string): Promise<void> {
    const batch = await this.#setup.channelBatch([id]).catch(() => undefined);
    if (!batch) return;
    const fresh = batch.channels.map((channel) => [channel.id, channel] as const);
    this.#groups = new Map([...(this.#groups ?? []), ...fresh]);
    if (this.#groups.get(id)?.projectId === this.#setup.projectId) {
      this.#conflicts.delete(id);
      this.#bound.add(id);
      if (this.#lastConflict?.id === id) {
        const { boundBefore } = this.#lastConflict;
        this.#error = `「${this.#nameOf(id)}」已经绑定到这个项目${others(boundBefore)}`;
        this.#lastConflict = undefined;
      }
    }
    this.#update();
  }

  #nameOf(id: string): string {
    return this.#groups?.get(id)?.name || '群聊';
  }

  #update(): void {
    const { projectId } = this.#setup;
    const offered = [...(this.#groups?.values() ?? [])]
      .filter(({ channelType, status }) => channelType === 'group' && status !== 'dissolved')
      .filter((channel) => !this.#bound.has(channel.id) && channel.projectId !== projectId)
      .map((channel) => ({ channel, blocked: this.#blockOf(channel) }));
    const free = offered.filter(({ blocked }) => blocked === undefined);
    this.#candidates = [...free, ...offered.filter(({ blocked }) => blocked !== undefined)];
    // They stay as they are while they are being bound.
    if (!this.#busy) {
      const freeIds = new Set(free.map(({ channel }) => channel.id));
      this.#selected = this.#selected.filter((id) => freeIds.has(id));
    }
    this.notify();
  }

  #blockOf({ id, projectId, projectName }: ChannelSummary): string | undefined {
    if (projectId) return `已绑定至「${projectName ?? ''}」`;
    return this.#conflicts.has(id) ? '已绑定至「其他项目」' : undefined;
  }
}

/** What else became of the same tap. */
function others(boundBefore: number): string {
  return boundBefore < 1 ? '' : `；另 ${boundBefore} 个群已绑定`;
}
