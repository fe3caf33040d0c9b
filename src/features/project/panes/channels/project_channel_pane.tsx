/*
 * Lists the groups bound to a project and lets those who may govern it bind or unbind them. The
 * controller's `channels` lane supplies the bindings, while `BoundGroups` reads the group behind
 * each one; a row is shown once both are there. A skeleton covers the pane until the first set is
 * complete. Names of binders and avatars are read separately and fill in later, without holding up
 * the rows.
 */
import { useEffect, useState } from 'react';
import { Emitter } from '../../../../core/notifier';
import { useOwned } from '../../../../core/use_owned';
import { useProvider } from '../../../../core/use_provider';
import { useRead, useValue } from '../../../../core/use_value';
import * as DataProviders from '../../../../data/data_providers';
import * as LaneLimits from '../../../../data/projects/lanes/lane_limits';
import { useMovingRows } from '../../../../motion/list/moving_rows';
import { RowCollapse } from '../../../../motion/list/row_collapse';
import { SkeletonSwap } from '../../../../motion/skeleton';
import type { ProjectChannelView } from '../../../../protocol/channel';
import { KelvoLineIcon } from '../../../../widgets/icons/line_icon';
import { ContactsStateZone } from '../../../../widgets/pages/contacts_state_zone';
import { ProjectLaneLoadingRow, ProjectLaneMore } from '../../../../widgets/rows/project_lane_more';
import type { ProjectDetailController } from '../../detail/project_detail_controller';
import type { ProjectPaneProps } from '../../detail/project_panes';
import { AddRow } from '../add_row';
import { useKnownPeople } from '../use_known_people';
import { BoundGroups } from './bound_groups';
import { ChannelRow } from './channel_row';
import { wantMosaics } from './group_badge';
import styles from './project_channel_pane.module.css';
import { useBindGroups } from './use_bind_groups';
import { useUnbindGroup } from './use_unbind_group';

/** The groups whose agents know the project's background, and where its cards go. */
export function ProjectChannelPane({ controller }: ProjectPaneProps) {
  const { channels } = controller;
  const isLoaded = useRead(channels, (channels) => channels.loaded);
  const hasFailed = useRead(channels, (channels) => channels.error !== undefined);
  const items = useRead(channels, (channels) => channels.items);
  const groups = useBoundGroups(items);
  const known = useValue(groups);
  // A failed or hidden group also has an entry in `known`, so it counts as ready and cannot keep
  // the others waiting.
  const ready = items.filter(({ channelId }) => known.has(channelId));
  // From then on, further groups join the others as they become known.
  const [settled, setSettled] = useState(false);
  // Switches once and never back. With 5 items and 4 answers the skeleton stays; the fifth answer
  // settles the pane, and items from a later page do not bring the skeleton back. A loaded list
  // with no items settles at once, as 0 equals 0.
  if (!settled && isLoaded && ready.length === items.length) setSettled(true);
  // Applies just while nothing has loaded. Once there are rows, an error in the lane does not
  // replace them with this notice.
  if (!isLoaded && hasFailed) {
    return (
      <div data-testid="pch-fail">
        <ContactsStateZone
          failed
          icon={<KelvoLineIcon kind="alert" size={28} />}
          title="绑定群没有载入"
          text="网络或服务暂时不可用。重试不会丢失任何已有进展。"
          top={40}
          onRetry={() => channels.refresh()}
        />
      </div>
    );
  }
  return (
    <SkeletonSwap
      loading={!settled}
      skeleton={
        <div className={styles.loading} data-testid="pch-loading">
          <ProjectLaneLoadingRow label="正在载入绑定群…" />
        </div>
      }
    >
      <Groups controller={controller} items={ready} groups={groups} />
    </SkeletonSwap>
  );
}

/**
 * Defined outside the components, so `useMovingRows` receives the same function on each render.
 */
const idOf = ({ channelId }: ProjectChannelView) => channelId;

