import { duration } from '../../../data/people/background_work_text';
import { blockedBy, type MissionEtaView } from '../../../protocol/mission';
import type { ProjectMissionLaneHead } from '../../../protocol/project_lane';
import * as ProjectFlowText from './project_flow_text';
import * as ProjectHoldText from './project_hold_text';

/** `wait`: somebody is waited for. `bad`: something is broken. */
export type ProjectSayTone = 'plain' | 'wait' | 'bad';

export interface ProjectSaySegment {
  readonly text: string;
  readonly tone: ProjectSayTone;
}

export interface ProjectMissionSayFacts {
  readonly head: ProjectMissionLaneHead;
  readonly eta: MissionEtaView | undefined;
  readonly myId: string;
  readonly coordinatorName: string;
  /** Of the member who is to release its held tasks, if it is known; else the coordinator is. */
  readonly releaserName?: string;
  /** A task of the mission waits for the member's own answer. */
  readonly asksMe: boolean;
  /** Whose answer a task waits for, if not the member's. */
  readonly askedName: string | undefined;
  /** The computer that is offline is one that the board names. */
  readonly hostNamed: boolean;
}

const plain = (text: string): ProjectSaySegment => ({ text, tone: 'plain' });
const wait = (text: string): ProjectSaySegment => ({ text, tone: 'wait' });

/** What a mission on the board waits for, or else how it goes; the most important first. */
export function missionSay(
  facts: ProjectMissionSayFacts,
  now: number,
): readonly ProjectSaySegment[] {
  const { head, eta, myId, asksMe, askedName, hostNamed } = facts;
  const { wrapup, counts, held, active } = head;
  if (wrapup) {
    const note = ProjectFlowText.nudgeNote(wrapup, myId, now);
    const since = plain(ProjectFlowText.waited(now - wrapup.pendingSince));
    return [wait('等收口'), since, ...(note ? [plain(note)] : [])];
  }
  if (held.length > 0 || counts.held > 0) {
    const { coordinatorName, releaserName = coordinatorName } = facts;
    const release = wait(ProjectHoldText.waitWord(releaserName));
    if (asksMe) return [wait('等你回答'), release];
    const [first] = held;
    return first ? [release, plain(ProjectFlowText.waited(now - first.since))] : [release];
  }
  if (asksMe || counts.waitingInput > 0) {
    const word = wait(ProjectFlowText.inputWord(asksMe ? 'askYou' : 'askOther', askedName));
    return eta?.likelyMs === undefined
      ? [word]
      : [word, plain(`回答后约 ${duration(eta.likelyMs)}做完`)];
  }
  const offline = active.filter(({ clock }) => clock.pauseKind === 'offline').length;
  if (offline > 0 || (eta && blockedBy(eta, 'hostOffline'))) {
    const word = { text: hostNamed ? '电脑离线' : '所在电脑离线', tone: 'bad' } as const;
    return offline > 0 ? [word, plain(`${offline} 张停着`)] : [word];
  }
  return running(facts, now);
}

/** The first so many segments, at least one. */
export function joinSay(segments: readonly ProjectSaySegment[], count: number): string {
  return segments
    .slice(0, Math.max(1, count))
    .map(({ text }) => text)
    .join(' · ');
}

function running(
  { head: { counts, active }, eta, coordinatorName }: ProjectMissionSayFacts,
  now: number,
): readonly ProjectSaySegment[] {
  const { inProgress, waitingInput, waitingCoordinator, overLimit, todo, queued } = counts;
  const said: string[] = [];
  const working = inProgress - waitingInput - waitingCoordinator;
  if (working > 0) {
    const isLookedAt = active.some(
      ({ clock, coordinatorNoteKind }) => clock.limitLevel > 0 && coordinatorNoteKind === 'called',
    );
    const look = isLookedAt ? `，${coordinatorName}在看` : '';
    const over = overLimit > 0 ? `（${overLimit} 张已超上限${look}）` : '';
    said.push(`${working} 张在做${over}`);
  }
  if (waitingCoordinator > 0) said.push(`${waitingCoordinator} 张等${coordinatorName}回答`);
  if (eta && eta.blocked.length === 0) {
    if (eta.likelyAt) said.push(`预计 ${ProjectFlowText.clock(eta.likelyAt, now)} 做完`);
    if (eta.latestAt) said.push(`最晚 ${ProjectFlowText.clock(eta.latestAt, now)}`);
  }
  return (said.length > 0 ? said : [`${todo + queued} 张没开工`]).map(plain);
}
