import { expect, test, vi } from 'vitest';
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { ValueNotifier } from '../../../core/notifier';
import { override, ProviderContainer } from '../../../core/providers';
import type { KelvoRestClient } from '../../../data/api/kelvo_rest_client';
import * as DataProviders from '../../../data/data_providers';
import type { FriendSocialRepository } from '../../../data/people/friend_social_repository';
import { showOverlayApp } from '../../../widgets/overlays/overlay_test_app';
import { ChatPageContext } from '../chat_page_seam';
import { allMessageViews } from '../rows/all_message_views';
import { ChatMessageRow } from '../rows/chat_message_row';
import { messageVm, sampleChat } from '../rows/sample_rows';

const at = new Date(2026, 0, 5, 9, 5).getTime();
const refusal = new KelvoApiError({ status: 409, error: '该申请已被处理' });

/** One card in a direct chat. */
async function showCard(msgType: string, cardPayload: Record<string, unknown>) {
  const replyTaskInput = vi.fn<KelvoRestClient['replyTaskInput']>();
  const handleApproval = vi.fn<FriendSocialRepository['handleApproval']>();
  const container = new ProviderContainer([
    override(DataProviders.authBootstrap, undefined),
    override(DataProviders.restClient, {
      replyTaskInput,
    } as Partial<KelvoRestClient> as KelvoRestClient),
    override(DataProviders.friendSocialRepository, {
      handleApproval,
    } as Partial<FriendSocialRepository> as FriendSocialRepository),
  ]);
  const page = {
    channelId: 'c',
    hint: vi.fn(),
    toastBottom: () => undefined,
    locate: vi.fn(async () => {}),
    sendToBottom: vi.fn(),
    replyTarget: new ValueNotifier(undefined),
    setReplyTarget: vi.fn(),
    editText: vi.fn(),
    openProfile: vi.fn(),
  };
  const vm = messageVm({ id: 'm', msgType, cardPayload, ts: at });
  const row = new ValueNotifier(vm);
  const app = await showOverlayApp(
    <ChatPageContext value={page}>
      <ChatMessageRow row={row} chat={sampleChat({ isDm: true })} views={allMessageViews} />
    </ChatPageContext>,
    container,
  );
  const update = (news: Record<string, unknown>) => {
    const message = { ...vm.message, cardPayload: { ...cardPayload, ...news } };
    row.value = { ...vm, message };
  };
  return { ...app, page, update, replyTaskInput, handleApproval };
}

const task = {
  taskId: 't',
  projectId: 'p',
  taskTitle: '写文案',
  projectName: '官网',
  assigneeId: 'other',
  assigneeName: '周宁',
  ts: at,
};
const question = { question: ' 用旧的吗？ ', inputAnsweredByName: '林见', inputAnsweredAt: at };

test.each<[string, Record<string, unknown>, string]>([
  [
    'that has gone on since',
    { event: 'started', live: true, status: 'done', summaryPreview: '写好了' },
    '开始了任务09:05写文案周周宁 负责已完成官网写好了',
  ],
  [
    'whose status nobody knows',
    { event: 'other', live: true, status: 'lost', assigneeId: undefined },
    '创建了任务09:05写文案未指派待办官网',
  ],
  [
    'in a queue',
    { event: 'queued', queuePosition: 2, queueReason: 'busy' },
    '已进入 周宁 的项目队列09:05写文案周周宁 负责排队中官网2前方还有 2 个任务等手上的单做完',
  ],
  [
    'that does not get on',
    { event: 'execAlert', redispatchCount: 0, concurrentCount: 3 },
    '任务执行异常09:05写文案周周宁 负责进行中同时 3 件官网连续 3 次未能推进，系统将持续自动重试，恢复后自动续跑',
  ],
  [
    'with a question',
    { event: 'inputRequested', ...question },
    '在任务中等待输入09:05写文案周周宁 负责?待输入官网?用旧的吗？',
  ],
  [
    'with an answered question',
    { event: 'inputRequested', inputState: 'answered', ...question },
    '在任务中等待输入09:05写文案周周宁 负责已回答官网?用旧的吗？林见 已回答 · 09:05',
  ],
  [
    'with a question that is no longer asked',
    { event: 'inputRequested', inputState: 'reassigned', ...question },
    '在任务中等待输入09:05写文案周周宁 负责官网?用旧的吗？任务已改派，该提问不再等待回答',
  ],
  [
    'that goes on after an answer',
    { event: 'inputReplied', inputState: 'answered', ...question },
    '回答了任务提问09:05写文案周周宁 负责进行中官网林见 已回答 · 09:05，任务继续执行',
  ],
])('the card of a task %s', async (_, news, text) => {
  const { screen } = await showCard('projectTaskCard', { ...task, ...news });
  const card = screen.getByRole('button', { name: '任务「写文案」，查看任务详情' });
  expect(card.element().textContent).toBe(text);
});