function Groups({
  controller,
  items,
  groups,
}: {
  controller: ProjectDetailController;
  items: readonly ProjectChannelView[];
  groups: BoundGroups;
}) {
  // Decides on the add row and the swipe action together. It also gives the first group a divider,
  // since the add row then stands above it.
  const { govern } = useValue(controller.access);
  // Read here for the rows' content, so a group whose entry changes later, for example from
  // 'failed' to a summary, is drawn anew.
  const known = useValue(groups);
  const nameOf = useBinderNames(controller, items);
  // `shown` still holds rows that are leaving, until `done` is called for them after their
  // collapse. The empty notice tests `shown` rather than `items`, and so waits for the last row to
  // fold away.
  const { shown, done } = useMovingRows(items, idOf);
  const bindGroups = useBindGroups(controller);
  const { unbind, swipeRows } = useUnbindGroup(controller);
  const { openRow, busyRows } = swipeRows;
  useEffect(() => {
    // Without `govern` the rows lose their swipe wrapper. Clearing the open row keeps it from
    // standing open again if the right comes back.
    if (!govern) openRow.value = undefined;
  }, [govern, openRow]);
  return (
    <>
      {govern && (
        <AddRow
          label="绑定群聊…"
          data-testid="pch-add"
          onClick={() => {
            // Closes a swiped row first, so it is not still open behind the sheet.
            openRow.value = undefined;
            void bindGroups();
          }}
        />
      )}
      {shown.map(({ key: id, row: { boundAt, boundBy }, born, leaving }, i) => (
        <RowCollapse key={id} born={born} leaving={leaving} onGone={() => done(id)}>
          <ChannelRow
            channelId={id}
            group={known.get(id)}
            binder={nameOf(boundBy)}
            boundAt={boundAt}
            divided={govern || i > 0}
            swipe={govern ? { openRow, busyRows, onUnbind: unbind } : undefined}
          />
        </RowCollapse>
      ))}
      <MoreGroups controller={controller} groups={groups} />
      {shown.length === 0 ? (
        <div data-testid="pch-empty">
          <ContactsStateZone
            icon={<KelvoLineIcon kind="users" size={28} />}
            title="还没有绑定群"
            text="绑定后，群里的数字同事会带上项目背景；在群里发起的任务和 Mission，进展卡也会回到群里。"
            top={40}
          />
        </div>
      ) : (
        <p className={styles.about}>
          绑定后，群里全部数字同事的群会话都会带上项目背景。任务和 Mission
          的进展卡回到发起它的会话：在这个群里发起的，就回到这个群；没有来源会话的任务，进展卡发到全部绑定群。一个群只能绑定一个项目，一个项目可以绑定多个群。
        </p>
      )}
    </>
  );
}

function MoreGroups({
  controller: { channels, home },
  groups,
}: {
  controller: ProjectDetailController;
  groups: BoundGroups;
}) {
  // Counts the loaded bindings, including those whose group has not been read yet and which have
  // no row so far.
  const count = useRead(channels, (channels) => channels.items.length);
  const hasMore = useRead(channels, (channels) => channels.nextCursor !== undefined);
  const isPaging = useRead(channels, (channels) => channels.loadingMore);
  // A new page shows its rows only after their groups are read as well, so the button stays busy
  // through both steps.
  const isFetching = useRead(groups, (groups) => groups.isFetching);
  // Zero stands in while the project's home has not arrived.
  const total = useValue(home)?.project.channelCount ?? 0;
  // Comes after the hooks above, since React needs them to be called in the same order on each
  // render.
  if (!hasMore) return null;
  return (
    <div className={styles.more}>
      <ProjectLaneMore
        label={`展开更多 ${LaneLimits.moreOf('open', total, count)} 个`}
        failText="没有取到更多绑定群，请检查网络后重试"
        busy={isPaging || isFetching}
        data-testid="pch-more"
        onMore={() => channels.more()}
      />
    </div>
  );
}

/** Has the groups and the members in their avatars read. */
function useBoundGroups(items: readonly ProjectChannelView[]): BoundGroups {
  const client = useProvider(DataProviders.restClient);
  const mosaics = useProvider(DataProviders.channelMosaicDirectory);
  const { memberId = '' } = useProvider(DataProviders.authStore).value;
  const groups = useOwned(
    () =>
      new BoundGroups(async (ids) => {
        const batch = await client.fetchChannelBatch(memberId, ids);
        // Not awaited: the rows need just the batch, and the avatars can follow.
        void wantMosaics(mosaics, batch.channels);
        return batch;
      }),
  );
  // Passes the ids of the whole list whenever it changes. `want` leaves out those already answered
  // and asks again for those that failed, so a new page also retries earlier failures.
  useEffect(() => void groups.want(items.map(idOf)), [groups, items]);
  return groups;
}

/** Who bound the groups; the id while nobody knows the name. */
function useBinderNames(
  { projectId, repository }: ProjectDetailController,
  items: readonly ProjectChannelView[],
): (memberId: string) => string {
  // Tells `useKnownPeople` that a lookup has ended and the names are worth reading again.
  const lookedUp = useOwned(() => new Emitter());
  const personOf = useKnownPeople(lookedUp);
  useEffect(() => {
    const unknown = items.map(({ boundBy }) => boundBy).filter((id) => !personOf(id));
    // With every binder known, no lookup is started when the effect runs again.
    if (unknown.length === 0) return;
    void repository.people.lookup(projectId, unknown).then(() => lookedUp.emit());
  }, [items, personOf, repository, projectId, lookedUp]);
  return (id) => personOf(id)?.name ?? id;
}
