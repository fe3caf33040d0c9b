/*
 * Shows chat rows and the parts of chat cards with sample data, outside a real chat. A provider
 * container and a page seam stand in for what the rows expect around them: the container answers
 * with fixed values, and most of the seam's actions just tell in a toast what was asked. Most rows
 * are still, while ChangingRows and Answer write to their own notifiers to show sending, recalling
 * and streaming. Cards needs no chat and steps through the task statuses by itself.
 */
import { type ReactNode, useEffect, useEffectEvent, useState } from 'react';
import { ValueNotifier } from '../../core/notifier';
import { override, ProviderContainer } from '../../core/providers';
import { ContainerContext } from '../../core/use_provider';
import type { DecisionStore } from '../../data/channels/decision_store';
import * as DataProviders from '../../data/data_providers';
import { ChatPageContext, type ChatPageSeam } from '../../features/chat/chat_page_seam';
import type { ChatMessageVm } from '../../features/chat/model/chat_item_vms';
import { allMessageViews } from '../../features/chat/rows/all_message_views';
import { ChatMessageRow } from '../../features/chat/rows/chat_message_row';
import { ChatThinkingRow } from '../../features/chat/rows/chat_thinking_row';
import { messageVm, sampleChat } from '../../features/chat/rows/sample_rows';
import { MessageMedia } from '../../protocol/message';
import * as ChatCardChrome from '../../widgets/cards/chat_card_chrome';
import { StatusPill } from '../../widgets/cards/chat_card_status';
import { ChatCardSwap } from '../../widgets/cards/chat_card_swap';
import { sampleAnswer } from '../../widgets/markdown/sample_answer';
import { useToast } from '../../widgets/overlays/overlay_context';
import type { GallerySection } from '../section';

/**
 * Spread into a message to set its sender; messages without either get the sender that messageVm
 * gives them.
 */
const me = { senderId: 'me', senderName: '我' };
const agent = { senderId: 'agent_aqi', senderName: '阿启' };
const long =
  '今天下午把导出的问题查清楚了：不是编码，是表头多了一个不可见的空格。已经改好并加了测试，明天随版本一起发。';

/**
 * Draws a coloured rectangle with a pale circle, so no image file or network is needed. The
 * encoding is required: a bare "#", as in the circle's fill, would begin the fragment of the url
 * and cut the drawing short.
 */
function picture(color: string, w: number, h: number): string {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${w}" height="${h}"><rect width="100%" height="100%" fill="${color}"/><circle cx="50%" cy="50%" r="20%" fill="#fff8"/></svg>`;
  return `data:image/svg+xml,${encodeURIComponent(svg)}`;
}

/**
 * The same width and height go into the drawing and into the media, so the space laid out for a
 * picture fits its real shape.
 */
function image(w: number, h: number, text = '') {
  const media = MessageMedia.of({ url: picture('teal', w, h), name: '草图.svg', w, h });
  return { msgType: 'image', text, media };
}

/**
 * A quote shows a preview or, for a decision, the question that was asked; the sample for the
 * latter has an empty preview.
 */
function replyTo(preview: string, decisionAsk?: string) {
  return { id: 'quoted', senderName: '沈一帆', preview, msgType: 'text', decisionAsk };
}

/**
 * The message ids serve as React keys in Demo, so each must be distinct. "asks" is also the id
 * that the decision store below looks for. The last message has a card type on purpose without a
 * view of its own, to show what a row does then.
 */
