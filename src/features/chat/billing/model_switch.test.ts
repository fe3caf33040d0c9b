import { expect, test, vi } from 'vitest';
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { Message } from '../../../protocol/message';
import { AgentModelView } from '../../../protocol/model';
import type { PickedModel } from '../../models/open';
import { switchModel } from './model_switch';

const error = Message.of({ id: 'e', senderId: 'agent_1' });
const agent = AgentModelView.of({ modelRef: 'a', modelState: 'ok' });

function surroundings() {
  return {
    chat: {
      applyPeerModel: vi.fn(),
      billing: { applyBerrSwitched: vi.fn(() => 'resend' as const), resendBerrTrigger: vi.fn() },
    },
    page: { hint: vi.fn() },
    client: { getAgent: vi.fn(async () => agent) },
    candidates: {
      candidateRefs: vi.fn(async (): Promise<readonly string[]> => ['a', 'b']),
      runGuarded: async (action: () => Promise<void>) => {
        await action();
        return true;
      },
    },
    pickModel: vi.fn(async (): Promise<PickedModel | undefined> => undefined),
    isShown: vi.fn(() => true),
    isAwaited: vi.fn(() => true),
    leftInset: 0,
  };
}

const noServer = KelvoApiError.noReply();

test.each<[string, (around: ReturnType<typeof surroundings>) => unknown, string | undefined]>([
  [
    'is managed by its host',
    ({ client }) => client.getAgent.mockResolvedValue({ ...agent, modelManaged: 'self' }),
    '该 Agent 的模型由宿主自管，无法在此切换',
  ],
  [
    'has the only model',
    ({ candidates }) => candidates.candidateRefs.mockResolvedValue(['a']),
    '暂无其他可用模型：可先在模型管理添加，或加入提供共享模型的企业',
  ],
  ['cannot be read', ({ client }) => client.getAgent.mockRejectedValue(noServer), noServer.error],
  [
    'has unreadable models',
    ({ candidates }) => candidates.candidateRefs.mockRejectedValue(new Error('broken')),
    '模型切换失败',
  ],
  ['is left meanwhile', ({ isShown }) => isShown.mockReturnValue(false), undefined],
  ['is written to meanwhile', ({ isAwaited }) => isAwaited.mockReturnValue(false), undefined],
])('an agent that %s gets no choice of models', async (_, prepare, text) => {
  const around = surroundings();
  prepare(around);
  await switchModel(error, around);
  expect(around.pickModel).not.toHaveBeenCalled();
  expect(around.page.hint.mock.calls.map(([hint]) => hint)).toEqual(text ? [text] : []);
});

test('the chosen model shows in the chat; without a message to repeat, the member is told to write', async () => {
  const around = surroundings();
  const changed = AgentModelView.of({ modelRef: 'b' });
  await switchModel(error, around);
  expect(around.chat.billing.applyBerrSwitched).not.toHaveBeenCalled();

  around.pickModel.mockResolvedValue({ agent: changed, name: 'Tide' });
  await switchModel(error, around);
  expect(around.chat.applyPeerModel.mock.calls).toEqual([['agent_1', changed]]);
  expect(around.chat.billing.applyBerrSwitched.mock.calls).toEqual([['e', 'Tide']]);
  expect(around.page.hint).not.toHaveBeenCalled();
  around.chat.billing.applyBerrSwitched.mockReturnValue('none' as never);
  await switchModel(error, around);
  expect(around.page.hint.mock.calls).toEqual([['模型已切换，重新发送消息即可', { ok: true }]]);
});
