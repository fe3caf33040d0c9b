import {
  blockedBy,
  type MissionDetail,
  type MissionEtaView,
  type MissionWrapupInfo,
} from '../../../../protocol/mission';
import * as ProjectMissionFlowText from '../project_mission_flow_text';
import * as ProjectMissionLogic from '../project_mission_logic';
import type { MissionNames } from './use_mission_names';

export interface MissionFacts {
  readonly detail: MissionDetail;
  /** The signed-in member. */
  readonly memberId: string;
  readonly names: MissionNames;
}

/** What the mission waits for, or when it may be done. */
export function statusLineOf(
  facts: MissionFacts,
  eta: MissionEtaView | undefined,
  today: number,
): ProjectMissionFlowText.MissionStatusLine {
  return ProjectMissionFlowText.statusOf({
    mission: facts.detail.mission,
    eta,
    heldBy: heldBy(facts, eta),
    waitingMe: waitsForMember(facts),
    now: today,
  });
}

export interface WrapupFacts {
  readonly wrapup: MissionWrapupInfo;
  readonly text: string;
  readonly coordinatorName: string;
}

/** All tasks have ended, and the coordinator is still to sum up. */
export function wrapupOf(
  { detail: { mission, counts }, memberId, names }: MissionFacts,
  today: number,
): WrapupFacts | undefined {
  const { status, wrapup, coordinatorAgentId } = mission;
  if (status !== 'active' || !wrapup) return undefined;
  const { total, done } = ProjectMissionLogic.stats(counts);
  const coordinatorName = names.personOf(coordinatorAgentId, true).name;
  const text = ProjectMissionFlowText.wrapupSay(wrapup, {
    total,
    allDone: total === done,
    coordinatorName,
    myId: memberId,
    now: today,
  });
  return { wrapup, text, coordinatorName };
}

function waitsForMember({ detail, memberId }: MissionFacts): boolean {
  return detail.tasks.some(
    ({ status, waitingInput, waitingTargetId, inputStage }) =>
      status === 'in_progress' &&
      waitingInput &&
      waitingTargetId === memberId &&
      inputStage !== 'coordinator',
  );
}

/** Who is to release a held task, perhaps without a name; undefined when nothing is held. */
function heldBy(
  { detail: { mission, tasks }, names }: MissionFacts,
  eta: MissionEtaView | undefined,
): string | undefined {
  const held = tasks.find(({ hold }) => hold.held)?.hold.held;
  // The held task may be one that is not loaded.
  if (!held && !(eta && blockedBy(eta, 'waitingRelease'))) return undefined;
  return names.knownNameOf(held?.releaserId ?? mission.coordinatorAgentId) ?? '';
}

/** What a mission delivered and the time that it took come before its aim; without them, its summary comes last. */
export function isRich({ mission: { status, timeLedger, artifacts } }: MissionDetail): boolean {
  return status === 'completed' && (timeLedger !== undefined || artifacts !== undefined);
}
