import {
  integer,
  optionalMap,
  optionalTextList,
  type RecordOf,
  reads,
  record,
} from '../core/record';
import { asMap, asText, type JsonMap } from '../core/wire_json';

/** What changed on a mission card between two versions. */
export const MissionCardPatch = record({
  /** The card version that the patch applies to. */
  baseVersion: integer(),
  /** Top-level values of the card to overwrite. */
  header: optionalMap(),
  /** New and changed task rows. */
  rows: reads((value): readonly unknown[] | undefined =>
    Array.isArray(value) ? value : undefined,
  ),
  removedTaskIds: optionalTextList(),
  /** The ids of all tasks after the patch. */
  order: optionalTextList(),
});
export type MissionCardPatch = RecordOf<typeof MissionCardPatch>;

const headerNeverSets = new Set(['missionId', 'projectId', 'tasks', 'version']);

/**
 * The stored payload `card` with the patch merged in. Nothing when the two don't fit together, so
 * that the caller fetches the whole card again: no card is ever half merged.
 */
export function applyMissionCardPatch(
  patch: MissionCardPatch,
  card: JsonMap,
  newVersion: number,
): JsonMap | undefined {
  const current = taskRows(card.tasks);
  const changed = taskRows(patch.rows ?? []);
  if (!current || !changed) return undefined;

  const changes = new Map(changed.map((row) => [row.taskId, row]));
  const removed = new Set(patch.removedTaskIds);
  const merged: TaskRow[] = [];
  for (const task of current) {
    if (removed.has(task.taskId)) continue;
    merged.push(changes.get(task.taskId) ?? task);
    changes.delete(task.taskId);
  }
  for (const row of changes.values()) if (!removed.has(row.taskId)) merged.push(row);

  const tasks = patch.order ? arrange(merged, patch.order) : merged;
  if (!tasks) return undefined;
  const header = Object.entries(patch.header ?? {}).filter(([key]) => !headerNeverSets.has(key));
  return { ...card, ...Object.fromEntries(header), tasks, version: newVersion };
}

type TaskRow = JsonMap & { readonly taskId: string };

/** Every element as a task row; nothing when one of them is none. */
function taskRows(value: unknown): TaskRow[] | undefined {
  if (!Array.isArray(value)) return undefined;
  const rows: TaskRow[] = [];
  for (const item of value) {
    const row = asMap(item);
    const taskId = asText(row?.taskId);
    if (taskId === undefined) return undefined;
    rows.push({ ...row, taskId });
  }
  return rows;
}

/** The rows in the order of `ids`; nothing unless each id names one row and no row is left. */
function arrange(rows: readonly TaskRow[], ids: readonly string[]): TaskRow[] | undefined {
  if (ids.length !== rows.length) return undefined;
  const left = new Map(rows.map((row) => [row.taskId, row]));
  const arranged: TaskRow[] = [];
  for (const id of ids) {
    const row = left.get(id);
    if (!row) return undefined;
    left.delete(id);
    arranged.push(row);
  }
  return arranged;
}
