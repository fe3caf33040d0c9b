import { duration } from '../../../../data/people/background_work_text';
import type {
  ProjectMissionLaneActive,
  ProjectStalledHost,
} from '../../../../protocol/project_lane';
import type { ProjectTaskView } from '../../../../protocol/project_task';
import type { ProjectPerson } from '../../people/project_people';
import * as ProjectFlowText from '../../rules/project_flow_text';
import type { ProjectSayTone } from '../../rules/project_mission_say';

/** Who is at work on which task of a folded mission, and how that goes. */
export interface ProjectRunnerLine {
  readonly taskId: string;
  readonly title: string;
  /** Nobody is to do it. */
  readonly person: ProjectPerson | undefined;
  readonly word: string;
  readonly tone: ProjectSayTone;
  /** Since when what the word says goes on, if that is told. */
  readonly since?: number;
  /** It is being worked on: its time is that of the work, with what was worked before. */
  readonly worked?: { readonly beforeMs: number };
}

export interface RunnerFacts {
  /** If it is loaded. */
  readonly task: ProjectTaskView | undefined;
  readonly myId: string;
  readonly coordinatorName: string;
  readonly stalledHosts: readonly ProjectStalledHost[];
  readonly personOf: (memberId: string) => ProjectPerson;
}

export function runnerOf(active: ProjectMissionLaneActive, facts: RunnerFacts): ProjectRunnerLine {
  const { taskId, title, assigneeId } = active;
  const person = assigneeId ? facts.personOf(assigneeId) : undefined;
  return { taskId, title, person, ...stateOf(active, facts) };
}

function stateOf(
  { assigneeId, clock }: ProjectMissionLaneActive,
  { task, myId, coordinatorName, stalledHosts, personOf }: RunnerFacts,
): Pick<ProjectRunnerLine, 'word' | 'tone' | 'since' | 'worked'> {
  const since = task?.waitingSince;
  switch (clock.pauseKind) {
    case 'coordinator':
      return {
        word: ProjectFlowText.inputWord('askCoordinator', coordinatorName),
        tone: 'plain',
        since,
      };
    case 'input': {
      const targetId = task?.waitingTargetId;
      if (targetId && targetId === myId) {
        return { word: ProjectFlowText.inputWord('askYou'), tone: 'wait', since };
      }
      const name = targetId && personOf(targetId).name;
      return { word: ProjectFlowText.inputWord('askOther', name), tone: 'plain', since };
    }
    case 'alert':
      return { word: '卡住了', tone: 'bad', since: task?.execAlert?.ts };
    case 'offline': {
      const isNamed = stalledHosts.some(
        ({ agentIds, deviceName }) => deviceName && assigneeId && agentIds.includes(assigneeId),
      );
      return { word: isNamed ? '电脑离线' : '所在电脑离线', tone: 'plain' };
    }
    default:
      return {
        word: '已做',
        tone: 'plain',
        since: clock.clockRunning ? clock.workedAt : undefined,
        worked: { beforeMs: clock.workedMs ?? 0 },
      };
  }
}

/** What stands at the end of the line; `ms` is the time that it tells. Of several at work only the first says so. */
export function tailOf(
  { word, since, worked }: ProjectRunnerLine,
  { ms, withWord }: { ms: number; withWord: boolean },
): string {
  if (since === undefined && ms === 0) return withWord ? word : '';
  const time = duration(ms);
  if (!withWord) return time;
  return worked ? `${word} ${time}` : `${word} · ${time}`;
}
