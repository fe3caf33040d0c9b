import { Random } from '../core/random';
import type { World } from '../world/world';

const HOUR = 3600_000;

/** Pinned in this order from the top. */
const PINNED = ['ch_usr_demo_agent_aqi', 'ch_product', 'ch_usr_demo_usr_demo2'];
const MUTED = ['ch_company', 'ch_badminton', 'ch_lunch', 'ch_client_3', 'ch_client_5'];
const HIDDEN = ['ch_client_8'];

/** What both accounts have made of their lists: most is read, some waits, a few rows stand out. */
export function seedListState(world: World): void {
  const random = new Random('list');
  for (const channel of world.channels.values()) {
    for (const userId of world.accounts.keys()) {
      const membership = channel.members.get(userId);
      if (!membership) continue;
      const unread = random.chance(0.2) ? random.between(1, 14) : 0;
      membership.lastReadSeq = channel.messages.length - unread;
    }
  }
  const mine = (channelId: string) => world.channels.get(channelId)?.membershipOf('usr_demo');
  for (const [index, id] of PINNED.entries()) {
    const membership = mine(id);
    if (membership) membership.pinnedAt = Date.now() - (index + 1) * HOUR;
  }
  for (const id of MUTED) {
    const membership = mine(id);
    if (membership) membership.muted = true;
  }
  for (const id of HIDDEN) {
    const membership = mine(id);
    if (membership) membership.hidden = true;
  }
  const marked = mine('ch_usr_demo_usr_shen');
  if (marked) marked.markedUnread = true;
  const busy = world.channels.get('ch_company');
  const busyMember = mine('ch_company');
  if (busy && busyMember) busyMember.lastReadSeq = busy.messages.length - 180;
  const closed = world.channels.get('ch_closed');
  if (closed) closed.status = 'dissolved';
}
