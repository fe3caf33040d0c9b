/*
 * Draws one skill as a pressable row that opens its details, with a separate restore button beside
 * it when the skill is archived. Loading, restoring and revealing are decided by the parent and
 * come in as props; the row reports presses back through its callbacks. Its only own behaviour is
 * to scroll itself into view, after a delay, once the parent marks it as revealed.
 */
import { useEffect, useEffectEvent, useRef } from 'react';
import { useMotionReduce } from '../../motion/motion_scope';
import * as MotionTokens from '../../motion/motion_tokens';
import { Pressable } from '../../motion/pressable';
import type { SkillItemView } from '../../protocol/skill';
import { MeInlinePill } from '../../widgets/controls/inline_pill';
import { KelvoLineIcon } from '../../widgets/icons/line_icon';
import styles from './skill_row.module.css';
import * as SkillText from './skill_text';

/** A skill, whom it is for and how much it is used; an archived one can be taken back into use. */
export function SkillRow({
  skill,
  opening,
  restoring,
  revealed,
  onOpen,
  onRestore,
}: {
  skill: SkillItemView;
  /** Its details are on their way. */
  opening: boolean;
  restoring: boolean;
  /** Scrolls into sight once it is there. */
  revealed: boolean;
  /**
   * Also wired for archived rows, which lose just the chevron.
   */
  onOpen: () => void;
  onRestore: () => void;
}) {
  const { name, dirName, description, disableModelInvocation, archived, usage } = skill;
  const row = useRef<HTMLDivElement>(null);
  useRevealOnceGrown(row, revealed);
  // An empty result leaves the usage line out altogether.
  const used = SkillText.usedLine(usage, archived);
  return (
    <div ref={row} className={styles.row} data-archived={archived || undefined}>
      <Pressable
        kind="chrome"
        delayed
        className={styles.content}
        aria-busy={opening || undefined}
        data-testid={`skills-row-${archived ? 'arch' : 'on'}-${dirName}`}
        onClick={onOpen}
      >
        <span className={styles.texts}>
          <span className={styles.title}>
            <span className={styles.name}>{name}</span>
            {`  ${SkillText.levelText(skill)}${disableModelInvocation ? ' · 手动挡' : ''}`}
          </span>
          <span className={styles.about}>{description || '无描述'}</span>
          {used && <span className={styles.used}>{used}</span>}
        </span>
        {!archived && (
          <span className={styles.chevron}>
            <KelvoLineIcon kind="chevRight" size={16} strokeWidth={1.6} />
          </span>
        )}
      </Pressable>
      {archived && (
        <div className={styles.restore}>
          <MeInlinePill
            label="恢复"
            busy={restoring}
            data-testid={`skills-restore-${dirName}`}
            onClick={onRestore}
          />
        </div>
      )}
    </div>
  );
}

/**
 * Waits for one base motion duration before scrolling, so that the position is measured after the
 * row has had time to grow. With `nearest` the page moves no further than needed, and not at all
 * if the row is already in view.
 */
function useRevealOnceGrown(row: React.RefObject<HTMLElement | null>, revealed: boolean) {
  const reduce = useMotionReduce();
  // An effect event reads the current motion setting without being a dependency, so a change of
  // that setting does not restart the timer.
  const show = useEffectEvent(() =>
    row.current?.scrollIntoView({ block: 'nearest', behavior: reduce ? 'instant' : 'smooth' }),
  );
  useEffect(() => {
    if (!revealed) return;
    const timer = setTimeout(() => show(), MotionTokens.base);
    // Cancels the pending scroll when the row unmounts or is no longer revealed.
    return () => clearTimeout(timer);
  }, [revealed]);
}