const request = {
  sysEvent: 'taskInputRequest',
  agentId: 'agent_aqi',
  agentName: '阿启',
  taskId: 't',
  taskTitle: '写文案',
  projectName: '官网',
  question: '用旧的吗？',
};

test('an answer that the server refuses stays, also for the next sheet, until it is taken', async () => {
  const { screen, replyTaskInput, update } = await showCard('system', request);
  const words = screen.getByText(request.question).element();
  await screen.getByRole('button', { name: '回答提问' }).click();
  const field = screen.getByPlaceholder('输入回答…');
  await expect.element(field).toHaveFocus();
  const send = screen.getByRole('button', { name: '发送' });
  await field.fill('  ');
  await send.click();
  expect(replyTaskInput).not.toHaveBeenCalled();

  replyTaskInput.mockRejectedValueOnce(new Error('broken'));
  await field.fill(' 用新的 ');
  await send.click();
  await expect.element(screen.getByText('提交失败，请重试')).toBeVisible();
  await expect.element(field).toHaveValue(' 用新的 ');
  await expect.element(field).toHaveFocus();

  await screen.getByRole('button', { name: '关闭' }).click();
  await expect.element(field).not.toBeInTheDocument();
  await screen.getByRole('button', { name: '回答提问' }).click();
  await expect.element(field).toHaveValue(' 用新的 ');
  await send.click();
  await expect.element(field).not.toBeInTheDocument();
  expect(replyTaskInput.mock.calls).toEqual([
    ['t', '用新的'],
    ['t', '用新的'],
  ]);
  update({ inputState: 'answered', inputAnsweredById: '林见' });
  await expect.element(screen.getByText('提问已有回答')).toBeVisible();
  await expect.element(screen.getByRole('button', { name: '回答提问' })).not.toBeInTheDocument();
  // The card is still the same one: only what is new on it has moved.
  expect(words.isConnected).toBe(true);
});

test.each([
  ['without a task', { taskId: '', taskTitle: undefined, projectName: undefined }, '任务'],
  ['that is over', { inputState: 'whatever' }, '不再等待回答'],
])('a question %s cannot be answered', async (_, news, text) => {
  const { screen } = await showCard('system', { ...request, ...news });
  await expect.element(screen.getByText(text, { exact: true })).toBeVisible();
  expect(screen.getByRole('button').elements()).toEqual([]);
});

test('an approval is decided once, and shows what the server made of it', async () => {
  const { screen, page, handleApproval, update } = await showCard('approvalCard', {
    kind: 'group_invite',
    refId: 'r',
    applicant: { id: 'usr_shen', name: '沈一帆' },
    agentId: 'agent_aqi',
    agentName: '阿启',
    channelName: '设计评审',
    state: 'pending',
  });
  const agree = screen.getByRole('button', { name: '同意' });
  await screen.getByRole('button', { name: '查看 沈一帆 的资料' }).click();
  await expect.poll(() => page.openProfile.mock.calls).toMatchObject([[{ userId: 'usr_shen' }]]);

  handleApproval.mockRejectedValueOnce(refusal);
  await agree.click();
  await expect.poll(() => page.hint.mock.calls).toEqual([['该申请已被处理']]);
  await expect.element(agree).toBeEnabled();

  await agree.click();
  expect(handleApproval).toHaveBeenLastCalledWith(
    expect.objectContaining({
      refId: 'r',
      targetAgent: expect.objectContaining({ id: 'agent_aqi' }),
    }),
    true,
  );
  // Taken, but only the card's own news tell the outcome.
  await expect.element(screen.getByRole('button', { name: '拒绝' })).toBeDisabled();
  update({ state: 'approved' });
  await expect.element(screen.getByText('已同意')).toBeVisible();
  await expect.element(agree).not.toBeInTheDocument();
});
