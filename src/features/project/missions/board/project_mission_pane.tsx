/*
 * Shows a project's missions in two sections, running and ended, each read from its own paged list
 * of the repository. Both lists go through one hook that asks for the load and follows their
 * state, and the rows of both share one way to name people and one way to open a mission. A first
 * load that failed puts a retry in place of the whole pane. Until the running list and the
 * project's home are there, a skeleton stands; with no missions at all, the pane offers a way to
 * the project's first channel.
 */
import { useEffect, useState } from 'react';
import { useProvider } from '../../../../core/use_provider';
import { useRead, useValue } from '../../../../core/use_value';
import * as DataProviders from '../../../../data/data_providers';
import type { ProjectPagedList } from '../../../../data/project_paged_list';
import * as LaneLimits from '../../../../data/projects/lanes/lane_limits';
import { ArriveFade } from '../../../../motion/arrive_fade';
import { TextSwap } from '../../../../motion/content_swap';
import { FoldReveal } from '../../../../motion/fold';
import { usePageStack } from '../../../../motion/pages/page_context';
import { Pressable } from '../../../../motion/pressable';
import { SkeletonSwap } from '../../../../motion/skeleton';
import { useTapPlace } from '../../../../motion/use_tap_place';
import type { MissionView } from '../../../../protocol/mission';
import { KelvoLineIcon } from '../../../../widgets/icons/line_icon';
import { ContactsStateZone } from '../../../../widgets/pages/contacts_state_zone';
import { ProjectLaneLoadingRow, ProjectLaneMore } from '../../../../widgets/rows/project_lane_more';
import { chatOpener } from '../../../chat/chat_opener';
import type { ProjectDetailController } from '../../detail/project_detail_controller';
import type { ProjectPaneProps } from '../../detail/project_panes';
import { projectOpener } from '../../project_opener';
import styles from './project_mission_pane.module.css';
import { ProjectMissionRow, ProjectMissionSkeletonRow } from './project_mission_row';
import { useMissionPeople } from './use_mission_people';

type MissionList = ProjectPagedList<MissionView>;

/** The missions of a project: those that run, then those that have ended. */
export function ProjectMissionPane({ controller }: ProjectPaneProps) {
  // The key makes another project a new component, so the fold and all else that the hooks hold
  // start afresh instead of carrying over.
  return <Missions key={controller.projectId} controller={controller} />;
}

function Missions({ controller }: { controller: ProjectDetailController }) {
  const { projectId, repository } = controller;
  const [isFolded, setFolded] = useState(false);
  const active = useMissionList(repository.missionsOf(projectId, false));
  // The ended missions are asked for only while their section is unfolded. It starts unfolded, so
  // both lists are asked for at first.
  const closed = useMissionList(repository.missionsOf(projectId, true), !isFolded);
  const personOf = useMissionPeople(controller, [...active.items, ...closed.items]);
  const onOpen = useOpenMission(projectId);
  const home = useValue(controller.home);

  // A failure of the ended list counts only while its section is unfolded; folded away, it must
  // not take the running missions off the screen.
  if (active.hasFailed || (closed.hasFailed && !isFolded)) {
    // Only lists that failed are loaded again. The fold is not looked at here: if the running list
    // failed, a folded ended list that failed too is retried with it.
    const failed = [active, closed].filter(({ hasFailed }) => hasFailed);
    return (
      <div data-testid="mission-tab-fail">
        <ContactsStateZone
          failed
          icon={<KelvoLineIcon kind="alert" size={26} />}
          title="Mission 列表没能载入"
          top={64}
          onRetry={() => Promise.all(failed.map(({ list }) => list.refresh()))}
        />
      </div>
    );
  }
  const counts = home?.missionCounts;
  // The home counts every ended mission, the list only the rows loaded so far: 7 completed and 2
  // cancelled make 9, even with 5 rows here. The rows stand in while the home is unknown.
  const endedCount = counts ? counts.completed + counts.cancelled : closed.items.length;
  // Either source is enough. A count of 9 with no rows yet keeps the section up with its loading
  // row, and rows that have come show even if the count still says 0.
  const hasEnded = endedCount > 0 || closed.items.length > 0;
  const hasActive = active.items.length > 0;
  const rows = { personOf, onOpen };
  return (
    <SkeletonSwap loading={!active.isLoaded || !home} skeleton={<Skeleton />}>
      {!hasActive && !hasEnded ? (
        <NoMissions controller={controller} />
      ) : (
        <div className={styles.list} data-testid="mission-tab-list">
          {hasActive && (
            <section>
              <div className={styles.head}>
                <Title text="进行中" count={counts?.active ?? active.items.length} />
              </div>
              <Rows missions={active} total={counts?.active ?? 0} name="active" {...rows} />
            </section>
          )}
          {hasEnded && (
            <section>
              <div className={styles.head}>
                <Title text="已收官" count={endedCount} />
                <Pressable
                  kind="text"
                  className={styles.fold}
                  aria-expanded={!isFolded}
                  onClick={() => setFolded(!isFolded)}
                >
                  <TextSwap text={isFolded ? '展开' : '收起'} />
                </Pressable>
              </div>
              <FoldReveal open={!isFolded} dropWhenClosed>
                {closed.isLoaded ? (
                  <Rows missions={closed} total={endedCount} name="closed" {...rows} />
                ) : (
                  <ArriveFade grace>
                    <ProjectLaneLoadingRow
                      label="正在载入 Mission…"
                      data-testid="mission-closed-loading"
                    />
                  </ArriveFade>
                )}
              </FoldReveal>
            </section>
          )}
        </div>
      )}
    </SkeletonSwap>
  );
}

