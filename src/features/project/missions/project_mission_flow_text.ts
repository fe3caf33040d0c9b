import { duration } from '../../../data/people/background_work_text';
import type { MissionEtaView, MissionView, MissionWrapupInfo } from '../../../protocol/mission';
import * as ProjectFlowText from '../rules/project_flow_text';
import * as ProjectHoldText from '../rules/project_hold_text';

/*
 * What a running mission waits for, read as `ProjectMissionFlowText.statusOf(facts)`.
 */

export interface MissionStatusLine {
  /** In the place of the plain status. */
  readonly value?: string;
  readonly note?: string;
  /** Since when it waits: a time that moves stands in the place of the note. */
  readonly waitedSince?: number;
}

export function statusOf({
  mission: { status, wrapup },
  eta,
  heldBy,
  waitingMe,
  now,
}: {
  mission: MissionView;
  eta: MissionEtaView | undefined;
  /** Who is to release a held task, perhaps without a name; undefined when nothing is held. */
  heldBy: string | undefined;
  /** A task waits for the member's answer. */
  waitingMe: boolean;
  now: number;
}): MissionStatusLine {
  if (status !== 'active') return {};
  if (wrapup) return { value: '等收口', waitedSince: wrapup.pendingSince };
  if (waitingMe) {
    const after = eta?.likelyMs === undefined ? '' : `，答完约 ${duration(eta.likelyMs)}`;
    return { note: `${ProjectFlowText.inputWord('askYou')}${after}` };
  }
  if (heldBy !== undefined) return { note: ProjectHoldText.missionNote(heldBy) };
  if (!eta || eta.blocked.length > 0 || eta.likelyAt === undefined) return {};
  const likely = `预计 ${ProjectFlowText.clock(eta.likelyAt, now)} 做完`;
  const latest = eta.latestAt && ` · 最晚 ${ProjectFlowText.clock(eta.latestAt, now)}`;
  return { note: `${likely}${latest ?? ''}` };
}

/** For a mission whose tasks have all ended. */
export function wrapupSay(
  wrapup: MissionWrapupInfo,
  {
    total,
    allDone,
    coordinatorName,
    myId,
    now,
  }: { total: number; allDone: boolean; coordinatorName: string; myId: string; now: number },
): string {
  if (wrapup.nudges.at(-1)?.byId) return ProjectFlowText.nudgeNote(wrapup, myId, now) ?? '';
  const ended = `${total} 张单都${allDone ? '做完了' : '结束了'}，等${coordinatorName}写收官总结`;
  return wrapup.autoNudges > 0 ? `${ended} · 平台补发过 ${wrapup.autoNudges} 次` : ended;
}
