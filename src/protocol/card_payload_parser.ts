import { asMap } from '../core/wire_json';
import { cardRecords, type KelvoCardPayload } from './card_payloads';

export function isCardType(msgType: string): msgType is KelvoCardPayload['cardType'] {
  return Object.hasOwn(cardRecords, msgType);
}

/** The card of a message with `msgType`; nothing when it has none. */
export function parse(msgType: string, payload: unknown): KelvoCardPayload | undefined {
  if (!isCardType(msgType) || !asMap(payload)) return undefined;
  return cardRecords[msgType].fromJson(payload);
}
