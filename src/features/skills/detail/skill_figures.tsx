/*
 * Renders a skill's level, read count and last read as a definition list, one label, value and
 * caption each. Without a usage summary the count becomes 0 and the time a dash, so the layout
 * keeps its three entries for an unused skill. The level's wording comes from the shared text
 * helper, while the caption under it is worked out here from the level and the agent.
 */
import { formatDateTime } from '../../../core/time_stamp_util';
import type { SkillItemView, SkillUsageSummaryView } from '../../../protocol/skill';
import { inOrder } from '../../../widgets/markdown/in_order';
import { KelvoGroupSection } from '../../../widgets/rows/group_section';
import { levelOf } from '../skill_text';
import styles from './skill_figures.module.css';

/** Whom the skill is for, and how much and how lately it was used. */
export function SkillFigures({
  skill,
  used,
}: {
  skill: SkillItemView;
  /** Absent when no agent has read it yet. */
  used: SkillUsageSummaryView | undefined;
}) {
  return (
    <KelvoGroupSection
      footer={
        skill.disableModelInvocation && '手动挡：模型不会自动调用该技能，仅在被显式点名时使用'
      }
    >
      <dl className={styles.figures}>
        <Figure label="层级" value={levelOf(skill.level)} caption={usersOf(skill)} />
        <Figure
          label="使用"
          value={`${used?.readCount ?? 0} 次`}
          caption={used ? `${used.agentCount} 个 Agent` : '尚未被 Agent 使用'}
        />
        <Figure
          label="最近使用"
          value={used ? formatDateTime(used.lastReadAtMs) : '—'}
          isLong={used !== undefined}
          caption={used ? (used.lastAgentName ?? used.lastAgentId) : ''}
        />
      </dl>
    </KelvoGroupSection>
  );
}

/**
 * Puts every space-separated word of the value in its own span and sets the spaces back between
 * them: "3 次" gives two spans, "3" and "次".
 */
function Figure({
  label,
  value,
  caption,
  isLong = false,
}: {
  label: string;
  value: string;
  caption: string;
  isLong?: boolean;
}) {
  return (
    <div className={styles.figure}>
      <dt>{label}</dt>
      <dd className={styles.value} data-long={isLong || undefined}>
        {inOrder(value.split(' '), (word, index) => (
          <>
            {index > 0 && ' '}
            <span>{word}</span>
          </>
        ))}
      </dd>
      <dd className={styles.caption}>{caption}</dd>
    </div>
  );
}

function usersOf({ level, agentId, agentName }: SkillItemView): string {
  // Falls back from name to id, then to an empty string, so the sentence never contains
  // "undefined".
  if (level === 'agent') return `仅 ${agentName ?? agentId ?? ''} 可用`;
  return level === 'org' ? '组织统一下发' : '你名下全体 Agent';
}
