/*
 * Turns a loaded project's numbers into the short texts of its head. Open tasks, members and
 * channels are listed even at zero; the others appear only when there is something to tell.
 */
import type { ProjectHome } from '../../../protocol/project';

/**
 * `key` must be unique across both lists, as the head renders them together as one.
 */
export interface HeadCount {
  readonly key: string;
  readonly text: string;
  readonly tone?: 'warning' | 'danger';
}

/** What a project's head counts: `urgent` is what the member should see to, and comes first. */
export function countsOf(
  { me, counts, missionCounts, project }: ProjectHome,
  isHostOffline: boolean,
): { urgent: readonly HeadCount[]; usual: readonly HeadCount[] } {
  const { waitingMe } = me;
  const { pendingWrapup } = missionCounts;
  const { todo, queued, inProgress, alert, overLimit } = counts;
  // Gives a list of one or none to spread, so a count that doesn't hold leaves no empty entry
  // behind.
  const when = (holds: boolean, count: HeadCount) => (holds ? [count] : []);
  return {
    urgent: [
      ...when(waitingMe > 0, {
        key: 'waitingMe',
        text: `${waitingMe} 件等你回答`,
        tone: 'warning',
      }),
      ...when(isHostOffline, { key: 'offline', text: '电脑离线', tone: 'danger' }),
      ...when(pendingWrapup > 0, { key: 'wrapup', text: `${pendingWrapup} 场等收口` }),
      ...when(overLimit > 0, { key: 'overLimit', text: `${overLimit} 张已超上限`, tone: 'danger' }),
    ],
    usual: [
      { key: 'open', text: `${todo + queued + inProgress} 项未完成` },
      ...when(alert > 0, { key: 'alert', text: `${alert} 项异常`, tone: 'danger' }),
      { key: 'members', text: `${project.memberCount} 位成员` },
      { key: 'channels', text: `${project.channelCount} 个绑定群` },
    ],
  };
}
