import * as FailText from '../../../core/fail_text';
import type { KelvoRestClient } from '../../../data/api/kelvo_rest_client';
import {
  hasAlternative,
  type ModelSwitchCandidateRule,
} from '../../../data/models/model_switch_candidate_rule';
import type { Message } from '../../../protocol/message';
import { currentRef, selfManaged } from '../../../protocol/model';
import type { ModelPickerRequest, PickedModel } from '../../models/open';
import type { ChatPageSeam } from '../chat_page_seam';
import type { ChatOfRows } from '../rows/message_views';

interface ModelSwitchSetup {
  chat: Pick<ChatOfRows, 'applyPeerModel' | 'billing'>;
  page: Pick<ChatPageSeam, 'hint'>;
  client: Pick<KelvoRestClient, 'getAgent'>;
  candidates: Pick<ModelSwitchCandidateRule, 'candidateRefs' | 'runGuarded'>;
  pickModel: (request: ModelPickerRequest) => Promise<PickedModel | undefined>;
  /** The member may leave the conversation before its agent is known. */
  isShown: () => boolean;
  /** They may also have gone on to another page, or to write. */
  isAwaited: () => boolean;
  /** How much of the window lies beside the conversation. */
  leftInset: number;
}

/** After a billing error: lets the member choose a model for the agent that costs no points. */
export async function switchModel(error: Message, setup: ModelSwitchSetup): Promise<void> {
  await setup.candidates.runGuarded(async () => {
    try {
      await choose(error, setup);
    } catch (failure) {
      if (!setup.isShown()) return;
      setup.page.hint(FailText.wordsOf(failure) ?? '模型切换失败');
    }
  });
}

async function choose({ id, senderId: agentId }: Message, setup: ModelSwitchSetup) {
  const { chat, page, client, candidates, pickModel, isShown, isAwaited, leftInset } = setup;
  const [current, refs] = await Promise.all([client.getAgent(agentId), candidates.candidateRefs()]);
  if (!isShown()) return;
  if (selfManaged(current)) return page.hint('该 Agent 的模型由宿主自管，无法在此切换');
  if (!hasAlternative(refs, currentRef(current))) {
    return page.hint('暂无其他可用模型：可先在模型管理添加，或加入提供共享模型的企业');
  }
  if (!isAwaited()) return;
  const picked = await pickModel({
    agentId,
    current,
    leftInset,
    titleText: '切换模型',
    subText: '换成不扣积分的模型后，可一键重发刚才那条消息',
    officialLast: true,
    officialCap: '仍按量计分',
    currentSubOverride: '当前模型 · 余额不足时切换无效',
  });
  if (!picked) return;
  const { agent, name } = picked;
  chat.applyPeerModel(agentId, agent);
  const next = chat.billing.applyBerrSwitched(id, agent.modelName ?? name);
  // Else the card itself shows how to go on.
  if (next === 'none' && isShown()) page.hint('模型已切换，重新发送消息即可', { ok: true });
}