const messages: readonly ChatMessageVm[] = [
  messageVm({ text: '早' }, { avatarUrl: picture('tomato', 40, 40) }),
  messageVm({ text: long }, { folded: true }),
  messageVm({ text: '差一点就放不下时间的一行话，在这里' }, { folded: true }),
  messageVm({ ...me, text: '好' }),
  messageVm({ ...me, text: long }, { folded: true }),
  messageVm({ ...me, text: '**重点**在 https://example.com/a?b=1 ，见 `build.log`' }),
  messageVm(
    { text: '@周宁 @所有人 看一下这个' },
    { mentionNames: ['周宁', '所有人'], mentionIds: ['usr_zhou', 'all'] },
  ),
  messageVm({ ...me, text: '@周宁 收到' }, { mentionNames: ['周宁'], mentionIds: ['usr_zhou'] }),
  messageVm({ text: '同意', replyTo: replyTo(`**${long}**`) }),
  messageVm({ ...me, text: '用第二种', replyTo: replyTo('', '要不要把导出改成后台任务？') }),
  messageVm(image(800, 600, '图'.repeat(2))),
  messageVm(image(800, 600)),
  messageVm({ ...me, ...image(300, 1200, '竖着的图，带一句话') }),
  messageVm({ msgType: 'file', media: MessageMedia.of({ name: '方案.pdf' }) }),
  messageVm({ ...agent, text: '需要你定一下发布时间。', id: 'asks' }),
  messageVm({ ...agent, text: '', status: 'streaming', id: 'begins' }),
  messageVm({ text: '', status: 'recalled' }, { recallText: '林见 撤回了一条消息' }),
  messageVm({ ...me }, { recallText: '你撤回了一条消息', reEditText: '写错了' }),
  messageVm({ msgType: 'system', text: '许诺 加入了群聊' }),
  ...['sessionStop', 'sessionReset', 'rollback'].map((sysEvent) =>
    messageVm({
      id: sysEvent,
      msgType: 'system',
      cardPayload: { sysEvent, actorName: '林见', agentName: '阿启', recalledCount: 3 },
    }),
  ),
  messageVm({ msgType: 'approvalCard', text: '一张没有视图的卡片', cardPayload: {} }),
];

/**
 * Made once for the module, so switching the chat kind keeps it. The store has only the two
 * methods below, hence the cast through unknown: a row that comes to need a third one has to get
 * it here, because the compiler won't notice.
 */
const container = new ProviderContainer([
  override(DataProviders.authBootstrap, undefined),
  override(DataProviders.decisionStore, {
    // Nothing writes to this notifier, so the revision stays 0 and the counts never change. The
    // message "asks" has two decisions, the others none.
    revisionOf: () => new ValueNotifier(0),
    countForMessage: (_: string, messageId: string) => (messageId === 'asks' ? 2 : 0),
  } as unknown as DecisionStore),
]);

/**
 * The chat is kept in state beside the flag, so that the rows get the same object until the
 * checkbox is used.
 */
function Demo() {
  const [isDm, setIsDm] = useState(false);
  const [chat, setChat] = useState(() => sampleChat());
  // The key below changes with the chat kind, which mounts all rows anew. Their notifiers live in
  // state, so a sent message or a half-written answer starts over as well.
  return (
    <ContainerContext value={container}>
      <DemoPage>
        <label>
          <input
            type="checkbox"
            checked={isDm}
            onChange={() => {
              // Both calls use the negated old value, so the flag and the chat change together in
              // one render.
              setIsDm(!isDm);
              setChat(sampleChat({ isDm: !isDm, peerId: agent.senderId }));
            }}
          />
          Direct chat
        </label>
        <div key={String(isDm)} style={{ padding: '0 12px 24px' }}>
          {messages.map((vm) => (
            <Row key={vm.message.id} vm={vm} chat={chat} />
          ))}
          <ChangingRows chat={chat} />
          <Answer chat={chat} />
          <ChatThinkingRow
            chat={chat}
            row={
              new ValueNotifier({
                agentId: 'agent_che',
                name: '小车',
                accent: 'teal' as const,
                glyph: '小',
                folded: false,
              })
            }
          />
        </div>
        <Cards />
      </DemoPage>
    </ContainerContext>
  );
}

/**
 * Apart from Demo because it provides the page context that the rows inside it read.
 */
