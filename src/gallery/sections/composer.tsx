/*
 * Mounts the real chat composer in several situations without a server. Module-level fixtures
 * answer member lookups from memory, and one `ProviderContainer` hands them to all the composers
 * through context. Each `Composer` builds its own `TestChat` from its props, and `DemoPage` wraps
 * it in the page context, where most actions do nothing. Chat and page are created once per mount,
 * so props act as starting values.
 */
import { type ReactNode, useState } from 'react';
import { ValueNotifier } from '../../core/notifier';
import { override, ProviderContainer } from '../../core/providers';
import { ContainerContext } from '../../core/use_provider';
import { ChannelMemberDirectory } from '../../data/channels/channel_member_directory';
import { KnownMembers } from '../../data/channels/known_members';
import * as DataProviders from '../../data/data_providers';
import { SteadyReads } from '../../data/link/steady_reads';
import * as PlatformProviders from '../../data/platform_providers';
import { ChatPageContext, type ChatPageSeam } from '../../features/chat/chat_page_seam';
import { ChatComposer } from '../../features/chat/composer/chat_composer';
import { TestChat } from '../../features/chat/testing/test_chat';
import { MemoryKeyValueStorage } from '../../platform/key_value_storage';
import type { ChannelSummary } from '../../protocol/channel';
import { ChannelMemberLite } from '../../protocol/channel_member';
import { Message } from '../../protocol/message';
import { useToast } from '../../widgets/overlays/overlay_context';
import type { GallerySection } from '../section';

const people = ['周宁', '沈一帆', '林见', '许诺', 'Anna', 'Anna Lee'].map((name, index) =>
  ChannelMemberLite.of({ id: `usr_${index}`, name, title: index === 0 ? '产品经理' : undefined }),
);
const agents = ['阿启', '小车'].map((name) =>
  ChannelMemberLite.of({ id: `agent_${name}`, name, memberType: 'agent' }),
);

/**
 * A real directory over a fake client. The current member is 'me', an id that none of the people
 * or agents carries, so no fixture stands for the user.
 */
const members = new ChannelMemberDirectory({
  known: new KnownMembers(),
  reads: new SteadyReads(),
  currentMemberId: () => 'me',
  client: {
    // Filters by a case-sensitive substring of the name, over people and agents together: a `q` of
    // '小' leaves 小车. The missing cursor means that everything fits on one page.
    fetchChannelMemberPage: async (_, { q = '' }) => ({
      items: [...people, ...agents].filter(({ name }) => name.includes(q)),
      nextCursor: undefined,
    }),
    fetchChannelAgents: async () => ({ items: agents, nextCursor: undefined }),
  },
});

/**
 * Built once for the module, so it outlives a remount of `Demo`. Storage is held in memory, which
 * keeps what is written through that provider out of the browser's own storage.
 */
const container = new ProviderContainer([
  override(DataProviders.authBootstrap, undefined),
  override(DataProviders.channelMemberDirectory, members),
  override(PlatformProviders.storage, new MemoryKeyValueStorage()),
]);

/**
 * The long draft is written in braces because `\n` is a line break in a JavaScript string, whereas
 * a quoted JSX attribute would keep the backslash and the letter.
 */
function Demo() {
  return (
    <ContainerContext value={container}>
      <Composer
        title="Reply"
        replyTo={Message.of({ id: 'q', senderName: '沈一帆', text: '周五之前能把导出改好吗？' })}
        draft={'第一行\n第二行\n第三行\n第四行\n第五行\n第六行'}
      />
      <Composer title="Group" draft="@ 打开提及" />
      <Composer title="Agent at work" agentState="executing" />
      <Composer title="Agent that cannot answer" agentState="disabled" />
      <Composer title="Locked" row={{ status: 'dissolved' }} />
    </ContainerContext>
  );
}

function Composer({
  title,
  row,
  draft = '',
  replyTo,
  agentState,
}: {
  title: string;
  row?: Partial<ChannelSummary>;
  draft?: string;
  replyTo?: Message;
  /** In a direct chat with an agent: what it does. */
  agentState?: string;
}) {
  // The initialiser keeps one chat for the life of the component; building it during each render
  // would discard what had been typed. A later change of `draft`, `row` or `agentState` does not
  // reach it.
  const [chat] = useState(() => {
    // Without an `agentState` this is undefined, and spreading undefined adds nothing, so the chat
    // stays a group. With one, 'dm' replaces 'group', and `row` comes last and can override
    // either.
    const withAgent = agentState && { channelType: 'dm', peerId: 'agent_aqi' };
    const test = new TestChat({ channelType: 'group', ...withAgent, ...row });
    // Draft and agent state go in before `open()`, so the chat is set up by the time the composer
    // gets it. The agent id must equal `peerId` above, and 'c' is the channel id that `DemoPage`
    // gives out.
    test.channels.setDraft('c', draft);
    if (agentState) test.agentDoes('agent_aqi', { state: agentState, busyChannelIds: ['c'] });
    return test.open();
  });
  return (
    <div style={{ display: 'flex', flexDirection: 'column', minHeight: 190 }}>
      <p style={{ flex: 1, margin: 16, fontSize: 13 }}>{title}</p>
      <DemoPage replyTo={replyTo}>
        <ChatComposer chat={chat} />
      </DemoPage>
    </div>
  );
}

function DemoPage({ replyTo, children }: { replyTo?: Message; children: ReactNode }) {
  const toast = useToast();
  // Held in state so that the context value keeps its identity and its notifier. A new object on
  // each render would re-render the consumers and reset the reply target to `replyTo`.
  const [page] = useState<ChatPageSeam>(() => {
    const replyTarget = new ValueNotifier(replyTo);
    return {
      channelId: 'c',
      // Counts as a failure unless told otherwise: with no options `ok` is undefined, giving the
      // 'alert' icon and `failed: true`. Passing `{ ok: true }` gives 'ok' and `failed: false`.
      hint: (text, { ok } = {}) => void toast.show(ok ? 'ok' : 'alert', text, { failed: !ok }),
      toastBottom: () => undefined,
      locate: async () => {},
      sendToBottom: () => {},
      replyTarget,
      // Writes to the same notifier that the page exposes, so whoever watches `replyTarget` learns
      // of a reply being set or dismissed.
      setReplyTarget: (message) => {
        replyTarget.value = message;
      },
      editText: () => {},
      openProfile: () => {},
    };
  });
  return <ChatPageContext value={page}>{children}</ChatPageContext>;
}

export default { title: 'Composer', Demo } satisfies GallerySection;
