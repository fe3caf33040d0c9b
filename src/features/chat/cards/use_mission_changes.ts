import { useState } from 'react';
import { MissionCardPayload } from '../../../protocol/card_payloads';
import * as ProjectSwarmRule from '../../../widgets/cards/project_swarm_rule';
import { changesBetween, noChanges, visibleRows } from './chat_mission_rows';

/** A mission's card, and what its newest version changed while the member looked on. */
export function useMissionChanges(json: unknown) {
  const [seen, setSeen] = useState(() => {
    const card = MissionCardPayload.fromJson(json);
    return { json, card, changes: noChanges, noted: withNotes(card, new Set()) };
  });
  if (json !== seen.json) {
    const card = MissionCardPayload.fromJson(json);
    const isNewer = card.version > seen.card.version;
    const changes = isNewer ? changesBetween(seen.card, card) : seen.changes;
    setSeen({ json, card, changes, noted: withNotes(card, seen.noted) });
  }
  const onNoteGone = (taskId: string) =>
    setSeen((seen) => ({ ...seen, noted: withNotes(seen.card, without(seen.noted, taskId)) }));
  return { ...seen, onNoteGone };
}

/** The tasks with a note below them; one that has no reason for it any more keeps the room until it has left. */
function withNotes(card: MissionCardPayload, before: ReadonlySet<string>): ReadonlySet<string> {
  const noted = visibleRows(card.tasks).filter(
    ({ taskId, status, queueReason }) =>
      before.has(taskId) || ProjectSwarmRule.queueReasonFor(status, queueReason) !== undefined,
  );
  return new Set(noted.map(({ taskId }) => taskId));
}

function without(ids: ReadonlySet<string>, gone: string): ReadonlySet<string> {
  return new Set([...ids].filter((id) => id !== gone));
}
