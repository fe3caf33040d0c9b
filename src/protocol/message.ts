import { asFileName } from '../core/file_name';
import {
  integer,
  optional,
  optionalInteger,
  optionalText,
  optionalTextList,
  type RecordOf,
  raw,
  reads,
  record,
  text,
} from '../core/record';
import { asText } from '../core/wire_json';

export const MessageReplyTo = record({
  id: text(),
  senderName: text(),
  /** The text in short, or the name of the file. */
  preview: reads((preview) => asFileName(preview) ?? ''),
  msgType: text('text'),
  /** The question, when the reply answers a decision. */
  decisionAsk: reads((value) => {
    const ask = asText(value);
    return ask?.trim() ? ask : undefined;
  }),
});
export type MessageReplyTo = RecordOf<typeof MessageReplyTo>;

export const AttachmentMediaMeta = record({
  /** "music" or "instrumental" for audio that is shown as a music card. */
  role: text(),
  lyrics: optionalText(),
});
export type AttachmentMediaMeta = RecordOf<typeof AttachmentMediaMeta>;

export const MessageMedia = record({
  url: text(),
  name: reads(asFileName),
  size: optionalInteger(),
  mime: optionalText(),
  w: optionalInteger(),
  h: optionalInteger(),
  mediaMeta: optional(AttachmentMediaMeta),
});
export type MessageMedia = RecordOf<typeof MessageMedia>;

export const Message = record({
  id: text(),
  channelId: text(),
  senderId: text(),
  senderName: text(),
  /** "human" or "agent". */
  senderType: text('human'),
  /** "text", "image", "file", "system", "approvalCard", "projectTaskCard" or "missionCard". */
  msgType: text('text'),
  /** What has been received so far, while an agent is still writing. */
  text: text(),
  mentions: optionalTextList(),
  /** Read by `CardPayloadParser` according to `msgType`. */
  cardPayload: raw(),
  media: optional(MessageMedia),
  replyTo: optional(MessageReplyTo),
  ts: integer(),
  /** The server's sequence of the message; 0 while the server does not know it. */
  orderSeq: integer(),
  /** "streaming", "done" or "recalled". */
  status: text('done'),
  recalledAt: optionalInteger(),
  projectKey: optionalText(),
});
export type Message = RecordOf<typeof Message>;

export const MessageCardView = record({
  cardPayload: raw(),
  version: integer(),
});
export type MessageCardView = RecordOf<typeof MessageCardView>;
