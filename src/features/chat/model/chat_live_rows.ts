/*
 * Builds the rows for agents at work in this chat: those busy in the foreground become thinking
 * rows, those with only background work become work rows. Both builders take agent ids from
 * presence, drop the member's own id, check each agent's status against the channel, and stop at
 * three rows apiece. An agent that is busy here in the foreground is left to the first builder, so
 * it does not appear in both lists.
 */
import * as GlyphUtil from '../../../core/glyph_util';
import * as TimeStampUtil from '../../../core/time_stamp_util';
import * as BackgroundWorkText from '../../../data/people/background_work_text';
import * as PresenceCtxRule from '../../../data/people/presence_ctx_rule';
import type { Message } from '../../../protocol/message';
import { accentOf } from '../../../widgets/chat_row/avatar_rules';
import type { ChatBgWorkVm, ChatThinkingVm } from './chat_item_vms';
import type { ChatSources } from './chat_people';
import { breaksFolding, foldTime } from './chat_row_list';

/** The rows below the messages: which agents are at work for this chat. */

const mostRows = 3;

/** Agents that have not begun their reply; `writing`: those who have. */
export function thinkingVms(
  { setup, people }: ChatSources,
  writing: ReadonlySet<string>,
  newest: Message | undefined,
): readonly ChatThinkingVm[] {
  const { channelId, presence, auth } = setup;
  const rows: ChatThinkingVm[] = [];
  for (const agentId of presence.busyHereAgentsOf(channelId)) {
    // Counts the rows kept, not the ids looked at, so a skipped agent does not use up a place.
    if (rows.length === mostRows) break;
    if (agentId === auth.value.memberId || writing.has(agentId)) continue;
    const status = presence.agentStatusOf(agentId);
    if (!status || PresenceCtxRule.ctxOf(status, channelId) !== 'busyHere') continue;
    const name = people.nameOf(agentId) ?? 'Agent';
    // Only the first row can fold, since it alone stands directly below the newest message.
    rows.push({
      agentId,
      name,
      accent: accentOf(agentId, true),
      glyph: GlyphUtil.glyphOf(name),
      avatarUrl: people.avatarOf(agentId),
      folded: rows.length === 0 && hasJustSpoken(agentId, newest),
    });
  }
  return rows;
}

export function bgWorkVms({ setup, people }: ChatSources, isDm: boolean): readonly ChatBgWorkVm[] {
  const { channelId, presence, auth } = setup;
  const rows: ChatBgWorkVm[] = [];
  for (const agentId of presence.bgHereAgentsOf(channelId)) {
    if (rows.length === mostRows) break;
    const status = agentId === auth.value.memberId ? undefined : presence.agentStatusOf(agentId);
    // One that also works in the foreground has a row as thinking.
    if (!status || PresenceCtxRule.ctxOf(status, channelId) === 'busyHere') continue;
    const text = BackgroundWorkText.ofChannel(status.backgroundWork, channelId);
    const startedAt = BackgroundWorkText.startedAtOf(status.backgroundWork, channelId);
    if (text === undefined || startedAt === undefined) continue;
    const name = isDm ? undefined : (people.nameOf(agentId) ?? 'Agent');
    rows.push({ agentId, name, text, startedAt });
  }
  return rows;
}

/**
 * The limit is inclusive: an age of exactly `foldTime` still folds. Without any message the id
 * comparison fails and the answer is false.
 */
function hasJustSpoken(agentId: string, newest: Message | undefined): boolean {
  if (newest?.senderId !== agentId || breaksFolding(newest)) return false;
  return TimeStampUtil.nowMs() - newest.ts <= foldTime;
}
