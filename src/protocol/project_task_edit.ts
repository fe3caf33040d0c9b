/** A new task. */
export interface ProjectTaskDraft {
  readonly title: string;
  readonly content: string;
  readonly assigneeId?: string;
  /** The tasks that must be done before. */
  readonly blockedBy?: readonly string[];
  /** May run beside other tasks of its assignee; not given, it follows the default. */
  readonly parallel?: boolean;
  readonly limitMinutes?: number;
  /** Hold the task once it is done, until someone releases it. */
  readonly holdAfterDone?: boolean;
}

/** Changes of a task: what is not given stays. */
export interface ProjectTaskPatch {
  readonly title?: string;
  readonly content?: string;
  /** Empty for nobody. */
  readonly assigneeId?: string;
  readonly action?: 'cancel' | 'reopen';
  /** What "cancel" does with the tasks after this one. */
  readonly downstream?: 'cancel' | 'proceed';
  /** Null follows the default. */
  readonly parallel?: boolean | null;
  /** Null removes the limit. */
  readonly limitMinutes?: number | null;
  readonly holdAfterDone?: boolean;
  /** Begin again with another assignee. */
  readonly restart?: boolean;
}

/** A change of what is to be done, refused when someone else changed it meanwhile. */
export interface ProjectTaskContentPatch extends ProjectTaskPatch {
  /** The revision that was edited. */
  readonly contentRev: number;
}
