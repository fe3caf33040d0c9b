import {
  flag,
  inline,
  integer,
  listOf,
  mapOf,
  nested,
  optional,
  optionalFlag,
  optionalInteger,
  optionalListOf,
  optionalText,
  type RecordOf,
  reads,
  record,
  text,
  textList,
} from '../core/record';
import { asInt, asText } from '../core/wire_json';
import { ProjectArtifact } from './project_artifact';
import { ProjectPeopleRef } from './project_people';
import { ProjectTaskRework, reworkOf } from './project_rework';
import { ProjectTaskClock, ProjectTimeLedger } from './project_task_clock';
import { ProjectTaskHold } from './project_task_hold';
import {
  inputOptions,
  ProjectTaskInputReplyRecord,
  ProjectTaskInputRoute,
  ProjectTaskInputRouteLite,
} from './project_task_input';
import { ProjectTaskNote } from './project_task_note';
import { queueReasonFromJson } from './queue_reason';

/** The server failed to get the task going, more than once. */
export const ProjectTaskExecAlert = record({
  ts: integer(),
  /** How often it tried again by itself. */
  redispatchCount: optionalInteger(),
});
export type ProjectTaskExecAlert = RecordOf<typeof ProjectTaskExecAlert>;

/** A task that another one names. */
export const ProjectTaskDepRef = record({
  taskId: text(),
  title: text(),
  status: text('todo'),
});
export type ProjectTaskDepRef = RecordOf<typeof ProjectTaskDepRef>;

/** A resource that the task waits for. */
export const ProjectTaskResourceWait = record({
  name: text(),
  heldBy: optional(ProjectTaskDepRef),
});
export type ProjectTaskResourceWait = RecordOf<typeof ProjectTaskResourceWait>;

/** What a task or a mission has used of its model. */
export const ProjectTaskUsage = record({
  requests: integer(),
  inputTokens: integer(),
  outputTokens: integer(),
  cacheReadTokens: integer(),
  cacheWriteTokens: integer(),
});
export type ProjectTaskUsage = RecordOf<typeof ProjectTaskUsage>;

/** What the agent is doing right now. */
export const ProjectTaskStepView = record({
  taskId: text(),
  agentId: text(),
  text: text(),
  code: optionalText(),
  at: integer(),
});
export type ProjectTaskStepView = RecordOf<typeof ProjectTaskStepView>;

export const ProjectTaskView = record({
  taskId: text(),
  projectId: text(),
  title: text(),
  /** What is to be done. */
  content: text(),
  creatorId: text(),
  assigneeId: optionalText(),
  /** "agent" or "user". */
  assigneeType: optionalText(),
  /** "todo", "queued", "in_progress", "done" or "cancelled". */
  status: text('todo'),
  blockedBy: textList(),
  queueOrder: optionalInteger(),
  /** What was delivered. */
  summary: optionalText(),
  summaryPreview: optionalText(),
  sourceChannelId: optionalText(),
  missionId: optionalText(),
  parentId: optionalText(),

  /** The task has stopped to ask something. */
  waitingInput: flag(),
  waitingQuestion: optionalText(),
  waitingTargetId: optionalText(),
  waitingSince: optionalInteger(),
  lastInputReply: optional(ProjectTaskInputReplyRecord),
  /** "coordinator" while the coordinator has the question. */
  inputStage: optionalText(),
  inputRoute: optional(ProjectTaskInputRoute),
  inputRouteLite: optional(ProjectTaskInputRouteLite),
  inputOptions,
  questionPreview: optionalText(),

  createdAt: integer(),
  startedAt: optionalInteger(),
  doneAt: optionalInteger(),
  updatedAt: integer(),
  execAlert: optional(ProjectTaskExecAlert),
  currentStep: optional(ProjectTaskStepView),

  /** The task's place in its assignee's queue. */
  queuePos: optionalInteger(),
  queueAhead: optionalInteger(),
  queueReason: reads(queueReasonFromJson),
  /** What the assignee works on now. */
  runningTitle: optionalText(),
  /** How many tasks the assignee runs at once. */
  concurrentCount: integer(),
  /** May run beside other tasks of its assignee; absent follows the default. */
  parallel: optionalFlag(),
  /** The same after the default. */
  parallelEffective: flag(),

  /** How many of the tasks before it are not done. */
  depOpen: optionalInteger(),
  openDescendants: optionalInteger(),
  deps: optionalListOf(ProjectTaskDepRef),
  /** How many there are beyond `deps`. */
  depsMore: integer(),
  waitingOn: listOf(ProjectTaskDepRef),
  waitingOnSince: optionalInteger(),
  heldResources: textList(),
  heldResourcesSince: optionalInteger(),
  waitingResources: listOf(ProjectTaskResourceWait),
  waitingResourcesSince: optionalInteger(),
  people: mapOf(ProjectPeopleRef),

  clock: inline(ProjectTaskClock),
  timeLedger: optional(ProjectTimeLedger),
  totalMs: optionalInteger(),
  /** How long the task has waited for people. */
  humanWaitMs: optionalInteger(),
  usage: optional(ProjectTaskUsage),
  hold: inline(ProjectTaskHold),
  canRestart: flag(),

  reworkOf,
  reworks: listOf(ProjectTaskRework),
  reworksTotal: optionalInteger(),
  artifacts: optionalListOf(ProjectArtifact),
  notes: listOf(ProjectTaskNote),
  notesTotal: optionalInteger(),
  notesAccepted: optionalFlag(),
  /** Why no more notes are taken. */
  notesBlocked: reads((value): 'full' | 'unsupported' | undefined => {
    const word = asText(value);
    if (word === undefined) return undefined;
    return word === 'full' ? word : 'unsupported';
  }),
  /** The revision of `content`. */
  contentRev: integer(),
  contentEditedAt: optionalInteger(),
  canEditContent: flag(),
  canAddNote: flag(),
  coordinatorId: optionalText(),
});
export type ProjectTaskView = RecordOf<typeof ProjectTaskView>;

