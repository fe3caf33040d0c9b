import { LateAnswers } from '../../../core/late_answers';
import { ValueNotifier } from '../../../core/notifier';
import { sameValue } from '../../../core/same_value';
import { answerOrRead } from '../../../data/answer_once';
import type { AgentArchiveView, AgentPatch } from '../../../protocol/agent_archive';
import { withoutAbsent } from '../../../protocol/request_body';

interface ArchiveClient {
  getAgentArchive(agentId: string): Promise<AgentArchiveView>;
  updateAgent(agentId: string, patch: AgentPatch): Promise<AgentArchiveView>;
}

/**
 * The open agent's record, empty until it is loaded. The archive page shares it with the pages that it leads to: what
 * they save shows there without another load.
 */
export class AgentArchiveCell extends ValueNotifier<AgentArchiveView | undefined> {
  readonly agentId: string;
  readonly #client: ArchiveClient;
  /** Every answer is a whole record, also that to a change of one setting. */
  readonly #late = new LateAnswers<AgentArchiveView>();

  constructor(agentId: string, client: ArchiveClient) {
    super(undefined);
    this.agentId = agentId;
    this.#client = client;
  }

  async read(): Promise<AgentArchiveView> {
    const request = this.#client.getAgentArchive(this.agentId);
    const { answer, since } = await this.#late.ask(request);
    return this.#take(since.rowOf(this.agentId, answer) ?? answer);
  }

  /** The answer may have to wait, until what it shows is there. */
  async save(
    patch: AgentPatch,
    beforeItShows?: (answer: AgentArchiveView) => Promise<void>,
  ): Promise<AgentArchiveView> {
    const updated = answerOrRead(
      this.#client.updateAgent(this.agentId, patch),
      () => this.#client.getAgentArchive(this.agentId),
      (agent) => shows(agent, patch),
    );
    const request = updated.then(async (answer) => {
      await beforeItShows?.(answer);
      return answer;
    });
    const { answer, since } = await this.#late.ask(request);
    const saved = settingsOf(patch, answer);
    return this.#take({ ...(since.rowOf(this.agentId, answer) ?? answer), ...saved }, saved);
  }

  /** Something was changed in another way. */
  change(changes: Partial<AgentArchiveView>): void {
    if (this.value) this.#take({ ...this.value, ...changes }, changes);
  }

  /** Answers that are still on their way know nothing of the changes; without any, they are older as a whole. */
  #take(agent: AgentArchiveView, changes: Partial<AgentArchiveView> = agent): AgentArchiveView {
    this.#late.note(this.agentId, (older) => older && { ...older, ...changes });
    this.value = agent;
    return agent;
  }
}

function shows(agent: AgentArchiveView, { modelRef, ...others }: AgentPatch): boolean {
  const isModel = modelRef === undefined || modelRef === agent.model.modelRef;
  return isModel && sameValue({ ...agent, ...withoutAbsent(others) }, { ...agent });
}

/** What the answer to a change tells of it. */
function settingsOf(patch: AgentPatch, answer: AgentArchiveView): Partial<AgentArchiveView> {
  const { hostDeviceName, hostDeviceOnline, model, modelReasoning, modelThinkingLevelMap } = answer;
  const { modelRef, ...others } = withoutAbsent(patch);
  const saved = Object.keys(others).map((name) => [name, answer[name as keyof AgentArchiveView]]);
  return {
    ...Object.fromEntries(saved),
    ...(patch.hostDeviceId !== undefined && { hostDeviceName, hostDeviceOnline }),
    ...(modelRef !== undefined && { model, modelReasoning, modelThinkingLevelMap }),
  };
}
