import { asMap } from '../core/wire_json';
import {
  ApprovalCardPayload,
  type KelvoCardPayload,
  MissionCardPayload,
  ProjectTaskCardPayload,
  SystemEventPayload,
} from './card_payloads';

/** The card of a message with `msgType`; nothing when it has none. */
export function parse(msgType: string, payload: unknown): KelvoCardPayload | undefined {
  if (!asMap(payload)) return undefined;
  switch (msgType) {
    case 'approvalCard':
      return ApprovalCardPayload.fromJson(payload);
    case 'projectTaskCard':
      return ProjectTaskCardPayload.fromJson(payload);
    case 'missionCard':
      return MissionCardPayload.fromJson(payload);
    case 'system':
      return SystemEventPayload.fromJson(payload);
    default:
      return undefined;
  }
}
