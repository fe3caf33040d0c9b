import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { ValueNotifier } from '../../../core/notifier';
import { override, ProviderContainer } from '../../../core/providers';
import { ContainerContext } from '../../../core/use_provider';
import * as DataProviders from '../../../data/data_providers';
import { MessageReplyTo } from '../../../protocol/message';
import { showOverlayApp, touch } from '../../../widgets/overlays/overlay_test_app';
import { ChatPageContext } from '../chat_page_seam';
import type { ChatMessageVm } from '../model/chat_item_vms';
import { ChatMessageRow } from './chat_message_row';
import type { ChatMessageViews, ChatOfRows } from './message_views';
import { messageVm, sampleChat } from './sample_rows';

const agent = { senderId: 'agent_aqi', senderName: '阿启' };
const me = { senderId: 'me', senderName: '我' };

async function showRows(
  vms: readonly ChatMessageVm[],
  { chat, views = {} }: { chat?: Partial<ChatOfRows>; views?: ChatMessageViews } = {},
) {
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
  const container = new ProviderContainer([override(DataProviders.authBootstrap, undefined)]);
  const rows = vms.map((vm) => new ValueNotifier(vm));
  const ofRows = sampleChat(chat);
  const app = await showOverlayApp(
    <ContainerContext value={container}>
      <ChatPageContext value={page}>
        {rows.map((row) => (
          <div key={row.value.message.id} data-testid={row.value.message.id}>
            <ChatMessageRow row={row} chat={ofRows} views={views} />
          </div>
        ))}
      </ChatPageContext>
    </ContainerContext>,
  );
  return { ...app, page, rows };
}

test('a long press offers what suits the message, and does what is chosen with all that it says by then', async () => {
  const vm = messageVm({ ...agent, text: '已经发布' });
  const { message: grown } = messageVm({ ...vm.message, text: '已经发布，一切正常' });
  const { screen, page } = await showRows([vm], {
    chat: { isDm: true, peerId: agent.senderId, messageRows: { messageOf: () => grown } },
  });
  await touch(await screen.getByText('已经发布').findElement(), [{ y: 0, ms: 600 }]);
  const quote = screen.getByRole('button', { name: '引用回复' });
  await expect.element(quote).toBeVisible();
  const menu = quote.element().parentElement?.parentElement;
  expect([...(menu?.querySelectorAll('button') ?? [])].map((item) => item.textContent)).toEqual([
    '复制',
    '引用回复',
    '转发',
    '撤回',
    '回滚到此处',
  ]);
  await quote.click();
  await expect.poll(() => page.setReplyTarget.mock.calls).toEqual([[grown]]);
});

test('the Tab key reaches a message, and Enter opens its menu', async () => {
  const { screen } = await showRows([messageVm({ ...me, text: '已经发布' })]);
  await screen.getByText('已经发布').findElement();
  await userEvent.keyboard('{Tab}{Enter}');
  await expect.element(screen.getByRole('button', { name: '复制' })).toBeVisible();
});

test('taps lead to the quoted message and to the people', async () => {
  const replyTo = MessageReplyTo.of({ id: 'q', senderName: '沈一帆', preview: '**周五**' });
  const mentioning = {
    mentionNames: ['周宁', '所有人'],
    mentionIds: ['usr_zhou', 'all'],
  };
  const { screen, page } = await showRows([
    messageVm({ text: '@周宁 @所有人 好的', replyTo }, mentioning),
    messageVm({ ...me, text: '@周宁 谢谢' }, { mentionNames: ['周宁'], mentionIds: [] }),
  ]);
  await screen.getByRole('button', { name: '沈一帆 周五' }).click();
  expect(page.locate).toHaveBeenCalledWith('q');
  await screen.getByRole('button', { name: '林见' }).click();
  await screen.getByRole('button', { name: '@周宁' }).click();
  expect(page.openProfile.mock.calls).toMatchObject([
    [{ userId: 'usr_lin', isAgent: false, anchor: { width: 40 } }],
    [{ userId: 'usr_zhou', anchor: { width: 1 } }],
  ]);
  // Neither everybody, nor oneself, nor whoever cannot be told apart.
  expect(screen.getByRole('button').elements()).toHaveLength(3);
});

test('a message that takes long to send says so, and one that failed can be sent again', async () => {
  const retry = vi.fn(() => true);
  const vm = messageVm({ ...me, text: '在吗', id: 'local-1' }, { sendState: 'sending' });
  const { screen, rows } = await showRows([vm], {
    chat: { writing: { retry, discard: () => {} } },
  });
  const spinner = screen.getByTestId('chat-send-spinner');
  await expect.element(spinner).toBeVisible();
  const [row] = rows;
  if (row) row.value = { ...vm, sendState: 'failed' };
  await expect.poll(() => spinner.elements()).toHaveLength(0);
  const again = screen.getByRole('button', { name: '重新发送' });
  await again.click();
  expect(retry).toHaveBeenCalledWith('local-1');
  // It shows that it tries, though that fails at once.
  await expect.element(spinner).toBeVisible();
  await expect.element(again).toBeVisible();
  await expect.poll(() => spinner.elements()).toHaveLength(0);
});

