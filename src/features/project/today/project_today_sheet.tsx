/*
 * Shows the rows of the member's day and, if any questions were answered, a feed of those answers
 * that loads page by page. The sheet reads the day from the home value, so it follows an update
 * while open, and keys the body by the day's start. In the body, one effect asks the feed for its
 * first page; another asks for more on scrolling near the end and after the feed reports a change.
 */
import { useEffect, useRef } from 'react';
import { useOwned } from '../../../core/use_owned';
import { useProvider } from '../../../core/use_provider';
import { useRead } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import type { ProjectTodayView } from '../../../protocol/project';
import { KelvoGlassButton } from '../../../widgets/glass/glass_button';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import type { ProjectDetailController } from '../detail/project_detail_controller';
import { ProjectCoordAnswerFeed } from '../missions/project_coord_answer_feed';
import { ProjectCoordAnswerList } from '../missions/project_coord_answer_list';
import { useKnownPeople } from '../panes/use_known_people';
import * as ProjectTodayText from '../rules/project_today_text';
import styles from './project_today_sheet.module.css';

interface SheetProps {
  readonly controller: ProjectDetailController;
  readonly onOpenTask: (taskId: string) => void;
}

/** The member's day in the project, and which questions were answered in their place. */
export function ProjectTodaySheet({
  isPopover,
  onClose,
  ...sheet
}: SheetProps & { isPopover: boolean; onClose: () => void }) {
  const { home } = sheet.controller;
  const today = useRead(home, (home) => home.value?.today);
  return (
    <div
      className={styles.sheet}
      data-popover={isPopover || undefined}
      data-testid="project-today-sheet"
    >
      <header className={styles.head}>
        {!isPopover && (
          <KelvoGlassButton
            flat
            label="关闭"
            icon={<KelvoLineIcon kind="x" size={20} />}
            onClick={onClose}
          />
        )}
        <h2>今天</h2>
      </header>
      {today && <Day key={today.dayStart} {...sheet} today={today} />}
    </div>
  );
}

/** So near the end, the next page of answers is loaded. */
const nearEnd = 120;

function Day({ controller, onOpenTask, today }: SheetProps & { today: ProjectTodayView }) {
  const { projectId, members } = controller;
  const client = useProvider(DataProviders.restClient);
  const personOf = useKnownPeople(members);
  const nameOf = (id: string) => personOf(id)?.name;
  // The feed begins at the start of this day. Another day's start mounts Day anew through its key,
  // and so brings a feed of its own.
  const feed = useOwned(
    () => new ProjectCoordAnswerFeed(client, projectId, { since: today.dayStart, forMe: true }),
  );
  const hasAnswers = today.coordAnsweredCount > 0;
  useEffect(() => {
    // An update can raise the count from 0 while the sheet is open, and the first page is asked
    // for then. A later rise from 2 to 3 doesn't run this again.
    if (hasAnswers && !feed.loaded) void feed.first();
  }, [feed, hasAnswers]);
  const body = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const loadAtEnd = () => {
      const { current: scroller } = body;
      // A frame asked for before unmounting may still come, when the ref is null. A failed feed is
      // left alone, or each scroll near the end would ask again.
      if (!scroller || feed.failed) return;
      // With 1000 of content, 600 in view and 300 scrolled, 100 are left: less than 120, so more
      // is asked for. Content that doesn't fill the body leaves 0 and asks too.
      const left = scroller.scrollHeight - scroller.clientHeight - scroller.scrollTop;
      if (left < nearEnd) void feed.more();
    };
    const ending = new AbortController();
    body.current?.addEventListener('scroll', loadAtEnd, { passive: true, signal: ending.signal });
    // What has just arrived may not fill the sheet.
    const stop = feed.listen(() => requestAnimationFrame(loadAtEnd));
    return () => {
      ending.abort();
      stop();
    };
  }, [feed]);
  return (
    <div ref={body} className={styles.body}>
      {ProjectTodayText.rows(today).map(([label, value]) => (
        <div key={label} className={styles.row} data-testid={`today-row:${label}`}>
          <span>{label}</span>
          <span className={styles.value}>{value}</span>
        </div>
      ))}
      {hasAnswers && (
        <>
          <h3 className={styles.answered} data-testid="today-answered-head">
            {ProjectTodayText.answeredHead(today, nameOf)}
          </h3>
          <ProjectCoordAnswerList autoPage feed={feed} nameOf={nameOf} onOpenTask={onOpenTask} />
        </>
      )}
    </div>
  );
}
