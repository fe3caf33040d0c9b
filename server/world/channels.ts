/*
 * Looks up the direct chat of two members by scanning the channels, and creates, joins and stores
 * one when the scan finds none.
 */
import { Channel } from './channel';
import { showRow } from './channel_summary';
import type { World } from './world';

export function findDirectChannel(world: World, userId: string, peerId: string) {
  for (const channel of world.channels.values()) {
    // A group has no peer, so it cannot match even when both are in it.
    if (channel.members.has(userId) && channel.peerOf(userId) === peerId) return channel;
  }
  return undefined;
}

/** The direct chat of two members; it begins when one of them first opens it. */
export function directChannel(world: World, userId: string, peerId: string): Channel {
  const known = findDirectChannel(world, userId, peerId);
  if (known) return known;
  const now = Date.now();
  const channel = new Channel(world.ids.next('ch'), 'dm', '', userId, now);
  channel.join(userId);
  channel.join(peerId);
  world.channels.set(channel.id, channel);
  // Only the opener's devices are told here.
  showRow(world, channel, userId);
  return channel;
}