test('an answer grows at its end alone, and gets its time when it is done', async () => {
  const answer = (text: string, status = 'streaming') =>
    messageVm({ ...agent, id: 'answer', text, status });
  const { screen, rows } = await showRows([messageVm({ text: '别动', id: 'above' }), answer('')]);
  const write = async (text: string, status?: string) => {
    const [, row] = rows;
    if (row) row.value = answer(text, status);
    await new Promise(requestAnimationFrame);
  };
  const cursor = screen.getByTestId('chat-stream-cursor');
  await expect.element(screen.getByRole('status', { name: '正在思考' })).toBeVisible();
  const changes: MutationRecord[] = [];
  const above = new MutationObserver((records) => changes.push(...records));
  above.observe(screen.getByTestId('above').element(), {
    subtree: true,
    childList: true,
    attributes: true,
    characterData: true,
  });

  await write('第一段 **完**\n\n第二');
  const first = screen.getByText('第一段').element();
  const avatar = screen.getByRole('button', { name: '阿启' }).element();
  await write('第一段 **完**\n\n第二段 `code`\n\n- 一');
  expect(screen.getByTestId('answer').getByText('09:41').elements()).toHaveLength(0);
  await expect.element(cursor).toBeVisible();

  await write('第一段 **完**\n\n第二段 `code`\n\n- 一\n- 二', 'done');
  expect(first.isConnected && avatar.isConnected).toBe(true);
  await expect.poll(() => cursor.elements()).toHaveLength(0);
  await expect.element(screen.getByTestId('answer').getByRole('time')).toBeVisible();
  expect(changes).toEqual([]);
});

test('a message that is taken back fades into its line, and can be written anew', async () => {
  const vm = messageVm({ ...me, text: '写错了的一句话', id: 'wrong' });
  const { screen, rows, page } = await showRows([vm]);
  const leaving: (string | null)[] = [];
  new MutationObserver((records) => {
    for (const node of records.flatMap(({ addedNodes }) => [...addedNodes])) {
      if (node instanceof HTMLElement && node.inert) leaving.push(node.textContent);
    }
  }).observe(screen.getByTestId('wrong').element(), { childList: true, subtree: true });
  const [row] = rows;
  const reEditText = vm.message.text;
  if (row) row.value = { ...vm, recallText: '你撤回了一条消息', reEditText };
  await expect.element(screen.getByText('你撤回了一条消息')).toBeVisible();
  await expect.poll(() => screen.getByText(reEditText).elements()).toHaveLength(0);
  expect(leaving).toEqual([expect.stringContaining(reEditText)]);
  await screen.getByRole('button', { name: '重新编辑' }).click();
  expect(page.editText).toHaveBeenCalledWith(reEditText);
});

test('the time stands in the last line, or below it when that is full', async () => {
  const short = messageVm({ text: '好', id: 'short' });
  const full = messageVm({ text: '一'.repeat(17), id: 'full' });
  const { screen } = await showRows([short, full], { chat: { isDm: true } });
  const measure = (id: string) => {
    const row = screen.getByTestId(id);
    const bubble = row.getByText(/好|一/).element().parentElement as HTMLElement;
    return bubble.offsetHeight;
  };
  expect([measure('short'), measure('full')]).toEqual([41, 54]);
});

test('what has a view shows it beside its speaker; the rest is a quiet line', async () => {
  const Card = ({ vm }: { vm: ChatMessageVm }) => <p>卡片 {vm.message.id}</p>;
  const task = { actorId: 'me', actorName: '我', taskId: 't' };
  const { screen } = await showRows(
    [
      messageVm({ id: 'task', msgType: 'projectTaskCard', cardPayload: task }),
      messageVm({ id: 'mission', msgType: 'missionCard', cardPayload: {}, text: '[Mission] 改版' }),
      messageVm({
        id: 'event',
        msgType: 'system',
        cardPayload: { sysEvent: 'x' },
        text: '许诺 加入',
      }),
    ],
    { views: { projectTaskCard: Card } },
  );
  const card = screen.getByText('卡片 task').element().getBoundingClientRect();
  // The member's own card leaves the place of the avatar free on the right.
  expect(Math.round(card.right)).toBe(390 - 48);
  await expect.element(screen.getByText('[Mission] 改版')).toBeVisible();
  await expect.element(screen.getByText('许诺 加入')).toBeVisible();
});
