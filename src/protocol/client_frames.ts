/**
 * The frames that the client sends over the live link. Each function returns the plain object to be
 * sent; what is absent is left out of it. `ts` is the moment of building, in epoch milliseconds.
 */

import { withoutAbsent } from './request_body';

/** What the server may send in a short form. */
const pushFeatures = ['cardPatch', 'channelPatch', 'recalledRange'] as const;

/** Says who is at this end; the first frame of every connection. */
export function clientIdentifyEnvelope(fields: { ts: number; memberId: string; token: string }) {
  const { ts, memberId, token } = fields;
  return { kind: 'identify', ts, memberId, token, pushFeatures } as const;
}

export function clientStateEnvelope(fields: {
  ts: number;
  foreground: boolean;
  /** Of the push service, once it is known. */
  registrationId?: string;
}) {
  const { ts, foreground, registrationId } = fields;
  return withoutAbsent({ kind: 'client.state', ts, foreground, registrationId } as const);
}

/** A command about an agent's work session; "session.result" answers it. */
export function clientSessionCmdEnvelope(fields: {
  ts: number;
  requestId: string;
  action: 'stop' | 'reset' | 'list' | 'watch' | 'unwatch';
  agentId: string;
  channelId?: string;
  /** What "reset" clears. */
  scope?: 'memory';
  /** The session scope of the channel, where it has one. */
  projectKey?: string;
}) {
  const { ts, requestId, action, agentId, channelId, scope, projectKey } = fields;
  return withoutAbsent({
    kind: 'session.cmd',
    ts,
    requestId,
    action,
    agentId,
    channelId,
    scope,
    projectKey,
  } as const);
}

export interface MsgSendMedia {
  /** The address that the upload gave. */
  url: string;
  name?: string;
  size?: number;
  mime?: string;
  w?: number;
  h?: number;
}

/** A message of the member; "msg.new" with the same client message id confirms it. */
export function clientMsgSendEnvelope(fields: {
  ts: number;
  channelId: string;
  text: string;
  mentions?: readonly string[];
  clientMsgId: string;
  /** Only for a message with media. */
  msgType?: string;
  media?: MsgSendMedia;
  replyToId?: string;
  /** The next three only for an answer to a decision. */
  batchId?: string;
  batchTotal?: number;
  decisionId?: string;
}) {
  const { media } = fields;
  return withoutAbsent({
    kind: 'msg.send',
    ts: fields.ts,
    channelId: fields.channelId,
    text: fields.text,
    mentions: fields.mentions,
    clientMsgId: fields.clientMsgId,
    msgType: fields.msgType,
    media:
      media &&
      withoutAbsent({
        url: media.url,
        name: media.name,
        size: media.size,
        mime: media.mime,
        w: media.w,
        h: media.h,
      }),
    replyToId: fields.replyToId,
    batchId: fields.batchId,
    batchTotal: fields.batchTotal,
    decisionId: fields.decisionId,
  } as const);
}

/** The member has read the channel up to `lastReadTs`. */
export function clientReadMarkEnvelope(fields: {
  ts: number;
  channelId: string;
  lastReadTs: number;
}) {
  const { ts, channelId, lastReadTs } = fields;
  return { kind: 'read.mark', ts, channelId, lastReadTs } as const;
}

/** Reads or deletes what an agent remembers; "memory.result" answers it. */
export function clientMemoryCmdEnvelope(fields: {
  ts: number;
  requestId: string;
  action: 'list' | 'diary' | 'delete';
  agentId: string;
  aboutUserId?: string;
  cursor?: string;
  limit?: number;
  memoryId?: string;
}) {
  const { ts, requestId, action, agentId, aboutUserId, cursor, limit, memoryId } = fields;
  return withoutAbsent({
    kind: 'memory.cmd',
    ts,
    requestId,
    action,
    agentId,
    aboutUserId: aboutUserId || undefined,
    cursor: cursor || undefined,
    limit,
    memoryId: memoryId || undefined,
  } as const);
}
