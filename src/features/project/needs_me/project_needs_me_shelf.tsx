/*
 * Puts the bars, the question cards and the row for further questions into one shelf that closes
 * as a whole. The board and the queue come from needsMe, the loaded questions and their paging
 * from the controller's lanes. The shelf joins these with the rights of the member and passes
 * callbacks down. The row for more works out how many questions are still to load and holds its
 * last number while it closes.
 */
import { useState } from 'react';
import { useProvider } from '../../../core/use_provider';
import { useRead, useValue } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import type { ProjectLaneState } from '../../../data/projects/lanes/lane_state';
import { RowCollapse } from '../../../motion/list/row_collapse';
import { ProjectLaneMore } from '../../../widgets/rows/project_lane_more';
import type { ProjectDetailController } from '../detail/project_detail_controller';
import type { ProjectPerson } from '../people/project_people';
import * as NeedsMeBars from './needs_me_bars';
import * as NeedsMeText from './needs_me_text';
import type { ProjectNeedsMe } from './project_needs_me';
import { ProjectNeedsMeBars } from './project_needs_me_bars';
import { ProjectNeedsMeGroup } from './project_needs_me_group';
import styles from './project_needs_me_shelf.module.css';

/** What needs the member, above a project's tasks: what holds the work up, and the questions to them. */
export function ProjectNeedsMeShelf({
  controller,
  needsMe,
  shown,
  personOf,
  onOpen,
  onShowStuck,
}: {
  controller: ProjectDetailController;
  /**
   * Owned by the caller: the drafts hang on the items of its queue, so they don't depend on this
   * component.
   */
  needsMe: ProjectNeedsMe;
  /** Hidden, it keeps what the member has begun to answer. */
  shown: boolean;
  /** A new function when a name that it told has changed. */
  personOf: (memberId: string) => ProjectPerson;
  onOpen: (taskId: string) => void;
  /** Shows all tasks that don't get going. */
  onShowStuck: () => void;
}) {
  const { lanes, repository, access } = controller;
  const { memberId = '' } = useProvider(DataProviders.authStore).value;
  // Needed for the right to nudge: whoever doesn't govern the project may still push a mission
  // that one of their own agents coordinates.
  const myAgents = useProvider(DataProviders.myAgents);
  const { govern } = useValue(access);
  // The last board seen without a filter, not the one on screen, so choosing a filter doesn't take
  // the bars away. It is undefined until there has been one, which also holds back the loaded flag
  // of the bars.
  const board = useValue(needsMe.board);
  // Undefined until the questions are loaded; the bars then reckon with an empty list.
  const rows = useRead(lanes, (lanes) => lanes.needsMe.rows);
  return (
    <RowCollapse leaving={!shown}>
      <div data-testid="task-needs-me-shelf">
        <ProjectNeedsMeBars
          bars={NeedsMeBars.barsOf(board, rows?.rows ?? [])}
          loaded={board !== undefined}
          myId={memberId}
          nameOf={(id) => personOf(id).name}
          nudgeOf={({ coordinatorId, missionId }) =>
            govern || myAgents.has(coordinatorId)
              ? (wrapup) => repository.nudgeMissionWrapup(missionId, wrapup)
              : undefined
          }
          onOpen={onOpen}
          onShowStuck={onShowStuck}
        />
        <ProjectNeedsMeGroup
          queue={needsMe.queue}
          personOf={personOf}
          onOpen={onOpen}
          onOutdated={() => void lanes.refresh()}
        />
        <More controller={controller} board={board} />
      </div>
    </RowCollapse>
  );
}

/** Leads to the questions that are not loaded yet. */
function More({
  controller: { lanes, home },
  board,
}: {
  controller: ProjectDetailController;
  board: ProjectLaneState | undefined;
}) {
  const rows = useRead(lanes, (lanes) => lanes.needsMe.rows);
  // Stands in while the board can't tell the count, and is 0 as long as home has no value.
  const known = useValue(home)?.me.needsMe ?? 0;
  const total = board?.needsMe ? board.needsMeCount : known;
  // Without a cursor there is no further page, whatever the total says. With one, 12 in total and
  // 10 loaded leave 2; the floor at 0 covers a total that lags behind, such as 8 with 10 loaded.
  const count = rows?.cursor ? Math.max(0, total - rows.rows.length) : 0;
  // The last count stays while the row closes.
  const [last, setLast] = useState(count);
  // Takes over positive counts only. When 2 falls to 0, last stays 2, the label keeps its number
  // and the row starts to leave; onGone then sets 0. The comparison with last keeps this update
  // during render from repeating.
  if (count > 0 && count !== last) setLast(count);
  // Tests last and not count, or the row would be gone before it could close.
  if (last === 0) return null;
  return (
    <RowCollapse leaving={count === 0} onGone={() => setLast(0)}>
      <div className={styles.more}>
        <ProjectLaneMore
          label={NeedsMeText.moreText(last)}
          busy={rows?.loadingMore ?? false}
          onMore={() => lanes.needsMe.more()}
          data-testid="needs-me-more"
        />
      </div>
    </RowCollapse>
  );
}
