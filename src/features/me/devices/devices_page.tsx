/*
 * Shows the devices page around one `DeviceList`, which is loaded on mount and whose phase picks
 * the skeleton, the retry zone or the rows. Removal takes two steps: the list first marks a row as
 * leaving, and drops it only when the row's exit has ended and `rowGone` is called. When the last
 * row goes, the whole block fades instead, and `emptied` then clears the list.
 */
import { useEffect } from 'react';
import { useIsShown } from '../../../core/use_is_shown';
import { useOwned } from '../../../core/use_owned';
import { useProvider } from '../../../core/use_provider';
import { useRead } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import { ExitOut } from '../../../motion/exit_out';
import { RowCollapse } from '../../../motion/list/row_collapse';
import { SkeletonSwap } from '../../../motion/skeleton';
import type { DeviceView } from '../../../protocol/device';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { MeSkeletonCard } from '../../../widgets/loaders/skeleton_card';
import { useReports } from '../../../widgets/overlays/use_reports';
import { ContactsNavScaffold } from '../../../widgets/pages/contacts_nav_scaffold';
import { ContactsStateZone } from '../../../widgets/pages/contacts_state_zone';
import { PageBanner } from '../../../widgets/pages/page_banner';
import { KelvoGroupDivided } from '../../../widgets/rows/group_divided';
import { KelvoGroupSection } from '../../../widgets/rows/group_section';
import { ProjectLaneMore } from '../../../widgets/rows/project_lane_more';
import { DeviceList } from './device_list';
import { DeviceRow } from './device_row';
import styles from './devices_page.module.css';
import { type DeviceActions, useDeviceActions } from './use_device_actions';

const moreFailed = '没有取到更多设备，请检查网络后重试';

/** The computers on which the member's agents run. */
export function DevicesPage() {
  const client = useProvider(DataProviders.restClient);
  const reads = useProvider(DataProviders.steadyReads);
  const list = useOwned(() => new DeviceList(client, reads));
  // A retry does not set the phase back to 'loading', so the failure zone stays on screen until a
  // load succeeds.
  const phase = useRead(list, (list) => list.phase);
  // `void` keeps the effect from returning the promise, since React expects an effect to return a
  // cleanup function or nothing.
  useEffect(() => void list.load(), [list]);
  return (
    <ContactsNavScaffold title="设备与存储" titleAlways grouped banner={<PageBanner />}>
      <div className={styles.page}>
        <SkeletonSwap loading={phase === 'loading'} skeleton={<MeSkeletonCard rows={2} />}>
          {phase === 'failed' ? (
            <ContactsStateZone
              failed
              top={80}
              icon={<KelvoLineIcon kind="alert" size={26} />}
              title="没能载入设备列表"
              onRetry={() => list.load()}
            />
          ) : (
            <Devices list={list} />
          )}
        </SkeletonSwap>
      </div>
    </ContactsNavScaffold>
  );
}

function Devices({ list }: { list: DeviceList }) {
  const devices = useRead(list, (list) => list.devices);
  const hasMore = useRead(list, (list) => list.hasMore);
  const emptying = useRead(list, (list) => list.emptying);
  const loadingMore = useRead(list, (list) => list.loadingMore);
  // Rows on their way out are not counted, and the plus sign tells that the server has more. With
  // 20 rows loaded, one of them leaving and a further page to come, this reads "19+ 台".
  const count = useRead(list, (list) => `${list.count}${list.hasMore ? '+' : ''} 台`);
  const actions = useDeviceActions(list);
  const reports = useReports();
  const isShown = useIsShown();
  // `rowGone` fetches further pages when the last loaded row has gone, and answers false if that
  // fails. The member learns of it only while the page is still shown.
  const onGone = async (deviceId: string) => {
    if (!(await list.rowGone(deviceId)) && isShown()) reports.failed(moreFailed);
  };
  // The empty state has to wait for all three. With `hasMore`, the loaded rows may be gone while
  // the next page is still being fetched; with `emptying`, the block must stay mounted until its
  // fade ends, or `emptied` would not be called.
  if (devices.length === 0 && !hasMore && !emptying) {
    return (
      <ContactsStateZone
        top={80}
        icon={<KelvoLineIcon kind="drive" size={26} />}
        title="还没有设备"
        text="启动数字同事服务的设备会自动登记在这里，并显示各自的数据存储位置。"
        data-testid="dv-empty"
      />
    );
  }
  return (
    <>
      <ExitOut leaving={emptying} shape="fade" onGone={() => list.emptied()}>
        <KelvoGroupSection
          data-testid="dv-list"
          title="设备"
          titleTrailing={count}
          animateText
          footer="数字同事的数据存在运行它的那台设备上。"
        >
          {devices.map((device, index) => (
            <ListedDevice
              key={device.deviceId}
              list={list}
              device={device}
              first={index === 0}
              actions={actions}
              onGone={() => void onGone(device.deviceId)}
            />
          ))}
        </KelvoGroupSection>
      </ExitOut>
      {hasMore && (
        <ProjectLaneMore
          label="展开更多设备"
          failText={moreFailed}
          busy={loadingMore}
          onMore={() => list.more()}
          data-testid="dv-more"
        />
      )}
    </>
  );
}

/**
 * Joins a row to its state in the list. The list changes its sets of ids in place, so the flags
 * are read as booleans for this one id, which do differ after a change.
 */
function ListedDevice({
  list,
  device,
  first,
  actions,
  onGone,
}: {
  list: DeviceList;
  device: DeviceView;
  first: boolean;
  actions: DeviceActions;
  onGone: () => void;
}) {
  const { deviceId } = device;
  const born = useRead(list, (list) => list.isBorn(deviceId));
  const leaving = useRead(list, (list) => list.isLeaving(deviceId));
  const deleting = useRead(list, (list) => list.isDeleting(deviceId));
  // Every row but the first gets a divider. A leaving row still holds its index, so the second row
  // becomes the first only after `rowGone` has removed the one above it.
  const row = <DeviceRow device={device} deleting={deleting} actions={actions} />;
  return (
    <RowCollapse born={born} leaving={leaving} onGone={onGone}>
      {first ? row : <KelvoGroupDivided>{row}</KelvoGroupDivided>}
    </RowCollapse>
  );
}
