import type { ChannelSummary } from '../../protocol/channel';
import type { ChatRowVm } from '../../widgets/chat_row/chat_row_vm';
import type { ChatRowVmInputs } from '../chat_list/model/chat_row_inputs';
import * as ChatRowVmBuilder from '../chat_list/model/chat_row_vm_builder';

/** A conversation to send something to. */
export interface SharePickRow {
  readonly vm: ChatRowVm;
  /** Why it cannot be chosen. */
  readonly disabledNote?: string;
  /** The search was for something in its title. */
  readonly titleMatch: boolean;
}

export type SharePickInputs = Pick<
  ChatRowVmInputs,
  | 'channels'
  | 'guideChannelIds'
  | 'guideAgents'
  | 'myId'
  | 'isAgentMember'
  | 'nameOf'
  | 'memberProfileOf'
  | 'mosaicIdsOf'
  | 'projectBindOf'
>;

/** What tells of the moment, which has no place here. */
const still = {
  dot: 'none',
  muted: false,
  previewPrefix: undefined,
  thinking: false,
  busyElsewhere: false,
  badge: 'none',
  badgeText: '',
  pinned: false,
  isSelected: false,
  divider: 'none',
  pinEnd: false,
  openDecisions: 0,
} as const satisfies Partial<ChatRowVm>;

/**
 * The conversations, the last active first. Those that take no more messages are left out, or come last when they were
 * searched for.
 */
export function build(inputs: SharePickInputs, query: string): readonly SharePickRow[] {
  const rows = ChatRowVmBuilder.build({
    ...inputs,
    humanStateOf: () => '',
    agentStatusOf: () => undefined,
    isMentioned: () => false,
    selectedId: undefined,
  });
  const channels = new Map(inputs.channels.map((channel) => [channel.id, channel]));
  const activeAt = ({ channelId }: ChatRowVm) => activityOf(channels.get(channelId));
  const wanted = query.trim().toLowerCase();
  const picks = rows
    .toSorted((a, b) => activeAt(b) - activeAt(a))
    .map((vm) => ({
      vm: { ...vm, ...still },
      disabledNote: noteOf(channels.get(vm.channelId)),
      titleMatch: wanted !== '' && vm.title.toLowerCase().includes(wanted),
    }));
  const open = picks.filter(({ disabledNote }) => disabledNote === undefined);
  if (wanted === '') return open;
  return [...open, ...picks.filter(({ disabledNote }) => disabledNote !== undefined)];
}

function activityOf(channel: ChannelSummary | undefined): number {
  if (!channel) return 0;
  return channel.lastActiveTs || (channel.lastMessage?.ts ?? channel.createdAt);
}

function noteOf(channel: ChannelSummary | undefined): string | undefined {
  if (channel?.status === 'dissolved') return '群已解散';
  return channel?.peerDeactivated ? 'Agent 已注销' : undefined;
}
