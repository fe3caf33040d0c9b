/*
 * Draws the model usage of a task: a heading with the number of requests, and a grid with four
 * token counts. The cells are exported apart from the section, so they can fill another grid as
 * well, even while there is no usage to show.
 */
import * as NumText from '../../../../core/num_text';
import { TextSwap } from '../../../../motion/content_swap';
import type { ProjectTaskUsage } from '../../../../protocol/project_task';
import { ProjectOverviewCell, ProjectOverviewGrid } from '../../marks/project_overview_grid';
import styles from './task_usage_section.module.css';

/** What the task has used of its model. */
export function TaskUsageSection({ usage }: { usage: ProjectTaskUsage }) {
  return (
    <>
      <div className={styles.head}>
        <h2>用量</h2>
        <div data-testid="task-usage-requests">
          <TextSwap text={requestsText(usage.requests)} />
        </div>
      </div>
      <ProjectOverviewGrid label="用量">
        <ProjectUsageCells usage={usage} />
      </ProjectOverviewGrid>
    </>
  );
}

export const requestsText = (count: number) => `${NumText.group(count)} 次请求`;

/**
 * Each entry holds the key for the test id, the label, and the field to read; their order is that
 * of the cells. `as const` keeps the field names literal, which is what lets `usage[field]` pass
 * the type check.
 */
const cells = [
  ['input', '输入', 'inputTokens'],
  ['output', '输出', 'outputTokens'],
  ['cache-read', '缓存读', 'cacheReadTokens'],
  ['cache-write', '缓存写', 'cacheWriteTokens'],
] as const;

/** Four cells of a `ProjectOverviewGrid`; without usage it is not known. */
export function ProjectUsageCells({
  usage,
  inputNote,
}: {
  usage: ProjectTaskUsage | undefined;
  /** Under the first. */
  inputNote?: string;
}) {
  // Missing usage shows a dash and sets `data-unknown`, while a known count of 0 goes through
  // `NumText.tokens` like other numbers.
  return cells.map(([key, label, field]) => (
    <ProjectOverviewCell
      key={key}
      testId={`usage-cell-${key}`}
      label={label}
      note={key === 'input' ? inputNote : undefined}
      value={
        <span className={styles.value} data-unknown={!usage || undefined}>
          <TextSwap text={usage ? NumText.tokens(usage[field]) : '—'} />
        </span>
      }
    />
  ));
}
