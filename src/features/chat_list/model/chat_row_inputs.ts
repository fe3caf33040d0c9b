import type { ChannelSummary } from '../../../protocol/channel';
import type { GuideAgentLite } from '../../../protocol/guide_agent';
import type { Message } from '../../../protocol/message';
import type { AgentPresenceStatus } from '../../../protocol/presence';

/** What a chat knows of one of its members. */
export interface ChatMemberProfile {
  readonly name: string;
  readonly avatar?: string;
  readonly isAgent: boolean;
}

/** What the rows are made of: the conversations, and questions to whoever knows the rest. */
export interface ChatRowVmInputs {
  readonly channels: readonly ChannelSummary[];
  /** The chats with the member's guide agents; they share one row. Empty when there is only one. */
  readonly guideChannelIds: ReadonlySet<string>;
  readonly guideAgents: readonly GuideAgentLite[];
  readonly myId: string | undefined;
  /** "online" or another word. */
  humanStateOf(userId: string): string;
  agentStatusOf(userId: string): AgentPresenceStatus | undefined;
  /** The project of a group whose summary names none. */
  projectBindOf?(channelId: string): { projectName: string } | undefined;
  isMentioned(channelId: string): boolean;
  /** The conversation that is open beside the list. */
  readonly selectedId: string | undefined;
  draftOf?(channelId: string): string;
  /** A message of the member that waits in the chat to be sent again. */
  failedOf?(channelId: string): Message | undefined;
  /** None while the user's card is not known. */
  isAgentMember(userId: string): boolean | undefined;
  nameOf(userId: string): string | undefined;
  memberProfileOf(channelId: string, userId: string): ChatMemberProfile | undefined;
  /** The members in a group's avatar; none while they are not known. */
  mosaicIdsOf?(channelId: string, memberCount: number): readonly string[] | undefined;
  busyHereAgentsOf?(channelId: string): readonly string[];
}
