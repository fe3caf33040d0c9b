import { PopScale } from '../../../motion/pop_scale';
import type { ProjectTaskCounts } from '../../../protocol/project_task_counts';
import { PersonAvatar } from '../../../widgets/chat_row/person_avatar';
import { KelvoTag } from '../../../widgets/controls/tag';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { usePresenceDot } from '../../contacts/rows/presence_dot';
import { useWasAbsent } from '../cards/use_was_absent';
import type { ProjectPerson } from '../people/project_people';
import { FoldButton } from './fold_button';
import styles from './group_head.module.css';
import * as ProjectGroupText from './project_group_text';

/** Who is to do the tasks below, and how much that is. */
export function GroupHead({
  assignee,
  counts,
  unfolded,
  divided,
  onToggle,
}: {
  /** Absent over the tasks of nobody. */
  assignee: ProjectPerson | undefined;
  counts: ProjectTaskCounts;
  /** The tasks that have ended are shown. */
  unfolded: boolean;
  /** A line stands above it. */
  divided: boolean;
  /** Absent where the tasks that have ended are the ones looked for. */
  onToggle?: () => void;
}) {
  const { id = '', name = '未指派', isAgent = false } = assignee ?? {};
  const alertCount = assignee ? counts.alert : 0;
  const alertArrives = useWasAbsent(alertCount > 0);
  const load = ProjectGroupText.load(counts);
  const ended = ProjectGroupText.ended(counts);
  const spoken = [
    name,
    isAgent && 'Agent',
    alertCount > 0 && ProjectGroupText.alerts(alertCount),
    load,
  ];
  return (
    <div className={styles.head} data-divided={divided || undefined}>
      {assignee ? <Picture assignee={assignee} /> : <Nobody />}
      <h3 className={styles.texts} aria-label={spoken.filter(Boolean).join('，')}>
        <span className={styles.first}>
          <span className={styles.name} data-nobody={!assignee || undefined}>
            {name}
          </span>
          {isAgent && <KelvoTag label="Agent" />}
          {alertCount > 0 && (
            <PopScale play={alertArrives} className={styles.alerts}>
              <KelvoLineIcon kind="triangleAlert" size={12} />
              {ProjectGroupText.alerts(alertCount)}
            </PopScale>
          )}
        </span>
        <span className={styles.load}>{load}</span>
      </h3>
      {ended && onToggle && (
        <div className={styles.fold}>
          <FoldButton
            label={ended}
            open={unfolded}
            onToggle={onToggle}
            data-testid={`task-gfold-${id}`}
          />
        </div>
      )}
    </div>
  );
}

function Picture({ assignee: { id, name, isAgent, avatarUrl } }: { assignee: ProjectPerson }) {
  const presence = usePresenceDot(id, isAgent);
  const dot = presence === (isAgent ? 'busy' : 'on') ? presence : 'none';
  return (
    <PersonAvatar
      person={{ id, name, avatar: avatarUrl, isAgent }}
      size={32}
      glyphSize={13}
      dot={dot}
      dotSize={10}
      className={styles.picture}
    />
  );
}

function Nobody() {
  return (
    <span className={styles.nobody}>
      <KelvoLineIcon kind="user" size={16} />
    </span>
  );
}
