/*
 * Runs the composer in a real browser against a test chat, a mocked page and in-memory storage.
 * `showComposer` wires all of it anew for each test, so no test sees the words, frames or commands
 * of another. The tests act through keys, clicks and browser commands that imitate an input
 * method. They then compare what stands in the field with what went out in `chat.frames`, in
 * `commands` or through the page's mocks.
 */
import { expect, test, vi } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';
import { ValueNotifier } from '../../../core/notifier';
import { override, ProviderContainer } from '../../../core/providers';
import { ChannelMemberDirectory } from '../../../data/channels/channel_member_directory';
import { KnownMembers } from '../../../data/channels/known_members';
import * as DataProviders from '../../../data/data_providers';
import { SessionGovernor } from '../../../data/link/session_governor';
import { SteadyReads } from '../../../data/link/steady_reads';
import { MediaCaptureGateway } from '../../../data/media/media_capture_gateway';
import { MemoryKeyValueStorage } from '../../../platform/key_value_storage';
import type { ChannelSummary } from '../../../protocol/channel';
import { ChannelMemberLite } from '../../../protocol/channel_member';
import { Message } from '../../../protocol/message';
import {
  ClientMsgRecalledEnvelope,
  ClientMsgRejectedEnvelope,
  ClientSessionResultEnvelope,
} from '../../../protocol/server_envelopes';
import { showOverlayApp } from '../../../widgets/overlays/overlay_test_app';
import { ChatPageContext } from '../chat_page_seam';
import { TestChat } from '../testing/test_chat';
import { startDrafts } from '../testing/test_drafts';
import { ChatComposer, type ChatComposerHandle } from './chat_composer';
import { keptDrafts } from './kept_drafts';
import { refusedMessages } from './refused_messages';

/**
 * The id equals the name, so expected `mentions` read as names. "周" and "宁" both match the first
 * two people and "Ann" matches the third, which the row counts below rely on.
 */
const people = ['周宁', '周宁宁', 'Anna'].map((name) => ChannelMemberLite.of({ id: name, name }));
/** The first pages of a large group hold none of its agents. */
const agent = ChannelMemberLite.of({ id: 'agent', name: '阿启', memberType: 'agent' });
/**
 * It has no channel of its own; the recall test adds one to a copy before it puts the message into
 * the history.
 */
const quoted = Message.of({ id: 'q', senderName: '沈一帆', text: '周五能好吗' });

