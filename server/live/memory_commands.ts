/*
 * Lets an agent's owner list, page through and delete the agent's memories, or read its diary. The
 * frame passes a row of checks (ownership, an injected fault, deletion, presence), and the first
 * that fails sends its refusal and ends the call. What remains is split by action, and each
 * outcome goes back to the asking socket under the request id of the frame.
 */
import type { WebSocket } from 'ws';
import { pageOf } from '../core/page';
import { type Body, textOf } from '../core/request_values';
import { agentPresence } from '../world/presence';
import type { User } from '../world/user';
import type { LiveContext } from './socket_calls';

/** "memory.cmd": an owner reads and clears what an agent remembers; answered by "memory.result". */
export function runMemoryCommand(
  { world, sockets, faults }: LiveContext,
  socket: WebSocket,
  member: User,
  frame: Body,
): void {
  const answer = (fields: Readonly<Record<string, unknown>>) =>
    sockets.reply(socket, 'memory.result', { requestId: textOf(frame.requestId), ...fields });
  const agentId = textOf(frame.agentId);
  const memory = world.memories.get(agentId);
  // An agent without a memory and one that belongs to somebody else get the same answer, so the
  // reply does not tell them apart.
  if (!memory || world.users.get(agentId)?.ownerId !== member.id) {
    answer({ ok: false, code: 'FORBIDDEN', error: '看不到这个 Agent 的记忆' });
    return;
  }
  if (faults.refuseMemory) {
    answer({ ok: false, ...faults.refuseMemory });
    return;
  }
  if (world.agent(agentId).status === 'deleted') {
    answer({ ok: false, code: 'AGENT_DEACTIVATED', error: 'Agent 已注销' });
    return;
  }
  if (agentPresence(world, agentId).state === 'offline') {
    answer({ ok: false, code: 'AGENT_OFFLINE', error: 'Agent 不在线' });
    return;
  }
  const query = { cursor: textOf(frame.cursor) || undefined, limit: String(frame.limit ?? 50) };
  if (frame.action === 'list') {
    const about = textOf(frame.aboutUserId);
    const entries = memory.entries.filter((entry) => !about || entry.aboutUserId === about);
    // Negated times make newer entries the smaller keys, and the id tells apart two entries made
    // in the same millisecond.
    const page = pageOf(entries, (entry) => [-entry.createdAt, entry.id], query);
    answer({ ok: true, entries: page.items, nextCursor: page.nextCursor });
  } else if (frame.action === 'diary') {
    const page = pageOf(memory.diary, (entry) => [-entry.at], query);
    answer({ ok: true, diaryEntries: page.items, nextCursor: page.nextCursor });
  } else if (frame.action === 'delete') {
    // The index has to be checked, since splice(-1, 1) would remove the last entry. An id that is
    // already gone still gets ok, so a repeated delete does no harm.
    const index = memory.entries.findIndex((entry) => entry.id === frame.memoryId);
    if (index >= 0) memory.entries.splice(index, 1);
    answer({ ok: true });
  } else {
    answer({ ok: false, code: 'MEMORY_CMD_INVALID', error: '不认识的记忆指令' });
  }
}
