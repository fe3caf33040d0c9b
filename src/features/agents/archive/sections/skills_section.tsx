/*
 * Lists the skills that apply to an agent, with their total and a way to manage them in the
 * heading. Both wait until the list has loaded; until then ListBody shows how the load stands. A
 * tail under the rows fetches further pages and keeps its own note of a failed attempt.
 */
import { useState } from 'react';
import { useIsShown } from '../../../../core/use_is_shown';
import { useRead, useValue } from '../../../../core/use_value';
import { usePageStack } from '../../../../motion/pages/page_context';
import type { EffectiveSkill } from '../../../../protocol/agent_admin';
import { DividedRows } from '../../../../widgets/rows/divided_rows';
import { MoreTail } from '../../../../widgets/rows/more_tail';
import { openMePage } from '../../../me/me_pages';
import { levelOf } from '../../../skills/skill_text';
import type { AgentArchiveSectionsController } from '../agent_archive_sections_controller';
import { itemsCount, shadowNote } from '../archive_texts';
import { LevelChip } from './level_chip';
import { ListBody, type ListFailure } from './list_body';
import { SectionFrame } from './section_frame';
import styles from './section_rows.module.css';

const failure: ListFailure = { text: '没能载入技能清单，宿主可能离线', icon: 'alert' };

/** What the agent has learned, as it applies to it. */
export function SkillsSection({ sections }: { sections: AgentArchiveSectionsController }) {
  const { skills } = sections;
  const items = useRead(skills, (skills) => skills.items);
  const loaded = useRead(skills, (skills) => skills.loaded);
  // A value of its own rather than items.length, since the items cover only the pages fetched so
  // far.
  const total = useValue(sections.skillsTotal);
  const stack = usePageStack();
  // The refresh waits until the promise of the skills page settles, so what was changed by then
  // can show here.
  const manage = async () => {
    await openMePage(stack, 'skills');
    await skills.refresh();
  };
  // The footer depends on the items and not on the loaded flag, so an empty list has no note on
  // which skill wins.
  return (
    <SectionFrame
      title="已加载技能"
      count={loaded ? itemsCount(total) : undefined}
      action={loaded ? { label: '管理', run: () => void manage() } : undefined}
      footer={
        items.length > 0 ? '该 Agent 当前生效的技能（私有 > 共享 > 内置 同名遮蔽）' : undefined
      }
    >
      <ListBody
        list={skills}
        loading="正在载入技能清单…"
        empty="暂无已加载技能，可在技能管理中安装"
        failureOf={() => failure}
      >
        <DividedRows>
          {items.map((entry) => (
            <SkillRow key={entry.skill.name} entry={entry} />
          ))}
        </DividedRows>
        <MoreSkills sections={sections} />
      </ListBody>
    </SectionFrame>
  );
}

function MoreSkills({ sections: { skills } }: { sections: AgentArchiveSectionsController }) {
  // Besides deciding whether there is a tail, the cursor is handed to it as `loaded`, so the tail
  // sees a new value when the list moves on to another page.
  const cursor = useRead(skills, (skills) => skills.nextCursor);
  const [failed, setFailed] = useState(false);
  const isShown = useIsShown();
  if (cursor === undefined) return null;
  // A falsy result from the list counts as a failure. This only ever sets the flag, so clearing it
  // is left to retry.
  const more = async () => {
    const came = await skills.more();
    if (!came && isShown()) setFailed(true);
  };
  // The flag must be cleared first: a fetch that succeeds does not touch it, and the tail would go
  // on showing the failure.
  const retry = () => {
    setFailed(false);
    void more();
  };
  return (
    <div data-testid="skills-tail">
      <MoreTail loaded={cursor} failed={failed} onMore={() => void more()} onRetry={retry} />
    </div>
  );
}

function SkillRow({ entry }: { entry: EffectiveSkill }) {
  const { skill, readCount } = entry;
  const note = shadowNote(entry);
  // The count is compared with 0 because React would print a bare 0. An empty description falls
  // back to a fixed text, while an empty note leaves out its line.
  return (
    <div className={`${styles.row} ${styles.skill}`}>
      <div className={styles.texts}>
        <div className={styles.title}>
          <span className={styles.name}>{skill.name}</span>
          <LevelChip text={levelOf(skill.level)} />
          {skill.disableModelInvocation && <LevelChip text="手动挡" look="warm" />}
        </div>
        <div className={styles.about}>{skill.description || '无描述'}</div>
        {note && <div className={styles.about}>{note}</div>}
      </div>
      {readCount > 0 && <span className={styles.uses}>已启用 {readCount} 次</span>}
    </div>
  );
}