async function showComposer(
  row: Partial<ChannelSummary> = {},
  storage = new MemoryKeyValueStorage(),
) {
  // A group unless the test says otherwise, since mentions are offered there; `row` is spread last
  // and so wins.
  const chat = new TestChat({ channelType: 'group', ...row });
  const replyTarget = new ValueNotifier<Message | undefined>(undefined);
  const page = {
    channelId: 'c',
    hint: vi.fn(),
    toastBottom: () => undefined,
    locate: async () => {},
    sendToBottom: vi.fn(),
    replyTarget,
    // Writes straight to the notifier that the composer listens to, so a quote set by a test and
    // one cleared by the composer are seen in the same place.
    setReplyTarget: (message: Message | undefined) => {
      replyTarget.value = message;
    },
    editText: () => {},
    openProfile: () => {},
  };
  const members = new ChannelMemberDirectory({
    known: new KnownMembers(),
    reads: new SteadyReads(),
    currentMemberId: () => 'me',
    client: {
      // Searches by substring as the test needs it; the missing cursor says that there is no
      // further page.
      fetchChannelMemberPage: async (_, { q = '' }) => ({
        items: people.filter(({ name }) => name.includes(q)),
        nextCursor: undefined,
      }),
      // The agent comes from this call alone and is absent from the member page, so a list that
      // shows it must have asked for agents.
      fetchChannelAgents: async () => ({ items: [agent], nextCursor: undefined }),
    },
  });
  const governor = new SessionGovernor(() => undefined);
  const commands: { requestId: string; agentId: string }[] = [];
  // `push` returns the new length, which is at least 1, so the governor is told that the frame
  // went out. The frame stays in `commands` for the test to read.
  governor.sendFrame = (frame) => commands.push(frame as (typeof commands)[0]) > 0;
  const picture = new File(['…'], '图.png', { type: 'image/png' });
  const { messages, channels } = chat;
  const { drafts, refused } = startDrafts({ storage, messages, channels, members });
  const container = new ProviderContainer([
    override(DataProviders.authBootstrap, undefined),
    override(DataProviders.channelMemberDirectory, members),
    override(DataProviders.sessionGovernor, governor),
    override(
      DataProviders.mediaCaptureGateway,
      new MediaCaptureGateway({
        picker: { pick: async () => picture },
        imageSizeOf: async () => undefined,
        // No test here records, so one that reaches the recorder by mistake fails loudly.
        createRecorder: () => {
          throw new Error('nobody speaks here');
        },
      }),
    ),
    override(keptDrafts, drafts),
    override(refusedMessages, refused),
  ]);
  const view = chat.open();
  const composer: { current: ChatComposerHandle | null } = { current: null };
  const app = await showOverlayApp(
    <ChatPageContext value={page}>
      <div style={{ height: 400 }} />
      <ChatComposer chat={view} ref={composer} />
    </ChatPageContext>,
    container,
  );
  // A locator looks the field up at each use, so it also finds the new textarea after voice mode
  // or a locked chat has removed the old one.
  const field = app.screen.getByPlaceholder('发消息…');
  return {
    ...app,
    chat,
    members,
    composer,
    page,
    governor,
    commands,
    field,
    // Reads the field at this moment without waiting; where the text arrives later, a test has to
    // poll this function.
    words: () => (field.element() as HTMLTextAreaElement).value,
    sendButton: app.screen.getByRole('button', { name: '发送' }),
    /** What the chat shows of the member's own. */
    sent: () => chat.messages.viewMessagesOf('c'),
    // Answers the newest frame as the server would when it is busy, matched by its `clientMsgId`.
    // Something must have been sent before, else there is no id to refuse.
    refuseLast: () => {
      const clientMsgId = chat.frames.at(-1)?.clientMsgId;
      chat.messages.applyRejected(
        ClientMsgRejectedEnvelope.of({ channelId: 'c', clientMsgId, code: 'MESSAGE_SEND_BUSY' }),
      );
    },
  };
}

/** As an input method does it: the words are not yet final. */
const compose = (text: string) =>
  cdp().send('Input.imeSetComposition', {
    text,
    selectionStart: text.length,
    selectionEnd: text.length,
  });
/**
 * Ends a running composition and puts the final text in the place of its letters; without one, it
 * just inserts the text.
 */
const commit = (text: string) => cdp().send('Input.insertText', { text });

test('what an input method is at work on survives all that happens around it', async () => {
  const { chat, page, field, words, refuseLast } = await showComposer();
  await field.click();
  await userEvent.keyboard('太快了{Enter}');
  expect(words()).toBe('');
  await compose('ni');
  // The quote, the changed row and the refusal all arrive while "ni" is being composed. Writing to
  // the field now would break off the composition.
  page.setReplyTarget(quoted);
  chat.setRow({ memberCount: 9 });
  refuseLast();
  await compose('nihao');
  // The refused text is held back for now: had it been put in at once, it would show here beside
  // "nihao".
  expect(words()).toBe('nihao');
  await commit('你好');
  // With the composition over, "太快了" comes back on a line below the new words. That may take a
  // moment, hence the poll.
  await expect.poll(words).toBe('你好\n太快了');
});