function DemoPage({ children }: { children: ReactNode }) {
  const toast = useToast();
  const tell = (text: string) => void toast.show('ok', text, { bottom: 24 });
  // The part of a chat page that rows may call. Here each action becomes visible as a toast, so a
  // press on a quote or a name can be checked without the page that it leads to.
  const page: ChatPageSeam = {
    channelId: 'c',
    hint: tell,
    // The same distance as in tell, so toasts that a row places itself appear at the same height.
    toastBottom: () => 24,
    // Async only because the seam expects a promise; nothing is searched for.
    locate: async (id) => tell(`locate ${id}`),
    sendToBottom: () => {},
    replyTarget: new ValueNotifier(undefined),
    setReplyTarget: (message) => tell(`quote ${message?.text}`),
    editText: (text) => tell(`edit ${text}`),
    openProfile: ({ userId }) => tell(`profile of ${userId}`),
  };
  return <ChatPageContext value={page}>{children}</ChatPageContext>;
}

/**
 * Taken from the sample itself, so it can't drift from what sampleChat returns.
 */
type Chat = ReturnType<typeof sampleChat>;

/**
 * ChatMessageRow takes a notifier, not a plain value, so each message gets one. It is filled at
 * mounting and a later vm would not reach it, which is enough here because the messages are
 * constants.
 */
function Row({ vm, chat }: { vm: ChatMessageVm; chat: Chat }) {
  const [row] = useState(() => new ValueNotifier(vm));
  return (
    <ChatMessageRow
      row={row}
      chat={chat}
      views={allMessageViews}
      onOpenDecisions={(id) => console.debug(`[gallery] decisions of ${id}`)}
    />
  );
}

/** Sending, recalling and locating as they happen. */
function ChangingRows({ chat }: { chat: Chat }) {
  // The message as it would be once sent. The buttons build on it, and it is held in state so that
  // its id and text stay the same.
  const [sent] = useState(() => messageVm({ ...me, text: '在路上的消息', id: 'local-1' }));
  const [row] = useState(() => new ValueNotifier<ChatMessageVm>({ ...sent, sendState: 'sending' }));
  // Builds on the sent message, not on what is shown, so each button clears what the one before it
  // set. After Fail, pressing Recall shows a recalled message with no trace of the failure.
  const change = (next: Partial<ChatMessageVm>) => {
    row.value = { ...sent, ...next };
  };
  return (
    <>
      <p>
        <button type="button" onClick={() => change({ sendState: 'sending' })}>
          Send
        </button>
        <button type="button" onClick={() => change({ sendState: 'failed' })}>
          Fail
        </button>
        <button type="button" onClick={() => change({ recallText: '你撤回了一条消息' })}>
          Recall
        </button>
        <button type="button" onClick={() => change({ located: !row.value.located })}>
          Locate
        </button>
      </p>
      <ChatMessageRow row={row} chat={chat} views={{}} />
    </>
  );
}

/**
 * Plays a long answer as if it were streamed. The text in the row is the only record of how far it
 * has come: a timer reads its length and writes a slightly longer piece.
 */
function Answer({ chat }: { chat: Chat }) {
  const [speed, setSpeed] = useState(30);
  const [row] = useState(
    () =>
      new ValueNotifier(messageVm({ ...agent, id: 'answer', text: sampleAnswer.slice(0, 400) })),
  );
  // Makes the whole message anew under the same id, as a growing slice of the sample. The length
  // also decides the status: 0 begins a stream, and the full length or more ends it. A length past
  // the end does no harm, since slice stops there.
  const write = (length: number) => {
    const status = length < sampleAnswer.length ? 'streaming' : 'done';
    row.value = messageVm({
      ...agent,
      id: 'answer',
      text: sampleAnswer.slice(0, length),
      status,
    });
  };
  // An effect event sees the latest values without being a dependency, so the timer is renewed
  // only for a new speed.
  const goOn = useEffectEvent(() => {
    const { text, status } = row.value.message;
    // Adds four characters a tick: at 30 pieces a second that is about 120 characters a second.
    // Once the answer is done the ticks go on but do nothing, so Answer only has to write length 0
    // to set it going again.
    if (status === 'streaming') write(text.length + 4);
  });
  useEffect(() => {
    // The slider begins at 1, so the interval is at most a second and the division is never by
    // zero.
    const timer = setInterval(() => goOn(), 1000 / speed);
    return () => clearInterval(timer);
  }, [speed]);
  return (
    <>
      <p>
        <label>
          {speed} pieces a second
          <input
            type="range"
            min={1}
            max={60}
            value={speed}
            onChange={(event) => setSpeed(event.target.valueAsNumber)}
          />
        </label>
        <button type="button" onClick={() => write(0)}>
          Answer
        </button>
        <button type="button" onClick={() => write(sampleAnswer.length)}>
          Finish
        </button>
      </p>
      <ChatMessageRow row={row} chat={chat} views={{}} />
    </>
  );
}

