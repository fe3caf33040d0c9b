/*
 * Lays out the skills page's content: diagnostics, active skills, archived skills and a button for
 * the next page. The paged list's items first pass through the moving-rows hook, which adds born
 * and leaving marks; the result is then split by archived state into the two groups. Each row
 * reports the end of its collapse back to that hook through `done`. Opening, restoring and
 * installing are passed on to the actions object, whose keys in turn decide which row looks busy
 * or is scrolled to.
 */
import { useRead } from '../../core/use_value';
import { type MovingRow, useMovingRows } from '../../motion/list/moving_rows';
import { RowCollapse } from '../../motion/list/row_collapse';
import type { SkillItemView } from '../../protocol/skill';
import { KelvoGlassTextButton } from '../../widgets/glass/glass_button';
import { KelvoGroupDivided } from '../../widgets/rows/group_divided';
import { KelvoGroupSection } from '../../widgets/rows/group_section';
import { ProjectLaneMore } from '../../widgets/rows/project_lane_more';
import { SkillRow } from './skill_row';
import styles from './skill_sections.module.css';
import { keyOf } from './skill_text';
import { SkillWarnings } from './skill_warnings';
import type { SkillActions, SkillList } from './use_skill_actions';

type Rows = readonly MovingRow<SkillItemView>[];

/** The skills in use, the archived ones, and what is wrong with them. */
export function SkillSections({
  list,
  diagnostics,
  actions,
}: {
  list: SkillList;
  diagnostics: readonly string[];
  actions: SkillActions;
}) {
  const skills = useRead(list, (list) => list.items);
  const isPagedIn = useRead(list, (list) => list.pagedIn);
  const hasMore = useRead(list, (list) => list.nextCursor !== undefined);
  const loadingMore = useRead(list, (list) => list.loadingMore);
  // Works on both groups together, before the split, so a single `done` serves the rows of either
  // group.
  const { shown, done } = useMovingRows(skills, keyOf, !isPagedIn);
  // Still contains rows on their way out, so the empty state waits until the last active row has
  // gone.
  const active = shown.filter(({ row }) => !row.archived);
  // One new row among older ones animates alone; the whole group opens or closes only if the mark
  // is on all of its rows.
  const archived = shown.filter(({ row }) => row.archived);
  // Leaving rows are not counted, so the number changes as soon as a row starts to go. A plus says
  // that more pages exist: three rows with one leaving and a further page give "2+ 个".
  const countOf = (rows: Rows) =>
    `${rows.filter(({ leaving }) => !leaving).length}${hasMore ? '+' : ''} 个`;
  return (
    <>
      {diagnostics.length > 0 && (
        <div data-testid="skills-diag">
          <SkillWarnings title="技能诊断" count={`${diagnostics.length} 项`} texts={diagnostics} />
        </div>
      )}
      <div data-testid="skills-active">
        <KelvoGroupSection title="在役技能" titleTrailing={countOf(active)} animateText>
          {active.length === 0 && !hasMore && <NoneActive onInstall={actions.install} />}
          <SkillRows rows={active} actions={actions} onGone={done} />
        </KelvoGroupSection>
      </div>
      {archived.length > 0 && (
        // The group comes with its first row, and goes with its last one.
        <RowCollapse
          born={archived.every(({ born }) => born)}
          leaving={archived.every(({ leaving }) => leaving)}
        >
          <div data-testid="skills-archived">
            <KelvoGroupSection
              title="已归档"
              titleTrailing={countOf(archived)}
              animateText
              footer="卸载的技能归档保留在本机，恢复后对 Agent 下一轮会话重新生效。"
            >
              <SkillRows rows={archived} actions={actions} onGone={done} />
            </KelvoGroupSection>
          </div>
        </RowCollapse>
      )}
      {hasMore && (
        <ProjectLaneMore
          label="展开更多技能"
          failText="没有取到更多技能，请检查网络后重试"
          busy={loadingMore}
          onMore={() => list.more()}
          data-testid="skills-more"
        />
      )}
      <p className={styles.note}>共享技能对你名下全体 Agent 生效，私有技能仅归属 Agent 可用。</p>
    </>
  );
}

function SkillRows({
  rows,
  actions,
  onGone,
}: {
  rows: Rows;
  actions: SkillActions;
  onGone: (key: string) => void;
}) {
  // The flags compare the row's key with the keys held by the actions, so both sides must build
  // keys in the same way.
  return rows.map(({ key, row: skill, born, leaving }, index) => {
    const row = (
      <SkillRow
        skill={skill}
        opening={key === actions.opening}
        restoring={key === actions.restoring}
        revealed={key === actions.landed}
        onOpen={() => void actions.open(skill)}
        onRestore={() => void actions.restore(skill)}
      />
    );
    // The key sits on the collapse wrapper, the outermost element, so React keeps its animation
    // state when rows shift. The first row has no divider; the others carry theirs inside the
    // wrapper, and it collapses with them.
    return (
      <RowCollapse key={key} born={born} leaving={leaving} onGone={() => onGone(key)}>
        {index === 0 ? row : <KelvoGroupDivided>{row}</KelvoGroupDivided>}
      </RowCollapse>
    );
  });
}

/**
 * Shown only when no further page is left, since with more to load an active skill could still
 * turn up.
 */
function NoneActive({ onInstall }: { onInstall: () => Promise<void> }) {
  return (
    <div className={styles.none}>
      <div className={styles.noneTitle}>还没有在役技能</div>
      上传 zip 技能包（含 SKILL.md），装好后对 Agent 下一轮会话生效。
      <div className={styles.install}>
        <KelvoGlassTextButton
          primary
          label="安装技能"
          data-testid="skills-empty-install"
          onClick={() => void onInstall()}
        />
      </div>
    </div>
  );
}
