import { djb2 } from '../../core/djb2';
import type { ChatAccentColor } from './chat_row_vm';

/** The colour of somebody's avatar, the same everywhere. */
export function accentOf(id: string, isAgent: boolean): ChatAccentColor {
  const even = djb2(id) % 2 === 0;
  if (isAgent) return even ? 'cobalt' : 'teal';
  return even ? 'red' : 'amber';
}

/** The members that a group's avatar shows, its creator first. */
export function mosaicMemberIds(
  ids: readonly string[],
  creatorId: string | undefined,
): readonly string[] {
  if (creatorId === undefined || !ids.includes(creatorId)) return ids.slice(0, 9);
  return [creatorId, ...ids.filter((id) => id !== creatorId)].slice(0, 9);
}
