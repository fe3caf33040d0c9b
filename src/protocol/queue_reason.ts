import { asText } from '../core/wire_json';

/** Why a task waits in the queue. */
export type QueueReason = 'busy' | 'exclusive_ahead' | 'host_full';

/** A word that is not known reads as "busy". */
export function queueReasonFromJson(value: unknown): QueueReason | undefined {
  const word = asText(value);
  if (word === undefined) return undefined;
  return word === 'exclusive_ahead' || word === 'host_full' ? word : 'busy';
}
