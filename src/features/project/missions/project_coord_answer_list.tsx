/*
 * Lists the answers held by a feed and ends with one element that tells what comes next. The list
 * reads the feed through subscriptions and never starts the first load by itself; that is for the
 * owner of the feed, except for the retry after a failure. Further pages come by a button or, with
 * autoPage, from the caller. Names come from the feed's own people first and then from the caller.
 */
import { useToday } from '../../../core/use_today';
import { useRead } from '../../../core/use_value';
import { ArriveFade } from '../../../motion/arrive_fade';
import { Pressable } from '../../../motion/pressable';
import type { ProjectCoordAnswerItem } from '../../../protocol/project_coord_answer';
import { ProjectLaneLoadingRow, ProjectLaneMore } from '../../../widgets/rows/project_lane_more';
import * as ProjectTodayText from '../rules/project_today_text';
import type { ProjectCoordAnswerFeed } from './project_coord_answer_feed';
import styles from './project_coord_answer_list.module.css';

const moreFailed = '没能载入更多，点此重试';

/** What a coordinator answered in place of a person; a tap leads to the task. */
export function ProjectCoordAnswerList({
  feed,
  nameOf,
  onOpenTask,
  autoPage = false,
}: {
  feed: ProjectCoordAnswerFeed;
  nameOf: (memberId: string) => string | undefined;
  onOpenTask: (taskId: string) => void;
  /** The caller loads further pages as the member scrolls. */
  autoPage?: boolean;
}) {
  const items = useRead(feed, (feed) => feed.items);
  const people = useRead(feed, (feed) => feed.people);
  // An entry with an empty name counts as unknown and falls through to nameOf. The coordinator
  // then still gets a general word, while an asker without a name is passed on as such for the
  // text to deal with.
  const knownName = (id: string) => (id && people.get(id)?.name) || nameOf(id);
  return (
    <>
      {items.map((item) => (
        <AnswerRow
          key={item.eventId}
          item={item}
          coordinator={knownName(item.coordinatorId) || '同事'}
          asker={knownName(item.askerId)}
          onOpenTask={onOpenTask}
        />
      ))}
      <ListEnd feed={feed} autoPage={autoPage} />
    </>
  );
}

function AnswerRow({
  item,
  coordinator,
  asker,
  onOpenTask,
}: {
  item: ProjectCoordAnswerItem;
  coordinator: string;
  asker: string | undefined;
  onOpenTask: (taskId: string) => void;
}) {
  const today = useToday();
  return (
    <Pressable
      kind="chrome"
      delayed
      className={styles.row}
      data-testid={`coord-answer:${item.eventId}`}
      onClick={() => onOpenTask(item.taskId)}
    >
      <span className={styles.meta}>{ProjectTodayText.answerMeta(item, asker, today)}</span>
      <span>{item.questionPreview}</span>
      <span className={styles.answer}>
        {ProjectTodayText.answerLine(coordinator, item.answerPreview)}
      </span>
    </Pressable>
  );
}

/** What follows the answers: more of them, or why there are none. */
function ListEnd({ feed, autoPage }: { feed: ProjectCoordAnswerFeed; autoPage: boolean }) {
  // The order of the checks below matters: each relies on the earlier ones having returned. From
  // the isEmpty check on, the first page is known to be there.
  const isLoaded = useRead(feed, (feed) => feed.loaded);
  const isLoading = useRead(feed, (feed) => feed.loading);
  const hasFailed = useRead(feed, (feed) => feed.failed);
  const hasMore = useRead(feed, (feed) => feed.hasMore);
  const isEmpty = useRead(feed, (feed) => feed.items.length === 0);
  // A tap on retry clears the failed flag as the load begins, so this row gives way to the loading
  // row at once. The promise can be dropped, because the feed reports a failed load through its
  // flag and does not reject.
  if (!isLoaded && hasFailed) {
    return (
      <Retry testId="coord-answers-fail" onClick={() => void feed.first()}>
        没能载入，点此重试
      </Retry>
    );
  }
  // Without a first page this also covers the time before anyone has asked for it. Once loaded,
  // only autoPage needs the row, since the button further down shows by itself that it is busy.
  if (!isLoaded || (autoPage && isLoading)) {
    return (
      <ArriveFade grace>
        <div data-testid={isLoaded ? 'coord-answers-paging' : 'coord-answers-loading'}>
          <ProjectLaneLoadingRow label="正在载入…" />
        </div>
      </ArriveFade>
    );
  }
  if (isEmpty) {
    return (
      <div className={styles.empty} data-testid="coord-answers-empty">
        还没有替你答过的提问
      </div>
    );
  }
  if (!hasMore) return null;
  // Here the button deals with failure too: it has the text for it, and onMore hands it the
  // promise that yields false when the page did not come.
  if (!autoPage) {
    return (
      <ProjectLaneMore
        label="展开更多"
        failText={moreFailed}
        busy={isLoading}
        data-testid="coord-answers-more"
        onMore={() => feed.more()}
      />
    );
  }
  // With autoPage there is nothing to draw between two pages. After a failure the member gets a
  // row to tap, which asks for the same page again, as the feed has kept its cursor.
  if (!hasFailed) return null;
  return (
    <Retry testId="coord-answers-more-fail" onClick={() => void feed.more()}>
      {moreFailed}
    </Retry>
  );
}

/**
 * Serves both failures, of the first page and of a later one; the test id and the action tell them
 * apart.
 */
function Retry({
  testId,
  onClick,
  children,
}: {
  testId: string;
  onClick: () => void;
  children: string;
}) {
  return (
    <Pressable kind="chrome" className={styles.retry} data-testid={testId} onClick={onClick}>
      {children}
    </Pressable>
  );
}
