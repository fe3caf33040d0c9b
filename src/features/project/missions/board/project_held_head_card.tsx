import type { ReactNode } from 'react';
import { Pressable } from '../../../../motion/pressable';
import type { ProjectMissionLaneHeld } from '../../../../protocol/project_lane';
import * as ChatCardChrome from '../../../../widgets/cards/chat_card_chrome';
import { useElapsed } from '../../clock/use_elapsed';
import * as ProjectHoldText from '../../rules/project_hold_text';
import styles from './project_held_head_card.module.css';

/** A done task that keeps others waiting, as the head of its mission tells of it. */
export function ProjectHeldHeadCard({
  held: { taskId, title, since },
  releaserName,
  releaseButton,
  onOpen,
}: {
  held: ProjectMissionLaneHeld;
  releaserName: string | undefined;
  /** For the member who may release it. */
  releaseButton: ReactNode;
  onOpen: (taskId: string) => void;
}) {
  const line = ProjectHoldText.headHeldLine(releaserName, useElapsed({ workedAt: since }));
  return (
    <article className={styles.card} data-testid={`held-head:${taskId}`}>
      {/* Beside what it covers, because that holds a button of its own. */}
      <Pressable
        kind="object"
        className={styles.cover}
        aria-label={`${title}，${line}`}
        onClick={() => onOpen(taskId)}
      />
      <ChatCardChrome.Shell className={styles.face}>
        <div className={styles.title} aria-hidden>
          <ChatCardChrome.Title text={title} />
        </div>
        <div
          className={styles.line}
          data-button={releaseButton ? true : undefined}
          data-testid="held-head-line"
        >
          <span aria-hidden>{line}</span>
          {releaseButton}
        </div>
      </ChatCardChrome.Shell>
    </article>
  );
}
