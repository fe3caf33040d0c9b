/** One chat message, exactly as it goes over the wire. */
export interface Message {
  readonly id: string;
  readonly channelId: string;
  readonly senderId: string;
  readonly senderName: string;
  readonly senderType: 'human' | 'agent';
  readonly msgType: string;
  text: string;
  readonly mentions?: readonly string[];
  cardPayload?: CardPayload;
  readonly media?: Media;
  readonly replyTo?: ReplyTo;
  readonly ts: number;
  readonly orderSeq: number;
  status: 'streaming' | 'done' | 'recalled';
  recalledAt?: number;
  /** The project that a direct chat with an agent was set to; absent in the plain chat. */
  readonly projectKey?: string;
}

export type CardPayload = Readonly<Record<string, unknown>>;

export interface Media {
  readonly url: string;
  readonly name?: string;
  readonly size?: number;
  readonly mime?: string;
  readonly w?: number;
  readonly h?: number;
  readonly mediaMeta?: { readonly role: 'music' | 'instrumental'; readonly lyrics?: string };
}

export interface ReplyTo {
  readonly id: string;
  readonly senderName: string;
  readonly preview: string;
  readonly msgType: string;
  readonly decisionAsk?: string;
}

/** What whoever posts a message decides; the channel adds its id, time and order. */
export interface Draft {
  readonly msgType?: string;
  readonly text?: string;
  readonly mentions?: readonly string[];
  readonly cardPayload?: CardPayload;
  readonly media?: Media;
  readonly replyTo?: ReplyTo;
  readonly status?: 'streaming' | 'done';
  readonly projectKey?: string;
}

/** The short form of a message that a reply to it shows. */
export function quoteOf(message: Message, decisionAsk?: string): ReplyTo {
  return {
    id: message.id,
    senderName: message.senderName,
    preview: previewOf(message),
    msgType: message.msgType,
    ...(decisionAsk && { decisionAsk }),
  };
}

function previewOf(message: Message): string {
  if (message.status === 'recalled') return '';
  if (message.msgType === 'image') return '[图片]';
  if (message.msgType === 'file') return `[文件] ${message.media?.name ?? ''}`.trim();
  return [...message.text.slice(0, 80)].slice(0, 40).join('');
}

/** A recalled message keeps its text for its own sender, who may edit it again. */
export function messageFor(viewerId: string, message: Message): Message {
  if (message.status !== 'recalled' || message.senderId === viewerId) return message;
  const { media, cardPayload, ...rest } = message;
  return { ...rest, text: '' };
}
