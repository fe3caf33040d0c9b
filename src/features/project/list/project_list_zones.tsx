/*
 * Supplies what the project list shows while it has no rows: an empty state, a failure with a
 * retry, and a skeleton during loading. The first two fill the same kind of zone and share the
 * test id of its button, which creates a project in one and loads again in the other.
 */
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { KelvoTabIcon } from '../../../widgets/icons/tab_icon';
import { ContactsStateZone } from '../../../widgets/pages/contacts_state_zone';
import styles from './project_list_page.module.css';

export function NoProjects({ onCreate }: { onCreate: () => Promise<void> }) {
  return (
    <ContactsStateZone
      icon={<KelvoTabIcon kind="project" size={28} />}
      title="把人和数字同事放进同一个项目"
      top={96}
      action="创建第一个项目…"
      data-testid="project-list-empty"
      retryTestId="project-list-zone-action"
      // The form that it opens is no work to wait for.
      onRetry={async () => void onCreate()}
    />
  );
}

export function ProjectListFailed({ onRetry }: { onRetry: () => Promise<unknown> }) {
  return (
    <ContactsStateZone
      failed
      icon={<KelvoLineIcon kind="alert" size={26} />}
      title="项目列表没有载入"
      text="网络或服务暂时不可用，没能取回你能看到的项目。已有项目和任务不受影响。"
      top={56}
      busyAction="重试中…"
      data-testid="project-list-fail"
      retryTestId="project-list-zone-action"
      onRetry={onRetry}
    />
  );
}

export function ProjectListSkeleton() {
  // The remainders vary the bar widths but give the same ones at each render: for i = 3 they are
  // 40 + 16 = 56% and 30 + 8 = 38%.
  return (
    <div role="status" aria-label="正在载入项目列表…">
      {[0, 1, 2, 3, 4, 5].map((i) => (
        <div key={i} className={styles.bone}>
          <i className={styles.boneTile} />
          <i style={{ width: `${40 + ((17 * i) % 35)}%` }} />
          <i style={{ width: `${30 + ((11 * i) % 25)}%` }} />
        </div>
      ))}
    </div>
  );
}
