/** A question that an agent put to one member inside a chat. */
export interface Decision {
  readonly id: string;
  readonly channelId: string;
  readonly projectKey?: string;
  readonly messageId: string;
  readonly idx: number;
  readonly askerId: string;
  readonly askerName: string;
  /** The member who is to decide. */
  readonly memberId: string;
  readonly ask: string;
  readonly options?: readonly string[];
  readonly recommended?: number;
  state: 'open' | 'answered' | 'dismissed' | 'withdrawn';
  readonly createdAt: number;
  closedAt?: number;
}
