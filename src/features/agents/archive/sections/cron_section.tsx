/*
 * Lists an agent's scheduled jobs and lets its owner cancel them by a swipe. The rows are read
 * from the controller's paged list, and the list body chooses between loading, empty, failure and
 * content. A cancelling goes through a fixed order: confirm, ask the controller, tell the outcome,
 * fold the row, and only then take the job out of the list. Rows share one notifier for which of
 * them is open, and the controller's set of running cancellations for which are busy.
 */
import { useState } from 'react';
import { ValueNotifier } from '../../../../core/notifier';
import { useIsShown } from '../../../../core/use_is_shown';
import { useRead } from '../../../../core/use_value';
import { RowCollapse } from '../../../../motion/list/row_collapse';
import type { AgentCronJobView } from '../../../../protocol/agent_admin';
import { DateTime } from '../../../../widgets/date_time';
import { useOverlays } from '../../../../widgets/overlays/kelvo_overlays';
import { KelvoGroupDivided } from '../../../../widgets/rows/group_divided';
import { ProjectSwipeRow } from '../../../../widgets/rows/project_swipe_row';
import { type AgentArchiveSectionsController, codeOf } from '../agent_archive_sections_controller';
import { cronCancelTitle, cronPlace, itemsCount } from '../archive_texts';
import { useOutcomeToast } from '../use_outcome_toast';
import { LevelChip } from './level_chip';
import { ListBody, type ListFailure } from './list_body';
import { MoreRow } from './more_row';
import { SectionFrame } from './section_frame';
import styles from './section_rows.module.css';

/**
 * Found by the server's code when loading fails. An unlisted code, or the empty one for errors
 * that carry none, falls back to otherFailure.
 */
const failures: Readonly<Record<string, ListFailure>> = {
  AGENT_OFFLINE: { text: '宿主离线，无法获取', icon: 'cloudOff', final: true },
  CAPABILITY_UNSUPPORTED: {
    text: '该 Agent 宿主不支持定时任务管理',
    icon: 'ban',
    final: true,
  },
  RELAY_TIMEOUT: { text: '获取超时', icon: 'alert' },
};
const otherFailure: ListFailure = { text: '没能载入定时任务', icon: 'alert' };

/** What the agent has set itself to do later. */
export function CronSection({ sections }: { sections: AgentArchiveSectionsController }) {
  const { jobs } = sections;
  const items = useRead(jobs, (jobs) => jobs.items);
  // A cursor means that the count covers only the loaded part: 20 jobs with more to come read "20+
  // 项", without more "20 项".
  const more = useRead(jobs, (jobs) => jobs.nextCursor !== undefined);
  /** All rows share it, so that one at most stands open. */
  const [openRow] = useState(() => new ValueNotifier<string | undefined>(undefined));
  return (
    <SectionFrame
      title="定时任务"
      count={items.length > 0 ? itemsCount(items.length, { more }) : undefined}
    >
      <ListBody
        list={jobs}
        loading="正在载入定时任务…"
        empty="暂无定时任务——在会话里对它说「每天 9 点发我日报」即可创建"
        failureOf={(error) => failures[codeOf(error)] ?? otherFailure}
      >
        {items.map((job, i) => (
          <CronJob
            key={job.jobId}
            job={job}
            sections={sections}
            openRow={openRow}
            divided={i > 0}
          />
        ))}
        <MoreRow list={jobs} failText="没有取到更多定时任务，请检查网络后重试" />
      </ListBody>
    </SectionFrame>
  );
}

/** A swipe to the left shows how to cancel it; its row leaves once that is done. */
function CronJob({
  job,
  sections,
  openRow,
  divided,
}: {
  job: AgentCronJobView;
  sections: AgentArchiveSectionsController;
  openRow: ValueNotifier<string | undefined>;
  divided: boolean;
}) {
  const { jobId, text } = job;
  const overlays = useOverlays();
  const tell = useOutcomeToast();
  const isShown = useIsShown();
  const [leaving, setLeaving] = useState(false);
  const close = () => {
    // Clears only its own mark. While this row waited for an answer, the member may have opened
    // another, which must not be shut.
    if (openRow.value === jobId) openRow.value = undefined;
  };
  const cancel = async () => {
    const agreed = await overlays.confirmDanger({
      title: cronCancelTitle(text),
      message: '取消后该任务不再触发，此操作不可撤销。',
      confirmLabel: '取消任务',
    });
    // The question can stay open for long, so the page must still be shown when it is answered.
    // The outcome is undefined if the member declined or left, or if the controller is already
    // cancelling this job.
    const outcome = agreed && isShown() ? await sections.cancelJob(jobId) : undefined;
    tell(outcome);
    // Only a success makes the row leave. A failure, a refusal to confirm or a repeated call
    // swipes it shut again, with the job still listed.
    if (outcome && !outcome.failed) setLeaving(true);
    else close();
  };
  const gone = () => {
    close();
    // Runs when the folding is over. The controller leaves a cancelled job in the list for this;
    // taken out any earlier, the row would be unmounted in the middle of its motion.
    sections.jobs.remove(jobId);
  };
  const row = (
    <ProjectSwipeRow
      id={jobId}
      label="取消任务"
      spoken={`取消定时任务「${text}」…`}
      openRow={openRow}
      busyRows={sections.cancelling}
      onAction={() => void cancel()}
    >
      <CronText job={job} />
    </ProjectSwipeRow>
  );
  // The divider is inside the collapse, so it folds away with its row and leaves no stray line.
  return (
    <RowCollapse leaving={leaving} onGone={gone}>
      {divided ? <KelvoGroupDivided>{row}</KelvoGroupDivided> : row}
    </RowCollapse>
  );
}

function CronText({ job }: { job: AgentCronJobView }) {
  const { kind, text, notify, enabled, cron = '—', nextRunAtMs, lastRunAtMs } = job;
  // For a repeating job the schedule is put before the text of cronPlace(), which then gives the
  // place alone: "周期 · 0 9 * * * · 大群". A next run is shown whenever it is defined, but a last run
  // of 0 is left out like a missing one. `data-off` becomes undefined for an enabled job, so that
  // React omits the attribute instead of writing "false".
  return (
    <div className={styles.row}>
      <div className={styles.texts}>
        <div className={styles.title}>
          <span className={styles.name} data-off={!enabled || undefined}>
            {text}
          </span>
          {!notify && <LevelChip text="静默" />}
          {!enabled && <LevelChip text="已停用" look="muted" />}
        </div>
        <div className={styles.line}>
          {kind === 'recurring' && (
            <>
              周期 · <code>{cron}</code> ·{' '}
            </>
          )}
          {cronPlace(job)}
        </div>
        {nextRunAtMs !== undefined && (
          <div className={styles.line}>
            下次触发 <DateTime at={nextRunAtMs} />
          </div>
        )}
        {!!lastRunAtMs && (
          <div className={styles.line}>
            上次运行 <DateTime at={lastRunAtMs} />
          </div>
        )}
      </div>
    </div>
  );
}
