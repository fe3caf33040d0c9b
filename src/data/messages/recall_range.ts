import type { Message } from '../../protocol/message';
import type { ClientMsgRecalledRange } from '../../protocol/server_envelopes';

/** Whether a recall of `range` at the time `at` takes this message back; both ends count as places. */
export function isInRecallRange(message: Message, range: ClientMsgRecalledRange, at: number) {
  const { fromTs, fromSeq, toTs, toSeq, projectKey } = range;
  if (message.status === 'recalled' || message.projectKey !== projectKey) return false;
  if (message.ts > at || !isAfter(message, fromTs, fromSeq)) return false;
  return toTs === undefined || toSeq === undefined || !isAfter(message, toTs, toSeq);
}

function isAfter(message: Message, ts: number, seq: number): boolean {
  return message.ts > ts || (message.ts === ts && message.orderSeq > seq);
}