test('sent in the middle of a composition, nothing of it stays behind', async () => {
  const { field, words, sendButton, chat, refuseLast } = await showComposer();
  await field.click();
  await compose('hello');
  // Clicks while "hello" is still being composed; the letters count as written and are sent as
  // they stand.
  await sendButton.click();
  expect(chat.frames.map(({ text }) => text)).toEqual(['hello']);
  expect(words()).toBe('');
  refuseLast();
  // No composition is running any more, so this refusal puts the text back at once, and the next
  // Enter sends it again.
  expect(words()).toBe('hello');
  await userEvent.keyboard('{Enter}');
  await compose('wor');
  await commit('world');
  // Leftovers of the composition that was cut short would show up here in front of "world".
  expect(words()).toBe('world');
  // The button was clicked, yet the field kept the focus, because the form prevents the default of
  // a mouse press outside the textarea.
  expect(document.activeElement).toBe(field.element());
});

test('a picked mention is sent as one while it stands in the text, and can be undone', async () => {
  const { screen, field, words, chat } = await showComposer();
  await field.click();
  await userEvent.keyboard('问 @宁 一下{ArrowLeft}{ArrowLeft}{ArrowLeft}');
  const panel = screen.getByRole('group', { name: '提及' });
  await panel.getByRole('button', { name: '周宁宁' }).click();
  expect(words()).toBe('问 @周宁宁  一下');
  await expect.poll(() => panel.elements()).toHaveLength(0);

  await userEvent.keyboard('{Control>}z{/Control}');
  expect(words()).toBe('问 @宁 一下');
  await userEvent.keyboard('{Control>}{Shift>}z{/Shift}{/Control}@');
  await panel.getByRole('button', { name: '所有人' }).click();
  await userEvent.keyboard('{Enter}');
  await userEvent.keyboard('@Ann');
  await panel.getByRole('button', { name: 'Anna' }).click();
  await userEvent.keyboard('{Backspace}{Backspace}{Escape}{Enter}');
  expect(chat.frames).toMatchObject([
    { text: '问 @周宁宁 @所有人  一下', mentions: ['周宁宁', 'all'] },
    { text: '@Ann' },
  ]);
  // `toMatchObject` ignores extra properties, so the absence of mentions needs a check of its own.
  expect(chat.frames[1]).not.toHaveProperty('mentions');
});

test('the agents of a group are offered first, however large it is', async () => {
  const { screen, field, members } = await showComposer();
  const panel = screen.getByRole('group', { name: '提及' });
  const names = () =>
    [...panel.element().querySelectorAll('button')].map(({ textContent }) => textContent);
  await field.click();
  await userEvent.keyboard('@');
  await expect.element(panel).toBeVisible();
  // They may become known only now.
  await members.ensureAgents('c');
  await expect
    .poll(names)
    .toEqual([
      '所有人',
      expect.stringContaining('阿启'),
      ...people.map(({ name }) => expect.stringContaining(name)),
    ]);
  // "周" is found in two of the names; "所有人" and the agent drop out of the list.
  await userEvent.keyboard('周');
  await expect.poll(names).toHaveLength(2);
  // No person's name contains "启", so the one row left must be the agent.
  await userEvent.keyboard('{Backspace}启');
  await expect.poll(names).toEqual([expect.stringContaining('阿启')]);
});

test('from a keyboard, a half-written mention is completed before anything is sent', async () => {
  const { screen, field, words, chat } = await showComposer();
  const marked = () =>
    screen.getByRole('group', { name: '提及' }).element().querySelector('[aria-current]')
      ?.textContent;
  await field.click();
  await userEvent.keyboard('@');
  await expect.poll(marked).toContain('周宁');
  // Before anybody can know who is meant.
  await userEvent.keyboard('宁{Enter}');
  // Enter came before the search for "宁" had answered. It is kept for the first match and not
  // taken as a wish to send, so the mention appears a little later.
  await expect.poll(words).toBe('@周宁 ');
  await userEvent.keyboard('@');
  await expect.poll(marked).toContain('周宁');
  // The mark starts on the first person and not on "所有人", which is one step up. One more step up
  // goes round to the last row, Anna.
  await userEvent.keyboard('{ArrowUp}');
  await expect.poll(marked).toContain('所有人');
  await userEvent.keyboard('{ArrowUp}');
  await expect.poll(marked).toContain('Anna');
  await userEvent.keyboard('{Tab}');
  expect(words()).toBe('@周宁 @Anna ');
  expect(document.activeElement).toBe(field.element());
  // Neither the Enter nor the Tab above has sent anything.
  expect(chat.frames).toEqual([]);
  // An "@" within a word starts no mention, so this Enter finds no list to pick from and sends.
  await userEvent.keyboard('写信到a@b.com{Enter}');
  await expect.poll(() => chat.frames).toHaveLength(1);
  expect(chat.frames).toMatchObject([
    { text: '@周宁 @Anna 写信到a@b.com', mentions: ['周宁', 'Anna'] },
  ]);
});