interface ShownMissions {
  readonly list: MissionList;
  readonly items: readonly MissionView[];
  readonly isLoaded: boolean;
  /**
   * An error counts only while nothing has loaded; on a list that has loaded, the rows stay and no
   * retry takes their place.
   */
  readonly hasFailed: boolean;
}

/** Loads the list for as long as it is `wanted`. */
function useMissionList(list: MissionList, wanted = true): ShownMissions {
  // Runs again when the list is another one or `wanted` turns true, so each unfolding calls
  // `ensure` once more. There is no cleanup: folding does not stop a load under way. The promise
  // is let go, since the outcome is read from the list below.
  useEffect(() => {
    if (wanted) void list.ensure();
  }, [list, wanted]);
  return {
    list,
    items: useRead(list, (list) => list.items),
    isLoaded: useRead(list, (list) => list.loaded),
    hasFailed: useRead(list, (list) => list.error !== undefined && !list.loaded),
  };
}

function Title({ text, count }: { text: string; count: number }) {
  return (
    <h3 className={styles.title}>
      {text}
      <TextSwap text={`${count}`} className={styles.count} />
    </h3>
  );
}

/**
 * The rows loaded so far and, below them, the way to the next page. `total` serves only the label
 * of that button, together with the number of rows shown.
 */
function Rows({
  missions: { list, items },
  total,
  name,
  personOf,
  onOpen,
}: {
  missions: ShownMissions;
  /** 0 when it is not known. */
  total: number;
  name: string;
} & Pick<Parameters<typeof ProjectMissionRow>[0], 'personOf' | 'onOpen'>) {
  // The cursor decides whether there is more, not `total`, which may be 0 for unknown or out of
  // step with the rows.
  const hasMore = useRead(list, (list) => list.nextCursor !== undefined);
  const isPaging = useRead(list, (list) => list.loadingMore);
  return (
    <>
      {items.map((mission, i) => (
        <ProjectMissionRow
          key={mission.missionId}
          mission={mission}
          personOf={personOf}
          divided={i > 0}
          onOpen={onOpen}
        />
      ))}
      {hasMore && (
        <ProjectLaneMore
          label={`展开更多 ${LaneLimits.moreOf('open', total, items.length)} 个`}
          failText="没有取到更多 Mission，请检查网络后重试"
          busy={isPaging}
          onMore={() => list.more()}
          data-testid={`mission-more-${name}`}
        />
      )}
    </>
  );
}

/**
 * The placeholder rows hold no text, so the label here is what a screen reader gets while the
 * missions load.
 */
function Skeleton() {
  return (
    <div role="status" aria-label="正在载入 Mission…">
      {[0, 1, 2, 3].map((row) => (
        <ProjectMissionSkeletonRow key={row} />
      ))}
    </div>
  );
}

/**
 * Here the zone's `onRetry` is what the action button does: it leads to a chat, nothing is loaded
 * again.
 */
function NoMissions({ controller }: { controller: ProjectDetailController }) {
  const openChat = useProvider(chatOpener);
  const chats = useProvider(DataProviders.channelRepository);
  const stack = usePageStack();
  const noteTap = useTapPlace();
  const goToGroup = async () => {
    // Has to come before the wait below, so that the later check is about the place where the tap
    // was made.
    const isInSight = noteTap();
    const { channels, home } = controller;
    // Waits for the channels only if the home counts some. With a count of 0, or no home yet, it
    // goes on at once with what is there.
    if (!channels.loaded && home.value?.project.channelCount) await channels.ensure();
    // The member may have gone elsewhere during the wait; a chat must not open over what they look
    // at now.
    if (!isInSight()) return;
    const [first] = channels.items;
    // No channel to open, be it that there is none or that none has come: the channels tab is
    // shown instead.
    if (!first) {
      controller.selectTab('channels');
      return;
    }
    const { channelId } = first;
    chats.clearMentioned(channelId);
    openChat(stack, { channelId, title: chats.channelOf(channelId)?.name ?? '' });
  };
  return (
    <div data-testid="mission-tab-zero">
      <ContactsStateZone
        icon={<KelvoLineIcon kind="flag" size={26} />}
        title="还没有 Mission"
        text="在绑定群里 @数字同事 说出你的目标，它会立项并协调执行。"
        top={64}
        action="去绑定群发起"
        onRetry={goToGroup}
      />
    </div>
  );
}

/**
 * Binds the project and the page stack, so that a row needs to hand over no more than its
 * mission's id.
 */
function useOpenMission(projectId: string): (missionId: string) => void {
  const opener = useProvider(projectOpener);
  const stack = usePageStack();
  return (missionId) => opener.mission(stack, projectId, missionId);
}
