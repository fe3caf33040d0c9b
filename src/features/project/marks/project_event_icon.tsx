/*
 * Turns task events and statuses into a line icon with a tone. One table gives both for each known
 * event, and a status is first translated into the event that leads to it, so the two components
 * share their looks. A name without an entry falls back to a muted dot.
 */
import { KelvoLineIcon, type KelvoLineIconKind } from '../../../widgets/icons/line_icon';
import styles from './project_event_icon.module.css';

/**
 * Reaches the stylesheet as `data-tone`.
 */
type Tone = 'mute' | 'plain' | 'ok' | 'warn' | 'bad';

const events: ReadonlyMap<string, readonly [KelvoLineIconKind, Tone]> = new Map([
  ['queued', ['clock', 'mute']],
  ['started', ['circlePlay', 'plain']],
  ['completed', ['ok', 'ok']],
  ['cancelled', ['circleX', 'mute']],
  ['reopened', ['redo', 'mute']],
  ['execAlert', ['retry', 'bad']],
  ['execRecovered', ['circlePlay', 'ok']],
  ['inputRequested', ['circleHelp', 'warn']],
  ['inputReplied', ['quoteBubble', 'plain']],
  ['inputEscalated', ['circleHelp', 'warn']],
  ['overLimit', ['clock', 'warn']],
  ['limitChanged', ['clock', 'mute']],
  ['limitReviewed', ['clock', 'plain']],
  ['noteAdded', ['quoteBubble', 'plain']],
  ['edited', ['edit', 'mute']],
  ['reassigned', ['user', 'mute']],
  ['held', ['pause', 'plain']],
  ['released', ['ok', 'ok']],
]);

/** The event that leads to each status. */
const entries = new Map([
  ['queued', 'queued'],
  ['in_progress', 'started'],
  ['done', 'completed'],
  ['cancelled', 'cancelled'],
]);

const other = ['circleDot', 'mute'] as const;

/** What its colour says, for what stands behind the icon. */
export function toneOf(event: string): Tone {
  // Uses the same fallback as the icon, so what stands behind an unknown event is muted like the
  // icon itself.
  return (events.get(event) ?? other)[1];
}

/** What happened to a task. */
export function ProjectEventIcon({ event, size = 16 }: { event: string; size?: number }) {
  const [kind, tone] = events.get(event) ?? other;
  return (
    <span className={styles.icon} data-tone={tone}>
      <KelvoLineIcon kind={kind} size={size} />
    </span>
  );
}

/** How a task stands. */
export function ProjectStatusIcon({ status, size }: { status: string; size?: number }) {
  // 'created' has no entry among the events, so it ends at the fallback: 'in_progress' becomes
  // 'started' with its play icon, while an unlisted status gets the muted dot. An undefined `size`
  // takes the default of 16.
  return <ProjectEventIcon event={entries.get(status) ?? 'created'} size={size} />;
}
