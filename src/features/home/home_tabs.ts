/*
 * Sets the order of the tabs and joins each one to its label and its live news. The items hold
 * listenables and `count` functions rather than numbers, so a bar can read the count anew after a
 * change without a new list of items.
 */
import type { ValueListenable } from '../../core/notifier';
import type { ChannelRepository } from '../../data/channels/channel_repository';
import type { MeBadgesSource } from '../../data/people/me_badges_source';
import type { TabBarItem } from '../../widgets/tab_bar/tab_bar_item';
import type { ProjectTabSignal } from './project_tab_signal';

interface TabNews {
  readonly channels: Pick<ChannelRepository, 'changes' | 'totalUnread'>;
  readonly contacts: Pick<MeBadgesSource, 'changes' | 'total'>;
  readonly projects: { readonly waitingMe: ValueListenable<number> };
  readonly projectTab: ProjectTabSignal;
}

/** The places of the app, in the order of the tab bars. */
export const homeTabs = ['messages', 'contacts', 'project', 'me'] as const;
/**
 * Derived from the array, so a tab added there fails to compile until the record in `homeTabItems`
 * has an entry for it.
 */
export type HomeTab = (typeof homeTabs)[number];

export function homeTabItems({
  channels,
  contacts,
  projects,
  projectTab,
}: TabNews): readonly TabBarItem[] {
  const items: Readonly<Record<HomeTab, Omit<TabBarItem, 'icon'>>> = {
    messages: {
      label: '消息',
      badge: { changes: channels.changes, count: () => channels.totalUnread },
      counted: '条未读',
    },
    contacts: {
      label: '通讯录',
      badge: { changes: contacts.changes, count: () => contacts.total },
      counted: '条待办',
    },
    project: {
      label: '项目',
      badge: { changes: projects.waitingMe, count: () => projects.waitingMe.value },
      glow: projectTab.glow,
      spoken: projectTab,
    },
    me: { label: '我' },
  };
  // The position here is the index that a tap reports and the shell looks up in `homeTabs`: 0 is
  // `messages`, 3 is `me`. The tab's name doubles as its icon.
  return homeTabs.map((icon) => ({ icon, ...items[icon] }));
}