test('pinyin leaves the list of members alone until its word is chosen, and Enter takes nobody from it', async () => {
  const { screen, field, words, chat } = await showComposer();
  const panel = screen.getByRole('group', { name: '提及' });
  const nobody = panel.getByText('没有匹配的成员');
  const rows = () => panel.getByRole('button').elements().length;
  await field.click();
  await userEvent.keyboard('@');
  // "所有人" and the three people.
  await expect.poll(rows).toBe(4);
  await compose('zhou');
  // That nothing happens cannot be polled for. The wait leaves time for a search for "zhou", which
  // would match nobody and empty the list.
  await new Promise((resolve) => setTimeout(resolve, 500));
  expect([rows(), nobody.elements().length]).toEqual([4, 0]);
  await commit('周');
  await expect.poll(rows).toBe(2);
  await commit('五');
  // The search word is now "周五", which no name contains.
  await expect.element(nobody).toBeVisible();

  await userEvent.keyboard('{Backspace}{Backspace}');
  await expect.poll(rows).toBe(4);
  await compose('hello');
  // The list is open with four rows, but the letters are still being composed. Enter therefore
  // sends them as they are and does not pick the marked row.
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => chat.frames).toHaveLength(1);
  expect(chat.frames).toMatchObject([{ text: '@hello' }]);
  expect(words()).toBe('');
});

test('what was taken back and is sent anew mentions whom it did', async () => {
  const { screen, field, composer, chat } = await showComposer();
  await field.click();
  await userEvent.keyboard('@');
  await screen.getByRole('button', { name: '所有人' }).click();
  await userEvent.keyboard('开会{Enter}');
  // Just the plain text is handed back, without the mention; the second frame shows that the
  // composer finds "所有人" in it again.
  composer.current?.editText('@所有人 开会');
  await userEvent.keyboard('了{Enter}');
  expect(chat.frames).toMatchObject([
    { text: '@所有人 开会', mentions: ['all'] },
    { text: '@所有人 开会了', mentions: ['all'] },
  ]);
});

test('what is written anew or offered comes below what is half written', async () => {
  const { field, words, composer } = await showComposer();
  composer.current?.addText('介绍一下你自己');
  composer.current?.addText('整理今天的事项');
  // An offered text that nobody has changed gives way to the next one, so the two do not pile up.
  expect(words()).toBe('整理今天的事项');
  await field.fill('写了一半');
  composer.current?.editText('收回的话');
  await userEvent.keyboard('。');
  // Half-written words stay on top and the returned ones follow on a new line. The "。" shows that
  // the caret stands at the very end.
  expect(words()).toBe('写了一半\n收回的话。');
});

test('a direct chat offers nobody to mention', async () => {
  const { screen, field } = await showComposer({ channelType: 'dm', peerId: 'usr_zhou' });
  await field.click();
  await userEvent.keyboard('@');
  // Gives a list time to appear, since its absence would otherwise be true at once and prove
  // nothing.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(screen.getByRole('group', { name: '提及' }).elements()).toHaveLength(0);
});

