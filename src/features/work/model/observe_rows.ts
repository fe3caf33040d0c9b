import type { ChatIconKind } from '../../../widgets/icons/chat_icon';

/** A row's place in the card of its turn; `none` stands outside every card. */
type ObserveCardChrome = 'none' | 'solo' | 'head' | 'body' | 'tail';

/** `unknown`: the work was lost from sight. `stopped`: by the member. */
export type ObserveTurnStatus = 'run' | 'ok' | 'fail' | 'unknown' | 'stopped';

/** `unknown`: no end will come; the row's text says why. */
export type ObserveToolStatus = 'running' | 'ok' | 'fail' | 'unknown' | 'stopped';

/** `steer` is a message that was slipped into the running work, `warn` a retry or an error. */
type ObserveStepTone = 'normal' | 'reply' | 'steer' | 'warn';

interface Row {
  readonly chrome: ObserveCardChrome;
}

/** Begins a turn: what the agent works on, and how that goes. */
export interface ObserveTurnHeaderVm extends Row {
  readonly kind: 'turnHeader';
  readonly numText: string;
  readonly triggerText: string;
  readonly status: ObserveTurnStatus;
  readonly statusText: string;
}

/** Something that the agent said, thought or was told. */
export interface ObserveStepVm extends Row {
  readonly kind: 'step';
  readonly typeText: string;
  readonly tone: ObserveStepTone;
  /** Who steered; else empty. */
  readonly whoText: string;
  readonly detailText: string;
  readonly timeText: string;
  readonly expanded: boolean;
}

export interface ObserveToolVm extends Row {
  readonly kind: 'tool';
  readonly icon: ChatIconKind;
  readonly label: string;
  /** The tool's own name, where the label is another one. */
  readonly rawName: string;
  readonly status: ObserveToolStatus;
  readonly statusText: string;
  readonly startText: string;
  readonly argsText: string;
  readonly stateText: string;
  readonly errorText: string;
  readonly expanded: boolean;
}

/** A file that a tool made. */
export interface ObserveArtifactVm extends Row {
  readonly kind: 'artifact';
  readonly attachmentId: string;
  readonly name: string;
  readonly metaText: string;
  readonly isImage: boolean;
}

/** A line between the cards. */
export interface ObserveNoticeVm extends Row {
  readonly kind: 'notice';
  readonly text: string;
  /** It tells of a stop. */
  readonly stopped: boolean;
}

export type ObserveRowVm =
  ObserveTurnHeaderVm | ObserveStepVm | ObserveToolVm | ObserveArtifactVm | ObserveNoticeVm;
