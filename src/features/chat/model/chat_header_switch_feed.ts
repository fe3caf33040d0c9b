import { type Unsubscribe, ValueNotifier } from '../../../core/notifier';
import { sameValue } from '../../../core/same_value';
import type { ChatSessionStore } from '../../../data/messages/chat_session_store';
import { plainScope } from '../../../data/messages/timeline';
import * as HostBannerRule from '../../../data/people/host_banner_rule';
import type { MyAgents } from '../../../data/people/my_agents';

/** Which of the member's devices and sessions the chat stands for; the header offers to switch them. */
export interface ChatHeaderSwitchVm {
  /** Absent when the chat is not one with a device's agent. */
  readonly deviceLabel?: string;
  /** Absent when the chat has no sessions. */
  readonly sessionLabel?: string;
  /** The session's project; absent in the everyday session. */
  readonly sessionKey?: string;
  /** Another session has messages that the member has not read. */
  readonly otherUnread: boolean;
}

export function switchLabel({ deviceLabel, sessionLabel }: ChatHeaderSwitchVm): string {
  return [deviceLabel, sessionLabel].filter((label) => label !== undefined).join(' · ');
}

/** What the switch says to those who can't see it. */
export function switchSemantics(vm: ChatHeaderSwitchVm): string {
  const { deviceLabel, sessionLabel } = vm;
  const things = [deviceLabel !== undefined && '设备', sessionLabel !== undefined && '会话'];
  return `切换${things.filter(Boolean).join('或')}，当前 ${switchLabel(vm)}`;
}

interface SwitchSources {
  readonly channelId: string;
  readonly myAgents: MyAgents;
  readonly sessions: ChatSessionStore;
}

/** The header's switch as it is now; undefined when there is nothing to switch. */
export class ChatHeaderSwitchFeed extends ValueNotifier<ChatHeaderSwitchVm | undefined> {
  readonly #subscriptions: readonly Unsubscribe[];

  constructor(sources: SwitchSources) {
    super(switchVmOf(sources), sameValue);
    const { channelId, myAgents, sessions } = sources;
    const refresh = () => {
      this.value = switchVmOf(sources);
    };
    this.#subscriptions = [
      myAgents.changes.listen(refresh),
      sessions.sessionChanges.listen((changedId) => {
        if (changedId === channelId) refresh();
      }),
    ];
  }

  override dispose(): void {
    for (const end of this.#subscriptions) end();
    super.dispose();
  }
}

function switchVmOf({
  channelId,
  myAgents,
  sessions,
}: SwitchSources): ChatHeaderSwitchVm | undefined {
  const guide = myAgents.guides.find(({ dmChannelId }) => dmChannelId === channelId);
  const session = sessions.dmSessionOf(channelId);
  if (!guide && !session) return undefined;
  const sessionKey = session?.scope === plainScope ? undefined : session?.scope;
  return {
    deviceLabel: guide && (guide.hostDeviceId ? HostBannerRule.deviceNameOf(guide) : '未绑定设备'),
    sessionLabel:
      session && (sessionKey === undefined ? '日常聊天' : session.projectName || sessionKey),
    sessionKey,
    otherUnread: sessions.otherSessionUnread(channelId),
  };
}