/**
 * The order in which "Next state" goes through them.
 */
const statuses = ['todo', 'queued', 'in_progress', 'done', 'cancelled'];

/** What cards are drawn from. */
function Cards() {
  const [step, setStep] = useState(2);
  const status = statuses[step % statuses.length] ?? '';
  // The three swaps share the status as their key, so one press runs the swap, pop and land
  // motions together and they can be compared. Further down the inner `status` of the map hides
  // the outer one, so those pills stay still. The avatar ids repeat after four, so the fourth
  // size, 32, shows an avatar without an id.
  return (
    <div style={{ display: 'grid', gap: 12, maxWidth: 380, padding: 12 }}>
      <button type="button" onClick={() => setStep(step + 1)}>
        Next state
      </button>
      <ChatCardChrome.Shell>
        <ChatCardSwap kind="swap" swapKey={status}>
          <ChatCardChrome.Head icon="circlePlay" tone="plain" trailing="09:41">
            <b>阿启</b> 更新了任务（{status}）
          </ChatCardChrome.Head>
        </ChatCardSwap>
        <ChatCardChrome.Title text="把导出改成后台任务" cancelled={status === 'cancelled'} />
        <div style={{ display: 'flex', gap: 8, alignItems: 'center', marginTop: 8 }}>
          <ChatCardChrome.Avatar id="agent_aqi" name="阿启" size={20} />
          <ChatCardSwap kind="pop" swapKey={status}>
            <StatusPill status={status} queueBadge={2} />
          </ChatCardSwap>
          <ChatCardChrome.Chip text="一个名字很长很长很长很长的项目" />
        </div>
        <ChatCardSwap kind="land" swapKey={status}>
          <ChatCardChrome.Block lead={<ChatCardChrome.DoneTick />} text={long} lines={2} />
        </ChatCardSwap>
        <ChatCardChrome.Block
          lead={<ChatCardChrome.QuestionMark />}
          text="要不要保留旧的入口？"
          below={<small>等待回答</small>}
        />
        <ChatCardChrome.Block
          lead={<ChatCardChrome.QposBadge position={3} />}
          text="前方还有 3 个任务"
          secondary
        />
        <ChatCardChrome.Note>
          <b>林见</b> 已回答 · 09:41
        </ChatCardChrome.Note>
      </ChatCardChrome.Shell>
      {[false, true].map((compact) => (
        <div key={String(compact)} style={{ display: 'flex', flexWrap: 'wrap', gap: 6 }}>
          {statuses.map((status) => (
            <StatusPill key={status} status={status} compact={compact} />
          ))}
          <StatusPill status="todo" compact={compact} blockedCount={2} />
          <StatusPill status="queued" compact={compact} queueBadge={12} />
          <StatusPill status="in_progress" compact={compact} autoStarted />
          <StatusPill status="in_progress" compact={compact} waiting />
        </div>
      ))}
      <div style={{ display: 'flex', gap: 8, alignItems: 'center' }}>
        {[16, 20, 24, 32, 40, 48].map((size, i) => (
          <ChatCardChrome.Avatar
            key={size}
            id={['agent_a', 'usr_b', 'x', undefined][i % 4]}
            name="林见"
            size={size}
          />
        ))}
        <ChatCardChrome.QuestionMark mute />
      </div>
    </div>
  );
}

/**
 * The check against GallerySection happens here, because the glob import in the gallery's entry
 * only assumes that type. The title is the section's name in the select and in the address, so
 * renaming it breaks links to it.
 */
export default { title: 'Chat messages', Demo } satisfies GallerySection;
