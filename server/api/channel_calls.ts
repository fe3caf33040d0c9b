/*
 * Serves one member's conversation list and the changes made to single conversations. Paged and
 * batch answers both go through `summariesFor`, so a conversation has the same shape in either. A
 * route with a channel id in its path first resolves it together with the caller's id, directly or
 * through `activeGroup`, then changes the channel in place and announces the change with
 * `world.push`, `showRow` or `postNote`. Where membership or status changes, the order of these
 * steps decides who is told and which state the note is posted in.
 */
import type { FastifyInstance } from 'fastify';
import { ApiError, forbidden, invalid } from '../core/api_error';
import { pageOf } from '../core/page';
import { type Call, idsOf, textOf } from '../core/request_values';
import type { Channel } from '../world/channel';
import {
  channelSummary,
  listedChannels,
  listPosition,
  showRow,
  unreadBadge,
} from '../world/channel_summary';
import { postNote } from '../world/posting';
import type { ServerContext } from './context';

const MOSAIC_SIZE = 9;

/** The conversation list and what a member does with single conversations in it. */
export function channelCalls(app: FastifyInstance, { world }: ServerContext): void {
  const summariesFor = (memberId: string, channels: readonly Channel[]) =>
    channels.map((channel) => channelSummary(world, channel, memberId));

  app.get<Call>('/api/channels', async ({ query, member }) => {
    // Without a `type` the whole list passes; a type that no channel has gives an empty page, not
    // an error.
    const channels = listedChannels(world, member.id).filter(
      (channel) => !query.type || channel.channelType === query.type,
    );
    const page = pageOf(channels, (channel) => listPosition(channel, member.id), query);
    return { channels: summariesFor(member.id, page.items), nextCursor: page.nextCursor };
  });

  app.get('/api/channels/badge', async ({ member }) => unreadBadge(world, member.id));

  app.get<Call>('/api/channels/batch', async ({ query, member }) => {
    const ids = idsOf(query.ids);
    // An unknown id and a channel that the member is not in both become an empty array, which
    // `flatMap` drops, so both end up under `missing` and the answer does not tell them apart.
    // Asking for a, b and c while being in a and c gives channels a and c and `missing` b.
    const channels = ids.flatMap((id) => {
      const channel = world.channels.get(id);
      return channel?.members.has(member.id) ? [channel] : [];
    });
    const found = new Set(channels.map((channel) => channel.id));
    return {
      channels: summariesFor(member.id, channels),
      missing: ids.filter((id) => !found.has(id)),
    };
  });

  app.get<Call>('/api/channels/mosaic', async ({ query, member }) =>
    Object.fromEntries(
      idsOf(query.ids).flatMap((id) => {
        const channel = world.channels.get(id);
        // Unlike the batch call, this one leaves such ids out without naming them, so a client has
        // to expect absent keys.
        if (!channel?.members.has(member.id)) return [];
        // Cuts the list to the first nine members while `memberCount` keeps the full size: a group
        // of 12 gives 9 entries and the count 12.
        const members = [...channel.members.keys()].slice(0, MOSAIC_SIZE).map((userId) => {
          const user = world.user(userId);
          const { name: displayName, avatar, memberType } = user;
          return { id: userId, displayName, avatar, memberType };
        });
        return [[id, { members, memberCount: channel.members.size }]];
      }),
    ),
  );

  app.post<Call<'channelId'>>('/api/channels/:channelId/hide', async ({ params, member }) => {
    const channel = world.channel(params.channelId, member.id);
    // Hiding is stored on the membership, so the other members keep the conversation in their
    // lists, and the event goes to this member alone.
    channel.membershipOf(member.id).hidden = true;
    world.push([member.id], 'channel.hidden', { channelId: channel.id });
    return {};
  });

  app.post<Call<'channelId'>>('/api/channels/:channelId/mute', async ({ params, body, member }) => {
    const channel = world.channel(params.channelId, member.id);
    // Only a literal `true` mutes; a missing value, 1 or the string "true" unmutes.
    channel.membershipOf(member.id).muted = body.muted === true;
    showRow(world, channel, member.id);
    return {};
  });

  app.post<Call<'channelId'>>('/api/channels/:channelId/pin', async ({ params, body, member }) => {
    const channel = world.channel(params.channelId, member.id);
    // Stores the time of pinning instead of a flag, so pinning again renews it. Anything but a
    // literal `true` unpins.
    channel.membershipOf(member.id).pinnedAt = body.pinned === true ? Date.now() : undefined;
    showRow(world, channel, member.id);
    return {};
  });

  const groupInfo = ({ id, name, announcement, announcementTs }: Channel) => ({
    channel: { id, name, announcement, announcementTs },
  });

  /** A group that can still be changed by this member. */
  function activeGroup(channelId: string, memberId: string): Channel {
    const channel = world.channel(channelId, memberId);
    if (channel.channelType !== 'group') throw invalid('私聊不支持此操作');
    if (channel.status === 'dissolved') {
      throw new ApiError(409, 'CHANNEL_DISSOLVED', '该群聊已解散');
    }
    return channel;
  }

  app.patch<Call<'channelId'>>('/api/channels/:channelId', async ({ params, body, member }) => {
    const channel = activeGroup(params.channelId, member.id);
    // Trimmed before the check, so a name of nothing but spaces is refused. Renaming is open to
    // each member of the group, while the announcement is kept for its creator.
    const name = textOf(body.name).trim();
    if (!name) throw invalid('群名不能为空');
    channel.name = name;
    world.push(channel.members.keys(), 'channel.patch', { channelId: channel.id, name });
    postNote(world, channel, member, `${member.name} 将群名改为「${name}」`);
    return groupInfo(channel);
  });

  app.post<Call<'channelId'>>(
    '/api/channels/:channelId/announcement',
    async ({ params, body, member }) => {
      const channel = activeGroup(params.channelId, member.id);
      if (channel.creatorId !== member.id) throw forbidden('只有群主可以修改群公告');
      // An empty text is accepted and clears the announcement. The time is still renewed and the
      // patch still sent, but no note is posted.
      channel.announcement = textOf(body.text);
      channel.announcementTs = Date.now();
      const { id: channelId, announcement, announcementTs } = channel;
      world.push(channel.members.keys(), 'channel.patch', {
        channelId,
        announcement,
        announcementTs,
      });
      if (announcement) postNote(world, channel, member, `${member.name} 更新了群公告`);
      return groupInfo(channel);
    },
  );

  app.post<Call<'channelId'>>('/api/channels/:channelId/leave', async ({ params, member }) => {
    // Does not use `activeGroup`, because a dissolved group can still be left. Its creator too may
    // go then, having been held back while it was active.
    const channel = world.channel(params.channelId, member.id);
    if (channel.channelType !== 'group') throw invalid('私聊不支持此操作');
    if (channel.creatorId === member.id && channel.status === 'active') {
      throw forbidden('群主不能退出群聊，可以解散它');
    }
    // Copied before the removal so that the leaver is among the recipients, while `memberCount` is
    // read after it: in a group of 5, five members hear that 4 remain.
    const everyone = [...channel.members.keys()];
    channel.members.delete(member.id);
    world.push(everyone, 'channel.member.updated', {
      channelId: channel.id,
      action: 'left',
      userIds: [member.id],
      memberCount: channel.members.size,
    });
    if (channel.status === 'active') postNote(world, channel, member, `${member.name} 退出了群聊`);
    return {};
  });

  app.post<Call<'channelId'>>('/api/channels/:channelId/dissolve', async ({ params, member }) => {
    const channel = activeGroup(params.channelId, member.id);
    if (channel.creatorId !== member.id) throw forbidden('只有群主可以解散群聊');
    // Posted while the group is still active, in line with leaving, which posts no note once the
    // group is dissolved.
    postNote(world, channel, member, `${member.name} 解散了群聊`);
    channel.status = 'dissolved';
    world.push(channel.members.keys(), 'channel.member.updated', {
      channelId: channel.id,
      action: 'dissolved',
      userIds: [],
      memberCount: channel.members.size,
    });
    // Dissolving keeps the members, so each of them gets the row again, built from their own
    // membership.
    for (const memberId of channel.members.keys()) showRow(world, channel, memberId);
    return {};
  });
}
