/*
 * Draws one radio row with avatar, name, a tag for agents, an optional load line and the check
 * mark. It keeps no state: the list says whether it is chosen, and a tap goes back through
 * `onClick`.
 */
import { ArriveFade } from '../../../motion/arrive_fade';
import { Pressable } from '../../../motion/pressable';
import type { AssigneeLoad } from '../../../protocol/project_assignee_load';
import * as ChatCardChrome from '../../../widgets/cards/chat_card_chrome';
import { KelvoTag } from '../../../widgets/controls/tag';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import type { ProjectPerson } from '../people/project_people';
import * as ProjectTodayText from '../rules/project_today_text';
import styles from './assignee_list.module.css';

/**
 * Both the visible name and the spoken label of the row for nobody.
 */
export const noAssignee = '暂不指派';

/** One of those whom a task can be given to, or nobody. */
export function AssigneeRow({
  person,
  hasLoad = false,
  load,
  isChosen,
  onClick,
}: {
  /**
   * Without one, this is the row for nobody, with a plain icon in place of the avatar.
   */
  person?: ProjectPerson;
  /** Keeps a line for `load`, which may arrive later. */
  hasLoad?: boolean;
  /**
   * Ignored unless `hasLoad` is set.
   */
  load?: AssigneeLoad;
  isChosen: boolean;
  onClick: () => void;
}) {
  const { id = '', name = noAssignee, isAgent = false, avatarUrl } = person ?? {};
  // Goes into the spoken label as well. While it is undefined the label's filter drops it: an
  // agent named 小满 reads '小满，Agent' at first, and the line is added after another '，' once the
  // load is there.
  const loadLine = hasLoad && load ? ProjectTodayText.loadLine(load) : undefined;
  return (
    <Pressable
      kind="chrome"
      delayed
      className={styles.row}
      role="radio"
      aria-checked={isChosen}
      aria-label={[name, isAgent && 'Agent', loadLine].filter(Boolean).join('，')}
      data-testid={`assignee:${id}`}
      onClick={onClick}
    >
      {person ? (
        <ChatCardChrome.Avatar
          id={id}
          name={name}
          size={32}
          explicitType={isAgent ? 'agent' : 'user'}
          avatarUrl={avatarUrl}
        />
      ) : (
        <span className={styles.nobody}>
          <KelvoLineIcon kind="user" size={16} />
        </span>
      )}
      <span className={styles.words}>
        <span className={styles.name}>
          <span>{name}</span>
          {isAgent && <KelvoTag label="Agent" />}
        </span>
        {hasLoad && (
          <span className={styles.load}>
            {loadLine && (
              <ArriveFade className={styles.loadText}>
                <span data-testid={`assignee-load:${id}`}>{loadLine}</span>
              </ArriveFade>
            )}
          </span>
        )}
      </span>
      <span className={styles.check}>{isChosen && <KelvoLineIcon kind="check" size={20} />}</span>
    </Pressable>
  );
}
