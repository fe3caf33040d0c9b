import type { KelvoLineIconKind } from '../../../widgets/icons/line_icon';

/*
 * How the status of a task is told and drawn, read as `TaskStatusLook.text(status)`; see also `TaskStatusGlyph`.
 */

const looks: Readonly<Record<string, readonly [text: string, icon: KelvoLineIconKind]>> = {
  todo: ['待办', 'circleDot'],
  queued: ['排队中', 'clock'],
  in_progress: ['进行中', 'circlePlay'],
  done: ['已完成', 'ok'],
  cancelled: ['已取消', 'circleX'],
};

export const text = (status: string): string => looks[status]?.[0] ?? status;
export const icon = (status: string): KelvoLineIconKind => looks[status]?.[1] ?? 'circleDot';
