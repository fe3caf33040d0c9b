/*
 * Shows the project list in its loading, failed, empty and paged states, and leads from a row to
 * its project. The repository's list is the source; a project that was just created is put in
 * front until that list has it. The result then goes through hooks that keep leaving rows for a
 * while and mark arriving ones. On a pad a tap selects the project beside the list, elsewhere it
 * opens the project on the page stack.
 */
import { useEffect, useRef, useState } from 'react';
import { useProvider } from '../../../core/use_provider';
import { useRead, useValue } from '../../../core/use_value';
import { projectRepository } from '../../../data/projects/project_providers';
import { HeldPlace } from '../../../motion/list/held_place';
import { keyOrderDiff } from '../../../motion/list/key_order_diff';
import { ListFlip } from '../../../motion/list/list_flip';
import { RowGhost } from '../../../motion/list/row_ghost';
import { useRowLeave } from '../../../motion/list/row_leave';
import { usePageStack } from '../../../motion/pages/page_context';
import { ArrivalGate, alone } from '../../../motion/settle_in';
import { SkeletonSwap } from '../../../motion/skeleton';
import type { ProjectView } from '../../../protocol/project';
import { KelvoGlassButton } from '../../../widgets/glass/glass_button';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { ContactsNavScaffold, useBarHeading } from '../../../widgets/pages/contacts_nav_scaffold';
import { ProjectLaneMore } from '../../../widgets/rows/project_lane_more';
import { TabBarBottomReserve } from '../../../widgets/tab_bar/tab_bar_bottom_reserve';
import { useTabScrollTop } from '../../../widgets/tab_bar/tab_scroll_top';
import { useNewProject } from '../form/open_project_form';
import type { ProjectsTabProps } from '../open';
import { projectBeside } from '../project_beside';
import { projectOpener } from '../project_opener';
import styles from './project_list_page.module.css';
import { ProjectListRow } from './project_list_row';
import { NoProjects, ProjectListFailed, ProjectListSkeleton } from './project_list_zones';

/** A new row has settled in by then. */
const openDelay = 280;

/** Every project that the member can see. */
export function ProjectListPage({ scrollToTopSignal, pad }: ProjectsTabProps) {
  const stack = usePageStack();
  const newProject = useNewProject();
  const opener = useProvider(projectOpener);
  const beside = useProvider(projectBeside);
  const [created, setCreated] = useState<ProjectView>();
  const open = (project: ProjectView) => {
    if (pad) beside.select(project);
    else opener.project(stack, project);
  };
  // The pending opening of a created project. It is kept in a ref so that another creation or
  // unmounting can cancel it.
  const openTimer = useRef<ReturnType<typeof setTimeout>>(undefined);
  // Without this, a project could still open after the member has left the list within the delay.
  // The ref is read at cleanup, so the latest timer is the one cleared.
  useEffect(() => () => clearTimeout(openTimer.current), []);
  const create = async () => {
    const project = await newProject();
    // The form ended without a project, so neither the list nor the open page changes.
    if (!project) return;
    setCreated(project);
    clearTimeout(openTimer.current);
    // The row is put into the list first and the project opens 280 ms later, so the two movements
    // do not overlap.
    openTimer.current = setTimeout(() => open(project), openDelay);
  };
  return (
    <ContactsNavScaffold
      title="项目"
      side={8}
      trailing={
        <KelvoGlassButton
          label="新建项目…"
          icon={
            <span className={styles.create}>
              <KelvoLineIcon kind="plus" size={22} />
            </span>
          }
          data-testid="project-list-create"
          onClick={() => void create()}
        />
      }
    >
      <Heading scrollToTopSignal={scrollToTopSignal} />
      <Projects pad={pad} created={created} onOpen={open} onCreate={create} />
      <TabBarBottomReserve />
    </ContactsNavScaffold>
  );
}

function Heading({ scrollToTopSignal }: Pick<ProjectsTabProps, 'scrollToTopSignal'>) {
  const watch = useBarHeading();
  const scroller = useRef<HTMLElement>(null);
  useTabScrollTop(scroller, scrollToTopSignal);
  return (
    <h2
      ref={(heading) => {
        // The heading's parent is taken as the scroller, so the heading must stay a direct child
        // of the element that scrolls.
        scroller.current = heading?.parentElement ?? null;
        // Hands on what the bar's watcher returns; if that is a function, React runs it as the
        // cleanup of this ref.
        return watch?.(heading);
      }}
      className={styles.title}
    >
      {/* The bar watches where the heading itself is. */}
      <span className={styles.titleText}>项目</span>
    </h2>
  );
}

