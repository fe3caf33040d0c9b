import { ChangeNotifier } from '../../../core/notifier';
import type { ProjectPage } from '../../../protocol/page';
import type {
  ProviderConfigView,
  ProviderModelConfigView,
} from '../../../protocol/provider_config';

export interface ProviderPages {
  pageProviderConfigs(page?: {
    cursor?: string;
    limit?: number;
  }): Promise<ProjectPage<ProviderConfigView>>;
}

const pageSize = 50;
const mostAtOnce = 200;

/**
 * The member's providers of models, as the page shows them. What was changed here shows at once; the list is then
 * read again without a word. A row that is deleted stays until it has left the screen.
 */
export class ProviderList extends ChangeNotifier {
  readonly #client: ProviderPages;
  phase: 'loading' | 'ready' | 'failed' = 'loading';
  providers: readonly ProviderConfigView[] = [];
  loadingMore = false;
  /** The provider that was created last: the member is to see it. */
  created: string | undefined;
  #nextCursor: string | undefined;
  /** Ids of providers and models. */
  #born: ReadonlySet<string> = new Set();
  readonly #leaving = new Set<string>();
  /** Another number makes answers void that were asked for before. */
  #asked = 0;
  #disposed = false;

  constructor(client: ProviderPages) {
    super();
    this.#client = client;
  }

  get hasMore(): boolean {
    return this.#nextCursor !== undefined;
  }

  /** The row comes in while the list is on screen. */
  isBorn(id: string): boolean {
    return this.#born.has(id);
  }

  isLeaving(id: string): boolean {
    return this.#leaving.has(id);
  }

  /** The first page, also after a failure. Never fails. */
  async load(): Promise<void> {
    const page = await this.#ask(() => this.#client.pageProviderConfigs());
    if (page === 'void') return;
    this.phase = page ? 'ready' : 'failed';
    if (page) this.#take(page);
    this.notify();
  }

  /** Reads again what is shown. A failure changes nothing. */
  async reload(): Promise<void> {
    const limit = Math.min(mostAtOnce, Math.max(pageSize, this.providers.length));
    const page = await this.#ask(() => this.#client.pageProviderConfigs({ limit }));
    if (!page || page === 'void') return;
    const known = idsOf(this.providers);
    this.#born = new Set([...idsOf(page.items)].filter((id) => !known.has(id)));
    this.#take(page);
    this.notify();
  }

  /** Answers false when the next page did not come. */
  async more(): Promise<boolean> {
    if (this.loadingMore || this.#nextCursor === undefined) return true;
    const asked = this.#asked;
    this.loadingMore = true;
    this.notify();
    const page = await this.#client
      .pageProviderConfigs({ limit: pageSize, cursor: this.#nextCursor })
      .catch(() => undefined);
    if (asked !== this.#asked || this.#disposed) return true;
    this.loadingMore = false;
    if (page) {
      const known = idsOf(this.providers);
      const added = page.items.filter(({ id }) => !known.has(id));
      this.#take({ items: [...this.providers, ...added], nextCursor: page.nextCursor });
    }
    this.notify();
    return page !== undefined;
  }

  /** A new provider stands last until the server says where it belongs. */
  providerCreated(provider: ProviderConfigView): void {
    const others = this.providers.filter(({ id }) => id !== provider.id);
    // The first one takes the place of a page without a list.
    if (this.phase === 'ready') this.#born = new Set([provider.id]);
    this.phase = 'ready';
    this.created = provider.id;
    this.#change([...others, provider]);
  }

  providerSaved(provider: ProviderConfigView): void {
    this.#change(this.providers.map((other) => (other.id === provider.id ? provider : other)));
  }

  modelCreated(providerId: string, model: ProviderModelConfigView): void {
    this.#born = new Set([model.id]);
    this.#changeModels(providerId, (models) => [
      ...models.filter(({ id }) => id !== model.id),
      model,
    ]);
  }

  modelSaved(providerId: string, model: ProviderModelConfigView): void {
    this.#changeModels(providerId, (models) =>
      models.map((other) => (other.id === model.id ? model : other)),
    );
  }

  /** The server has deleted the provider or model: its row goes. */
  deleted(id: string): void {
    this.#void();
    this.#leaving.add(id);
    this.notify();
  }

  /** The row has left the screen. */
  rowGone(id: string): void {
    if (!this.#leaving.delete(id)) return;
    const providers = this.providers.filter((provider) => provider.id !== id);
    this.#change(
      providers.map((provider) => ({
        ...provider,
        models: provider.models.filter((model) => model.id !== id),
      })),
    );
  }

  override dispose(): void {
    this.#disposed = true;
    super.dispose();
  }

  #changeModels(
    providerId: string,
    change: (models: readonly ProviderModelConfigView[]) => readonly ProviderModelConfigView[],
  ): void {
    this.#change(
      this.providers.map((provider) =>
        provider.id === providerId ? { ...provider, models: change(provider.models) } : provider,
      ),
    );
  }

  #change(providers: readonly ProviderConfigView[]): void {
    this.providers = providers;
    void this.reload();
    this.notify();
  }

  #take({ items, nextCursor }: ProjectPage<ProviderConfigView>): void {
    this.providers = items;
    this.#nextCursor = nextCursor;
  }

  /** Undefined after a failure; 'void' when the answer no longer counts. */
  async #ask<T>(call: () => Promise<T>): Promise<T | undefined | 'void'> {
    const asked = this.#void();
    const answer = await call().catch(() => undefined);
    return asked === this.#asked && !this.#disposed ? answer : 'void';
  }

  #void(): number {
    this.loadingMore = false;
    return ++this.#asked;
  }
}

/** The ids of the providers and of their models. */
function idsOf(providers: readonly ProviderConfigView[]): ReadonlySet<string> {
  return new Set(providers.flatMap(({ id, models }) => [id, ...models.map((model) => model.id)]));
}