test('the quote goes with the next message only, or is dropped', async () => {
  const { screen, field, page, chat } = await showComposer();
  page.setReplyTarget(quoted);
  await expect.element(screen.getByText('沈一帆 周五能好吗')).toBeVisible();
  await screen.getByRole('button', { name: '取消引用' }).click();
  expect(page.replyTarget.value).toBeUndefined();
  page.setReplyTarget(quoted);
  await field.click();
  await userEvent.keyboard('能{Enter}好{Enter}');
  expect(chat.frames).toMatchObject([{ text: '能', replyToId: 'q' }, { text: '好' }]);
  // The first message used the quote up; as extra properties pass `toMatchObject`, this is checked
  // separately.
  expect(chat.frames[1]).not.toHaveProperty('replyToId');
  expect(page.sendToBottom).toHaveBeenCalledTimes(2);
});

test('a quoted message that is recalled before the answer is sent is quoted no more', async () => {
  const { field, words, page, chat } = await showComposer();
  // The message has to be known in channel "c" before its recall can be applied there.
  chat.messages.history.prependHistory('c', [{ ...quoted, channelId: 'c' }]);
  await field.fill('能');
  page.setReplyTarget(quoted);
  chat.messages.applyRecall(ClientMsgRecalledEnvelope.of({ channelId: 'c', messageId: 'q' }));
  await expect.poll(() => page.replyTarget.value).toBeUndefined();
  // Losing the quote must not cost the member the answer already written.
  expect(words()).toBe('能');
});

test('too long a text stays, and the member is told', async () => {
  const { field, words, page, chat, sendButton } = await showComposer();
  // Each emoji is one character but two UTF-16 units. 80,000 of them are exactly at the limit
  // although their `length` is 160,000, and one more "字" goes over it. A limit on `length` would
  // refuse both.
  const longest = '😀'.repeat(80_000);
  await field.fill(`${longest}字`);
  await sendButton.click();
  expect(page.hint).toHaveBeenCalledWith('消息太长，最多 8 万字，可以改成发文件');
  expect(words()).toBe(`${longest}字`);
  await field.fill(longest);
  await sendButton.click();
  expect(chat.frames.map(({ text }) => text.length)).toEqual([160_000]);
});

test('what the server refuses comes back, with its mentions and its quote', async () => {
  const { screen, field, words, page, chat, refuseLast } = await showComposer();
  page.setReplyTarget(quoted);
  await field.click();
  await userEvent.keyboard('@Anna');
  await screen.getByRole('group', { name: '提及' }).getByRole('button', { name: 'Anna' }).click();
  await userEvent.keyboard('看下{Enter}下一句');
  refuseLast();
  // What was typed since the refused message was sent keeps the first line, and the refused text
  // comes below it.
  expect(words()).toBe('下一句\n@Anna 看下');
  expect(page.replyTarget.value).toBe(quoted);
  await userEvent.keyboard('{Enter}');
  // Enter sends both lines as one message, which carries the mention and the quote of the refused
  // one.
  expect(chat.frames.at(-1)).toMatchObject({ mentions: ['Anna'], replyToId: 'q' });
});

test('the first of several pictures carries the words', async () => {
  const { screen, field, words, sent, sendButton } = await showComposer();
  const album = screen.getByRole('button', { name: '相册' });
  for (const count of [1, 2, 3]) {
    await screen.getByRole('button', { name: '附件' }).click();
    await album.click();
    // The sheet must be gone before the next round, or its old button could be taken for the new
    // one.
    await expect.poll(() => album.elements()).toHaveLength(0);
    await expect
      .poll(() => screen.getByRole('button', { name: '移除' }).elements())
      .toHaveLength(count);
  }
  await screen.getByRole('button', { name: '移除' }).first().click();
  await field.fill('两张草图');
  await sendButton.click();
  // Three were added and one removed. The words go with the first of the remaining two, and the
  // second has an empty text.
  expect(sent().map(({ msgType, text }) => [msgType, text])).toEqual([
    ['image', '两张草图'],
    ['image', ''],
  ]);
  expect(words()).toBe('');
  await expect.poll(() => screen.getByRole('button', { name: '移除' }).elements()).toHaveLength(0);
});

