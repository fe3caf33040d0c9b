import { sameValue } from '../../core/same_value';
import type {
  DeleteAffectResult,
  ProviderConfigView,
  ProviderDraft,
  ProviderModelConfigView,
  ProviderModelDraft,
} from '../../protocol/provider_config';
import { withoutAbsent } from '../../protocol/request_body';
import { answerOnce, answerOrRead } from '../answer_once';
import type { KelvoRestClient } from '../api/kelvo_rest_client';
import type { OwnReads } from '../link/steady_reads';
import { type KeptCalls, MadeOnce } from '../made_once';
import { ProjectPagedList } from '../project_paged_list';

interface NewModel {
  readonly providerId: string;
  readonly draft: ProviderModelDraft;
}

const longestPage = { limit: 200 };

/** The member's own providers of models, and what the member does with them. Each change fails with the server's error. */
export class OwnProviders {
  readonly list: ProjectPagedList<ProviderConfigView>;
  readonly #client: KelvoRestClient;
  readonly #newProviders: MadeOnce<ProviderDraft, ProviderConfigView, readonly string[]>;
  readonly #newModels: MadeOnce<NewModel, ProviderModelConfigView, readonly string[]>;

  constructor(client: KelvoRestClient, reads: OwnReads, kept: KeptCalls) {
    this.#client = client;
    this.list = new ProjectPagedList({
      reads,
      idOf: ({ id }) => id,
      fetch: (page) => client.pageProviderConfigs(page),
    });
    this.#newProviders = new MadeOnce(kept, {
      kind: 'provider',
      idOf: ({ id }) => id,
      make: (draft) => client.createProvider(draft),
      withoutSecret: (draft) => ({ ...draft, apiKey: undefined }),
      known: () => {
        const { loaded, nextCursor, items } = this.list;
        return loaded && nextCursor === undefined ? idsOf(items) : undefined;
      },
      async find({ name, baseUrl, apiKey }, known) {
        const { items } = await client.pageProviderConfigs(longestPage);
        return items.filter(
          (one) =>
            !known.includes(one.id) &&
            one.name === name &&
            one.baseUrl === baseUrl &&
            isKeyOf(one, apiKey),
        );
      },
    });
    this.#newModels = new MadeOnce(kept, {
      kind: 'model',
      idOf: ({ id }) => id,
      make: ({ providerId, draft }) => client.createProviderModel(providerId, draft),
      withoutSecret: ({ providerId, draft }) => [providerId, { ...draft, apiKey: undefined }],
      known: ({ providerId }) => {
        const models = this.list.items.find(({ id }) => id === providerId)?.models;
        return models && idsOf(models);
      },
      async find({ providerId, draft }, known) {
        const { items } = await client.pageProviderConfigs(longestPage);
        const models = items.find(({ id }) => id === providerId)?.models ?? [];
        return models.filter(
          (one) =>
            !known.includes(one.id) && one.modelId === draft.modelId && isKeyOf(one, draft.apiKey),
        );
      },
    });
  }

  /** A new one, unless `provider` is to be changed. */
  save(draft: ProviderDraft, provider?: ProviderConfigView): Promise<ProviderConfigView> {
    if (!provider) return this.list.changing(this.#newProviders.make(draft));
    const { id } = provider;
    return this.list.changing(
      answerOrRead(
        this.#client.updateProvider(id, draft),
        () => this.#readProvider(id),
        (now) => shows(now, draft, provider),
      ),
    );
  }

  /** Without an answer where only that got lost. */
  remove(providerId: string): Promise<DeleteAffectResult | undefined> {
    const deleting = this.#client.deleteProvider(providerId);
    const isThere = async () => (await this.#readProvider(providerId)) !== undefined;
    return this.list.changing(answerOnce(deleting, isThere));
  }

  /** A new one, unless `modelId` is to be changed. */
  saveModel(
    providerId: string,
    draft: ProviderModelDraft,
    modelId?: string,
  ): Promise<ProviderModelConfigView> {
    if (modelId === undefined) {
      return this.list.changing(this.#newModels.make({ providerId, draft }));
    }
    const modelIn = (provider: ProviderConfigView | undefined) =>
      provider?.models.find(({ id }) => id === modelId);
    const before = modelIn(this.list.items.find(({ id }) => id === providerId));
    return this.list.changing(
      answerOrRead(
        this.#client.updateProviderModel({ providerId, modelId, draft }),
        async () => modelIn(await this.#readProvider(providerId)),
        (now) => shows(now, draft, before),
      ),
    );
  }

  /** Like `remove`. */
  removeModel(providerId: string, modelId: string): Promise<DeleteAffectResult | undefined> {
    const deleting = this.#client.deleteProviderModel(providerId, modelId);
    const isThere = async () => {
      const provider = await this.#readProvider(providerId);
      return provider?.models.some(({ id }) => id === modelId) ?? false;
    };
    return this.list.changing(answerOnce(deleting, isThere));
  }

  async #readProvider(providerId: string): Promise<ProviderConfigView | undefined> {
    const { items } = await this.#client.pageProviderConfigs(longestPage);
    return items.find(({ id }) => id === providerId);
  }

  dispose(): void {
    this.list.dispose();
  }
}

/** Whether the changes are there. Empty ones stand for the default, and of a new key only its mask is known. */
function shows<T extends ProviderConfigView | ProviderModelConfigView>(
  now: T,
  { apiKey, ...changes }: ProviderDraft | ProviderModelDraft,
  before: T | undefined,
): boolean {
  const isKeyChanged = apiKey !== undefined && apiKey !== '';
  if (isKeyChanged && (!before || now.apiKeyMasked === before.apiKeyMasked)) return false;
  const defaults = [undefined, '', 'modelId' in now ? now.modelId : ''];
  return Object.entries(withoutAbsent(changes)).every(([name, wanted]) => {
    const value = now[name as keyof T];
    return wanted === '' || wanted === null
      ? defaults.some((one) => one === value)
      : sameValue(value, wanted);
  });
}

function idsOf(items: readonly { readonly id: string }[]): readonly string[] {
  return items.map(({ id }) => id);
}

/** The server shows the end of a key, and it is not kept here: the member may have entered another one since. */
function isKeyOf(
  { apiKeyMasked = '' }: { apiKeyMasked?: string },
  key: string | null = '',
): boolean {
  return !key || apiKeyMasked.endsWith(key.slice(-4));
}
