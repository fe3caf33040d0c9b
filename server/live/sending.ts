/*
 * Turns a member's send frame into a posted message or a rejection. A repeated client message id
 * is settled first from the record of sent messages; after that come the checks, the draft built
 * from the frame, the post, and the closing of a decision that the message answers. Rejections and
 * repeats are pushed to the sender alone. The frame is untrusted input, so its fields are read
 * through the value helpers and unfit ones are dropped.
 */
import { type Body, intOf, mapOf, textOf, textsOf } from '../core/request_values';
import type { Channel } from '../world/channel';
import { closeDecision } from '../world/decisions';
import { type Draft, type Media, quoteOf } from '../world/message';
import { post } from '../world/posting';
import type { User } from '../world/user';
import type { World } from '../world/world';
import type { LiveContext } from './socket_calls';

const MAX_CODE_POINTS = 80_000;
const MEDIA_TYPES = ['image', 'file'];

interface Refusal {
  readonly code: string;
  readonly reason: string;
}

/** A member's "msg.send": posted once, however often the same client message id arrives. */
export function sendMessage({ world, faults }: LiveContext, member: User, frame: Body): void {
  const channelId = textOf(frame.channelId);
  const clientMsgId = textOf(frame.clientMsgId);
  // The member id is part of the key, so two members may use the same client id. This comes before
  // the checks: a message once posted is confirmed again even if the group has been dissolved
  // since.
  const sent = world.sentByMember.get(`${member.id}|${clientMsgId}`);
  if (sent) {
    world.push([member.id], 'msg.new', { channelId, message: sent, clientMsgId });
    return;
  }
  const channel = world.channels.get(channelId);
  const refusal = faults.refuseMessages ?? refusalOf(world, channel, member, textOf(frame.text));
  // refusalOf already refuses a missing channel; testing it here as well tells the compiler that
  // it exists below.
  if (refusal || !channel) {
    world.push([member.id], 'msg.rejected', { channelId, clientMsgId, ...refusal });
    return;
  }
  const decision = world.decisions.get(textOf(frame.decisionId));
  // Looked up within this channel, so an id from another conversation yields no quote.
  const replyTo = channel.messages.find((message) => message.id === frame.replyToId);
  const draft = draftOf(frame, channel);
  const message = post(
    world,
    channel,
    member,
    { ...draft, replyTo: replyTo && quoteOf(replyTo, decision?.ask) },
    clientMsgId,
  );
  // Messages without a client id are not recorded; otherwise all of a member's would share one key
  // and the second would pass for a repeat.
  if (clientMsgId) world.sentByMember.set(`${member.id}|${clientMsgId}`, message);
  // Closed after the post, and just by the member it was put to; anybody else's message leaves it
  // open.
  if (decision?.memberId === member.id) closeDecision(world, decision, 'answered');
}

function refusalOf(
  world: World,
  channel: Channel | undefined,
  member: User,
  text: string,
): Refusal | undefined {
  // Covers an unknown channel too, so the checks below can rely on having one.
  if (!channel?.members.has(member.id)) {
    return { code: 'CHANNEL_NOT_FOUND', reason: '你已不在这个会话里' };
  }
  if (channel.status === 'dissolved') {
    return { code: 'CHANNEL_DISSOLVED', reason: '该群聊已解散，无法发送消息' };
  }
  if (world.users.get(channel.peerOf(member.id) ?? '')?.deactivated) {
    return { code: 'AGENT_DEACTIVATED', reason: '该 Agent 已被注销，无法发送消息' };
  }
  // length counts UTF-16 units and is never below the number of code points, so the costly spread
  // runs for long texts alone. 50,000 emoji of two units each have length 100,000 but count as
  // 50,000 and pass.
  if (text.length > MAX_CODE_POINTS && [...text].length > MAX_CODE_POINTS) {
    return { code: 'MESSAGE_TOO_LONG', reason: '消息太长，最多 8 万字' };
  }
  return undefined;
}

function draftOf(frame: Body, channel: Channel): Draft {
  const msgType = textOf(frame.msgType);
  // Mentions of people outside the channel are dropped silently; the message itself still goes
  // out.
  const mentions = textsOf(frame.mentions).filter((id) => id === 'all' || channel.members.has(id));
  // Spreading false adds no key, so a plain text carries neither mentions nor media, and a type
  // other than image or file is ignored along with its media.
  return {
    text: textOf(frame.text),
    ...(mentions.length > 0 && { mentions }),
    ...(MEDIA_TYPES.includes(msgType) && { msgType, media: mediaOf(mapOf(frame.media)) }),
    projectKey: channel.projectKey,
  };
}

function mediaOf(media: Body): Media {
  return {
    url: textOf(media.url),
    name: textOf(media.name) || undefined,
    size: intOf(media.size),
    mime: textOf(media.mime) || undefined,
    w: intOf(media.w),
    h: intOf(media.h),
  };
}