test('above the keyboard of a phone on its side, a quote, a picture and a line all have room', async () => {
  const { screen, metrics, page, field } = await showComposer();
  await screen.getByRole('button', { name: '附件' }).click();
  await screen.getByRole('button', { name: '相册' }).click();
  await expect.element(screen.getByRole('button', { name: '移除' })).toBeVisible();
  page.setReplyTarget(quoted);
  await expect.element(screen.getByRole('button', { name: '取消引用' })).toBeVisible();
  metrics.value = { ...metrics.value, width: 844, height: 390, keyboard: 220 };
  const header = 52;
  const composer = field.element().closest('form');
  // 390 less 220 for the keyboard and 52 for the header leaves 118 pixels for quote, picture and
  // line together.
  await expect.poll(() => composer?.offsetHeight).toBeLessThanOrEqual(390 - 220 - header);
});

test('agents at work can be stopped while nothing is written, one at a time', async () => {
  const { screen, chat, page, governor, commands, field, sendButton } = await showComposer();
  const work = { state: 'executing', busyChannelIds: ['c'] };
  for (const id of ['agent_aqi', 'agent_che']) chat.agentDoes(id, work);
  // The last one: another that is on its way out may still be seen.
  const stop = screen.getByRole('button', { name: '停止' }).last();
  await field.fill('等等');
  await expect.element(sendButton).toBeEnabled();
  // A space alone counts as nothing written, so the stop button takes the place of the send button
  // again.
  await field.fill(' ');
  await stop.click();
  // With two agents at work, stopping asks which one. Closing that question stops nobody, which
  // the single command below confirms.
  await screen.getByRole('button', { name: '关闭' }).click();
  await stop.click();
  await screen.getByRole('button', { name: 'Agent' }).last().click();
  // Disabled until the result for this request arrives, so that the same stop is not sent twice.
  await expect.element(stop).toBeDisabled();
  expect(commands).toMatchObject([{ action: 'stop', agentId: 'agent_che', channelId: 'c' }]);
  governor.applyResult(
    ClientSessionResultEnvelope.of({ requestId: commands[0]?.requestId, ok: true }),
  );
  // No change of either agent's state was reported, so there is still work to stop.
  await expect.element(stop).toBeEnabled();
  const done = '已停止：执行中轮次已中断，排队消息已清空';
  expect(page.hint.mock.calls).toEqual([[done, { ok: true }]]);
});

test('a long press offers a new line, which the keyboard does not', async () => {
  const { screen, field, words } = await showComposer();
  await field.click();
  await userEvent.keyboard('一二{ArrowLeft}');
  await field.click({ button: 'right' });
  // The right click may have moved the caret, so it is put back between the two characters before
  // the line break goes in.
  await userEvent.keyboard('{End}{ArrowLeft}');
  await screen.getByRole('button', { name: '换行' }).click();
  expect(words()).toBe('一\n二');
});

test('the words outlive voice mode and a locked chat, but not another sign-in', async () => {
  const { screen, field, words, chat } = await showComposer();
  await field.fill('写到一半');
  await screen.getByRole('button', { name: '切换到语音' }).click();
  await expect.element(screen.getByTestId('composer-hold')).toBeVisible();
  // The field leaves with a transition, so it may still be there for a moment.
  await expect.poll(() => field.elements()).toHaveLength(0);
  await screen.getByRole('button', { name: '切换到键盘' }).click();
  expect(words()).toBe('写到一半');
  expect(document.activeElement).toBe(field.element());

  chat.setRow({ status: 'dissolved' });
  await expect.element(screen.getByText('该群聊已解散，仅可查看历史消息')).toBeVisible();
  expect(field.elements()).toHaveLength(0);
  chat.setRow({ status: 'active' });
  await expect.poll(() => field.elements()).toHaveLength(1);
  expect(words()).toBe('写到一半');

  // The sign-in changes before the composer goes away. The unmount would be the moment to save the
  // draft, and the words must not end up with the next member.
  chat.channels.clearOnLogout();
  chat.auth.value = { ...chat.auth.value, memberId: 'another' };
  await screen.unmount();
  expect(chat.channels.draftOf('c')).toBe('');
});