function Projects({
  pad,
  created,
  onOpen,
  onCreate,
}: {
  pad: boolean;
  /** Was made here a moment ago. */
  created: ProjectView | undefined;
  onOpen: (project: ProjectView) => void;
  onCreate: () => Promise<void>;
}) {
  const list = useProvider(projectRepository).projectList;
  const loaded = useRead(list, (list) => list.loaded);
  const failed = useRead(list, (list) => list.error !== undefined);
  const hasMore = useRead(list, (list) => list.nextCursor !== undefined);
  const loadingMore = useRead(list, (list) => list.loadingMore);
  const listed = useRead(list, (list) => list.items);
  const projects = useWithCreated(listed, created);
  // `void` keeps the promise from being returned, since React would take any returned value for
  // the effect's cleanup.
  useEffect(() => void list.ensure(), [list]);
  const beside = useProvider(projectBeside);
  useEffect(() => {
    // Waits for the first load, because an empty list before it says nothing about which projects
    // exist. `hasMore` goes along since a selected project that is missing here may be on a
    // further page.
    if (pad && loaded) beside.keepAmong(projects, { hasMore });
  }, [pad, loaded, beside, projects, hasMore]);

  // The failure takes the whole place only while nothing has loaded. An error after that leaves
  // the rows on screen.
  if (failed && !loaded) return <ProjectListFailed onRetry={() => list.refresh()} />;
  return (
    <SkeletonSwap loading={!loaded} skeleton={<ProjectListSkeleton />}>
      {projects.length === 0 && <NoProjects onCreate={onCreate} />}
      <ProjectRows projects={projects} pad={pad} onOpen={onOpen} />
      {hasMore && (
        <ProjectLaneMore
          label="展开更多项目"
          failText="没有取到更多项目，请检查网络后重试"
          busy={loadingMore}
          onMore={() => list.more()}
          data-testid="project-list-more"
        />
      )}
    </SkeletonSwap>
  );
}

/** The new project comes first until the list has it. */
function useWithCreated(
  listed: readonly ProjectView[],
  created: ProjectView | undefined,
): readonly ProjectView[] {
  // The created project once the list has contained it. It is set during rendering, and the
  // comparison with `created` stops that from repeating.
  const [seen, setSeen] = useState<ProjectView>();
  const isListed = listed.some(({ projectId }) => projectId === created?.projectId);
  // Whoever deletes it later must not see it again.
  if (isListed && seen !== created) setSeen(created);
  // With P created and [A, B] listed this gives [P, A, B]. When the list itself brings P, `seen`
  // becomes P, and if P is deleted afterwards the result is the plain list, without P in front.
  return created && !isListed && seen !== created ? [created, ...listed] : listed;
}

function ProjectRows({
  projects,
  pad,
  onOpen,
}: {
  projects: readonly ProjectView[];
  pad: boolean;
  onOpen: (project: ProjectView) => void;
}) {
  const beside = useValue(useProvider(projectBeside).selected);
  const selected = pad ? beside?.projectId : undefined;
  // Rows that have gone from `projects` stay in `shown`, marked as leaving, until their ghost
  // reports that it is done. The order below therefore covers them too.
  const { shown, done } = useRowLeave(projects, ({ projectId }) => projectId);
  const order = shown.map(({ key }) => key);
  const arrived = useArrived(order);
  return (
    <ListFlip order={order} className={styles.rows}>
      <HeldPlace order={order}>
        {shown.map(({ key, row, leaving }, i) => {
          // Undefined for the first row. A line is drawn neither on the selected row nor on the
          // one after it: of A, B, C and D with B selected, only D gets one. Off the pad nothing
          // is selected, and all rows but the first are divided.
          const above = order[i - 1];
          const look = {
            project: row,
            selected: key === selected,
            divided: i > 0 && key !== selected && above !== selected,
          };
          return (
            <div key={key} data-row={key}>
              {leaving ? (
                <RowGhost onDone={() => done(key)}>
                  <ProjectListRow {...look} />
                </RowGhost>
              ) : (
                <ArrivalGate arrival={arrived.has(key) ? alone : undefined}>
                  <ProjectListRow {...look} onOpen={onOpen} />
                </ArrivalGate>
              )}
            </div>
          );
        })}
      </HeldPlace>
    </ListFlip>
  );
}

/**
 * Shared start value: rows that are there at the first render do not count as arrived.
 */
const nobody: ReadonlySet<string> = new Set();

/** The projects that came with the last change; a further page is not news. */
function useArrived(order: readonly string[]): ReadonlySet<string> {
  const [last, setLast] = useState({ order, arrived: nobody });
  // An unchanged order returns the earlier set, so a row stays marked as arrived over further
  // renders until the order changes again.
  if (keyOrderDiff(last.order, order).change === 'same') return last.arrived;
  // True when all old keys kept their places. From [a, b] to [a, b, c] nothing counts as arrived,
  // from [a, b] to [n, a, b] n does. An empty old order passes as well, so the first load does not
  // animate row by row.
  const isFurtherPage = last.order.every((key, i) => key === order[i]);
  const added = isFurtherPage ? [] : order.filter((key) => !last.order.includes(key));
  const arrived = new Set(added);
  // Stored during rendering. The pass that follows finds the same order and returns above, which
  // ends the loop.
  setLast({ order, arrived });
  return arrived;
}
