import * as FailText from '../../../core/fail_text';
import { ValueNotifier } from '../../../core/notifier';
import { answerOrRead } from '../../../data/answer_once';
import type { KelvoRestClient } from '../../../data/api/kelvo_rest_client';
import type { OwnReads } from '../../../data/link/steady_reads';
import { type AgentModelView, currentRef } from '../../../protocol/model';
import type { ModelPickerGroupVm } from './model_picker_groups';
import * as ModelPickerGroups from './model_picker_groups';

type ModelSources = Pick<
  KelvoRestClient,
  'listProviders' | 'listMySharedModels' | 'listPlatformModels'
>;

interface ModelChoiceSetup {
  readonly client: ModelSources &
    Pick<KelvoRestClient, 'listSubscriptionModels' | 'updateAgentModelRef' | 'getAgent'>;
  readonly reads: OwnReads;
  readonly agentId: string;
  /** The platform's models come after the others, with this caption. */
  readonly officialLast?: boolean;
  readonly officialCap?: string;
}

export type OfferedModels =
  | { readonly phase: 'loading' }
  | { readonly phase: 'failed'; readonly error: string }
  | { readonly phase: 'ready'; readonly groups: readonly ModelPickerGroupVm[] };

/** The models that an agent could run on, and the change to one of them. */
export class ModelChoice {
  readonly models = new ValueNotifier<OfferedModels>({ phase: 'loading' });
  /** Never waited for, and left out when they cannot be had. */
  readonly subscriptions = new ValueNotifier<readonly ModelPickerGroupVm[]>([]);
  /** The model that the agent is being changed to. */
  readonly pending = new ValueNotifier<string | undefined>(undefined);
  readonly #setup: ModelChoiceSetup;

  constructor(setup: ModelChoiceSetup) {
    this.#setup = setup;
  }

  load(): Promise<void> {
    return this.#setup.reads.readFor(this, async () => {
      await Promise.all([this.#loadModels(), this.#loadSubscriptions()]);
    });
  }

  /** Gives the agent as it is then; fails with the server's error. */
  async pick(ref: string): Promise<AgentModelView> {
    const { client, agentId } = this.#setup;
    this.pending.value = ref;
    try {
      return await answerOrRead(
        client.updateAgentModelRef(agentId, ref),
        () => client.getAgent(agentId),
        (agent) => currentRef(agent) === ref,
      );
    } catch (error) {
      this.pending.value = undefined;
      throw error;
    }
  }

  dispose(): void {
    this.#setup.reads.stopTrying(this);
  }

  #loadModels(): Promise<void> {
    return loadModels(this.#setup.client, this.models, (groups) => this.#arranged(groups));
  }

  #arranged(groups: readonly ModelPickerGroupVm[]): readonly ModelPickerGroupVm[] {
    const { officialLast, officialCap } = this.#setup;
    const [first, ...others] = groups;
    if (!officialLast || first?.kind !== 'official') return groups;
    return [...others, { ...first, caption: officialCap ?? first.caption }];
  }

  async #loadSubscriptions(): Promise<void> {
    const { client, agentId } = this.#setup;
    const view = await client.listSubscriptionModels(agentId).catch(() => undefined);
    const groups = view ? ModelPickerGroups.subscriptions(view) : [];
    if (groups.length > 0) this.subscriptions.value = groups;
  }
}

/** Fills in what any agent of the member could run on, or why that is not known. Fails only with their own providers. */
export async function loadModels(
  client: ModelSources,
  models: ValueNotifier<OfferedModels>,
  arranged = (groups: readonly ModelPickerGroupVm[]) => groups,
): Promise<void> {
  try {
    const [providers, shared, official] = await Promise.all([
      client.listProviders(),
      client.listMySharedModels().catch(() => []),
      client.listPlatformModels().catch(() => []),
    ]);
    const groups = arranged(ModelPickerGroups.build(official, providers, shared));
    models.value = { phase: 'ready', groups };
  } catch (error) {
    // A later try may have been faster.
    if (models.value.phase !== 'ready') {
      const words = FailText.wordsOf(error) ?? '网络连接失败，请稍后重试';
      models.value = { phase: 'failed', error: words };
    }
    throw error;
  }
}