/** The coordinator has the task's question. */
export function waitingCoordinator(task: ProjectTaskView): boolean {
  return task.waitingInput && task.inputStage === 'coordinator';
}

/** The member's own summary may be what the task ended with though nobody confirmed that it arrived. */
export function isDoneWith({ status, summary = '' }: ProjectTaskView, words: string): boolean {
  return status === 'done' && summary.trim() === words.trim();
}

/** Tasks under the project that was asked for, whatever they say; an empty id changes nothing. */
export function inProject(
  tasks: readonly ProjectTaskView[],
  projectId: string,
): readonly ProjectTaskView[] {
  return projectId === '' ? tasks : tasks.map((task) => ({ ...task, projectId }));
}

/** What only some replies carry of a task, and holds on while its status and assignee do. */
const lasting = [
  'summaryPreview',
  'execAlert',
  'queuePos',
  'queueAhead',
  'queueReason',
  'runningTitle',
  'depOpen',
  'usage',
  'currentStep',
  'timeLedger',
  'totalMs',
  'humanWaitMs',
  'reworkOf',
  'reworksTotal',
  'artifacts',
  'notesTotal',
  'coordinatorId',
] as const satisfies readonly (keyof ProjectTaskView)[];

/** A fresh copy of a task, completed by what an older copy knew besides. */
export function withDerivedOf(task: ProjectTaskView, older: ProjectTaskView): ProjectTaskView {
  if (older.status !== task.status || older.assigneeId !== task.assigneeId) return task;
  const lasted = Object.fromEntries(lasting.map((key) => [key, task[key] ?? older[key]]));
  return {
    ...task,
    ...(lasted as Pick<ProjectTaskView, (typeof lasting)[number]>),
    concurrentCount: task.concurrentCount < 1 ? older.concurrentCount : task.concurrentCount,
    reworks: task.reworks.length > 0 ? task.reworks : older.reworks,
    notes: task.notes.length > 0 ? task.notes : older.notes,
    questionPreview: task.waitingInput
      ? (task.questionPreview ?? older.questionPreview)
      : undefined,
    inputRouteLite: task.waitingInput ? (task.inputRouteLite ?? older.inputRouteLite) : undefined,
    // These belong to the one reply that names them.
    deps: undefined,
    depsMore: 0,
    openDescendants: undefined,
    people: new Map(),
  };
}

/** A task that was released, and those that could go on because of it. */
export const ProjectTaskReleaseResult = record({
  task: nested(ProjectTaskView),
  releasedDownstream: textList(),
});
export type ProjectTaskReleaseResult = RecordOf<typeof ProjectTaskReleaseResult>;

export const ProjectTaskDownstreamItem = record({
  taskId: text(),
  title: text(),
  status: text('todo'),
  assigneeId: optionalText(),
});
export type ProjectTaskDownstreamItem = RecordOf<typeof ProjectTaskDownstreamItem>;

/** The tasks that wait for a task, directly or further down. */
export const ProjectTaskDownstreamView = record({
  items: listOf(ProjectTaskDownstreamItem),
  total: reads(
    (total, { items }) => asInt(total) ?? ProjectTaskDownstreamItem.listFromJson(items).length,
  ),
  people: mapOf(ProjectPeopleRef),
});
export type ProjectTaskDownstreamView = RecordOf<typeof ProjectTaskDownstreamView>;
