import { from, integer, optionalText, type RecordOf, reads, record, text } from '../core/record';
import { asText, type JsonMap } from '../core/wire_json';
import { ClientMemoryResultEnvelope } from './memory';
import * as ServerEnvelopes from './server_envelopes';

/** An envelope of a kind that this client does not know. */
export const UnknownClientEnvelope = record({
  kind: reads((): 'unknown' => 'unknown'),
  /** The kind that the server named; empty when it named none. */
  wireKind: from('kind', text()),
  ts: integer(),
  requestId: optionalText(),
});
export type UnknownClientEnvelope = RecordOf<typeof UnknownClientEnvelope>;

const envelopes = [
  ServerEnvelopes.ClientIdentifyAckEnvelope,
  ServerEnvelopes.ClientMsgNewEnvelope,
  ServerEnvelopes.ClientMsgPatchEnvelope,
  ServerEnvelopes.ClientMsgRejectedEnvelope,
  ServerEnvelopes.ClientMsgRecalledEnvelope,
  ServerEnvelopes.ClientMsgRecalledBatchEnvelope,
  ServerEnvelopes.ClientMsgPurgedEnvelope,
  ServerEnvelopes.ClientMsgUpdateEnvelope,
  ServerEnvelopes.ClientMessageUpdatedEnvelope,
  ServerEnvelopes.ClientChannelUpsertEnvelope,
  ServerEnvelopes.ClientChannelHiddenEnvelope,
  ServerEnvelopes.ClientChannelPatchEnvelope,
  ServerEnvelopes.ClientChannelMemberUpdatedEnvelope,
  ServerEnvelopes.ClientFriendUpdatedEnvelope,
  ServerEnvelopes.ClientOrgUpdatedEnvelope,
  ServerEnvelopes.ClientProjectChangedEnvelope,
  ServerEnvelopes.ClientProjectTaskStepEnvelope,
  ServerEnvelopes.ClientProjectTaskNoteEnvelope,
  ServerEnvelopes.ClientUserUpdatedEnvelope,
  ServerEnvelopes.ClientPresenceHumanEnvelope,
  ServerEnvelopes.ClientPresenceUpdateEnvelope,
  ServerEnvelopes.ClientSessionResultEnvelope,
  ServerEnvelopes.ClientSessionEventEnvelope,
  ServerEnvelopes.ClientNotifyPrefsUpdatedEnvelope,
  ServerEnvelopes.ClientDecisionUpdateEnvelope,
  ClientMemoryResultEnvelope,
] as const;

/** Whatever the server sends over the live link; `kind` tells which. */
export type KelvoEnvelope = RecordOf<(typeof envelopes)[number]> | UnknownClientEnvelope;

const readers = new Map<string, (json: unknown) => KelvoEnvelope>(
  envelopes.map(({ kind, fromJson }) => [kind, fromJson]),
);

/** Never throws: missing and ill-typed fields have their defaults. */
export function decode(json: JsonMap): KelvoEnvelope {
  const read = readers.get(asText(json.kind) ?? '') ?? UnknownClientEnvelope.fromJson;
  return read(json);
}

/** Whether the server is known to send the kind unasked; for the wording of diagnostic lines. */
export function isPlannedS2c(kind: string): boolean {
  return readers.has(kind) && kind !== ClientMemoryResultEnvelope.kind;
}
