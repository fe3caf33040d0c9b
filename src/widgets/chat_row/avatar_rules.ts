import { djb2 } from '../../core/djb2';
import { glyphOf } from '../../core/glyph_util';
import type { ChatAccentColor, ChatMosaicCell } from './chat_row_vm';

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

/** A member in a group's avatar; without a profile while nobody knows who it is. */
export function mosaicCellOf(
  memberId: string,
  profile: { name: string; avatar?: string; isAgent: boolean } | undefined,
): ChatMosaicCell {
  if (!profile) return { memberId, kind: 'pending', accent: 'red', glyph: '' };
  const { name, avatar, isAgent } = profile;
  return {
    memberId,
    kind: isAgent ? 'agent' : 'human',
    accent: accentOf(memberId, isAgent),
    glyph: glyphOf(name) || '?',
    avatar: avatar || undefined,
  };
}
