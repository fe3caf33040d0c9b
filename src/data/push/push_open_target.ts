import { asMap, asText, type JsonMap } from '../../core/wire_json';

/** What a tapped notification is about: a project, with a task where one is meant, or a chat. */
export interface PushOpenTarget {
  readonly projectId?: string;
  readonly taskId?: string;
  readonly channelId?: string;
}

/** The target that a notification event of the push service names, if it names one. */
export function openTargetFromEvent(event: unknown): PushOpenTarget | undefined {
  const extras = asMap(asMap(event)?.extras);
  if (!extras) return undefined;
  const layers = [extras, customPairs(extras['cn.jpush.android.EXTRA'])];
  const read = (key: string) => layers.map((layer) => asText(layer[key])).find(Boolean);

  const projectId = read('projectId');
  if (read('kind') === 'needs' && projectId) return { projectId, taskId: read('taskId') };
  const channelId = read('channelId');
  return channelId ? { channelId } : undefined;
}

export function sameTarget(a: PushOpenTarget, b: PushOpenTarget | undefined): boolean {
  return a.projectId === b?.projectId && a.taskId === b?.taskId && a.channelId === b?.channelId;
}

/** The number under which the notification lies in the device's tray. */
export function androidNotificationIdFromEvent(event: unknown): number | undefined {
  const id = asMap(asMap(event)?.extras)?.['cn.jpush.android.NOTIFICATION_ID'];
  if (typeof id === 'string') return /^-?\d+$/.test(id) ? Number(id) : undefined;
  return Number.isInteger(id) ? (id as number) : undefined;
}

/** What our server attached to the notification: a map, or the JSON text of one. */
function customPairs(value: unknown): JsonMap {
  if (typeof value !== 'string') return asMap(value) ?? {};
  try {
    return asMap(JSON.parse(value)) ?? {};
  } catch {
    return {};
  }
}
