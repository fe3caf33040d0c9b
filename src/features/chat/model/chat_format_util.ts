import { two } from '../../../core/time_stamp_util';

/** A file's size in the unit that suits it; a dash when it is not known. */
export function fileSize(bytes: number | undefined): string {
  if (bytes === undefined || bytes <= 0) return '—';
  if (bytes < 1024) return `${bytes} B`;
  if (bytes < 1_048_576) return `${Math.round(bytes / 1024)} KB`;
  return `${(bytes / 1_048_576).toFixed(1)} MB`;
}

/** Minutes and seconds, as players show them: 1:05. */
export function playTime(ms: number): string {
  const seconds = Math.floor(ms / 1000);
  return `${Math.floor(seconds / 60)}:${two(seconds % 60)}`;
}
