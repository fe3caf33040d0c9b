/** A project with the people and agents in it and the groups it is bound to. */
export interface Project {
  readonly id: string;
  name: string;
  background: string;
  readonly orgId?: string;
  readonly creatorId: string;
  readonly createdAt: number;
  updatedAt: number;
  readonly members: Map<string, ProjectMember>;
  readonly channels: Map<string, { readonly boundAt: number; readonly boundBy: string }>;
  /** What each member tells the agents about the own computer. */
  readonly localEnvs: Map<string, { readonly localEnvPrompt: string; readonly updatedAt: number }>;
}

interface ProjectMember {
  readonly role: 'owner' | 'member';
  readonly joinedAt: number;
  duty?: string;
}

export type TaskStatus = 'todo' | 'queued' | 'in_progress' | 'done' | 'cancelled';

/** One piece of work. What follows from other tasks or from the time is computed when it is shown. */
export interface Task {
  readonly taskId: string;
  readonly projectId: string;
  title: string;
  content: string;
  readonly creatorId: string;
  assigneeId?: string;
  status: TaskStatus;
  blockedBy: readonly string[];
  queueOrder?: number;
  summary?: string;
  readonly missionId?: string;
  /** The task that it is a part of. */
  readonly parentId?: string;
  readonly createdAt: number;
  startedAt?: number;
  doneAt?: number;
  updatedAt: number;
  parallel?: boolean;
  limitMinutes?: number;
  /** The limit before it was raised. */
  limitBaseMinutes?: number;
  /** Worked time before the stretch that runs now. */
  workedMs: number;
  workingSince?: number;
  question?: TaskQuestion;
  lastInputReply?: InputReply;
  coordinatorNote?: CoordinatorNote;
  execAlert?: { readonly ts: number; readonly redispatchCount: number };
  holdAfterDone: boolean;
  /** Done, but what depends on it waits until somebody releases it. */
  heldSince?: number;
  holdRelease?: HoldRelease;
  readonly reworkOf?: string;
  /** Things that only one task may use at a time, by name. */
  heldResources?: readonly string[];
  wantedResources?: readonly string[];
  readonly artifacts: Artifact[];
  readonly notes: TaskNote[];
  readonly events: TaskEvent[];
  contentRev: number;
  contentEditedAt?: number;
  currentStep?: { readonly text: string; readonly code?: string; readonly at: number };
}

export interface TaskQuestion {
  readonly text: string;
  readonly options?: readonly string[];
  readonly recommended?: number;
  /** Whom it waits for now. */
  readonly targetId: string;
  readonly since: number;
  /** Only a person may answer. */
  readonly mustHuman?: boolean;
  /** The mission's coordinator, if that was asked first. */
  readonly coordinatorId?: string;
  readonly escalation?: Escalation;
}

/** How a question came from the coordinator to a person. */
export interface Escalation {
  readonly by: 'coordinator' | 'timeout';
  readonly note?: string;
  /** What the coordinator would answer: one of the options, by its place. */
  readonly suggestion?: number;
  readonly at: number;
}

/** What the coordinator did last about a running task: it was called to one over its limit, or has looked at it. */
interface CoordinatorNote {
  readonly kind: 'called' | 'answered' | 'reviewed';
  readonly text: string;
  readonly byId: string;
  readonly at: number;
  readonly extendMinutes?: number;
}

interface InputReply {
  readonly question: string;
  readonly replyText: string;
  readonly responderId: string;
  readonly responderName: string;
  readonly repliedAt: number;
}

interface HoldRelease {
  readonly at: number;
  readonly byId: string;
  readonly note?: string;
  readonly heldMs: number;
  readonly reworkTaskIds: readonly string[];
  readonly auto: boolean;
}

interface Artifact {
  readonly kind: string;
  readonly name: string;
  readonly note?: string;
  readonly commit?: string;
  readonly path?: string;
  readonly images?: readonly {
    readonly attachmentId: string;
    readonly url: string;
    readonly width: number;
    readonly height: number;
  }[];
  readonly host?: { readonly mine: boolean; readonly name: string };
  readonly mobileOpenable?: boolean;
}

interface TaskNote {
  readonly noteId: string;
  readonly byId: string;
  readonly text: string;
  readonly createdAt: number;
  readonly toAgentId: string;
  deliveredAt?: number;
  readAt?: number;
}

/** Something that happened to a task; the fields beyond these depend on the event. */
export interface TaskEvent {
  readonly eventId: string;
  readonly taskId: string;
  readonly event: string;
  readonly taskTitle: string;
  readonly actorId: string;
  readonly ts: number;
  readonly [detail: string]: unknown;
}

/** A larger aim that a coordinating agent reaches through many tasks. */
export interface Mission {
  readonly missionId: string;
  readonly projectId: string;
  readonly name: string;
  readonly description: string;
  readonly initiatorId: string;
  readonly coordinatorAgentId: string;
  readonly sourceChannelId?: string;
  status: 'active' | 'completed' | 'cancelled';
  summary?: string;
  cardMessageId?: string;
  readonly createdAt: number;
  updatedAt: number;
  /** When it came to its end, whichever that was. */
  completedAt?: number;
  swarm: boolean;
  readonly nudges: { readonly at: number; readonly byId?: string; readonly byName?: string }[];
}
