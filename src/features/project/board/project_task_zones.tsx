/*
 * Gives the three messages that stand in for tasks: the project has none, none match the filter,
 * or loading failed. They share one state zone and differ in icon, text and what can be done about
 * it.
 */
import { IconCanvas } from '../../../widgets/icons/icon_canvas';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { ContactsStateZone } from '../../../widgets/pages/contacts_state_zone';

export function NoTasks() {
  return (
    <div data-testid="task-zero">
      <ContactsStateZone
        icon={
          <IconCanvas size={26} strokeWidth={1.9}>
            <path d="M5 3h14a2 2 0 0 1 2 2v14a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2V5a2 2 0 0 1 2-2M8 7v7M12 7v4M16 7v9" />
          </IconCanvas>
        }
        title="还没有任务"
        text="点右上 ＋ 建一个，或在绑定群里 @数字同事，让它自己立项。"
        top={64}
      />
    </div>
  );
}

/** There are tasks, but none of the status that is looked for. */
export function NothingFound({ onClear }: { onClear: () => void }) {
  // The zone's one action is its retry, used here to clear the filter. `onClear` returns nothing,
  // so the async wrapper supplies a promise.
  return (
    <div data-testid="task-noresult">
      <ContactsStateZone
        icon={<KelvoLineIcon kind="search" size={26} />}
        title="当前筛选下没有任务"
        top={64}
        action="清除筛选"
        onRetry={async () => onClear()}
      />
    </div>
  );
}

/**
 * `onRetry` is handed on as it is, so the zone holds the promise of the real loading.
 */
export function TasksFailed({ onRetry }: { onRetry: () => Promise<void> }) {
  return (
    <div data-testid="task-load-fail">
      <ContactsStateZone
        failed
        icon={<KelvoLineIcon kind="alert" size={26} />}
        title="任务没有载入"
        text="网络或服务暂时不可用。重试不会丢失任何已有进展。"
        top={88}
        onRetry={onRetry}
      />
    </div>
  );
}
