/*
 * Runs what a member can do with a device: rename it, delete it or copy its path. `open` shows a
 * sheet that answers with the chosen function, which then runs on the device that was pressed. The
 * changes themselves go through the `DeviceList`, while this code asks, checks and reports. After
 * a change that succeeded, the member's agents are read again. Since dialogs and requests take
 * time, `isShown` is asked again before the member is shown a next question or an error about a
 * delete.
 */
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { useIsShown } from '../../../core/use_is_shown';
import { useProvider } from '../../../core/use_provider';
import { asInt } from '../../../core/wire_json';
import * as DataProviders from '../../../data/data_providers';
import * as MotionRoutes from '../../../motion/pages/motion_routes';
import { useRootStack } from '../../../motion/pages/page_context';
import type { DeviceView } from '../../../protocol/device';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { KelvoAlertFrame } from '../../../widgets/overlays/alert_frame';
import { alertBarrier, useOverlays } from '../../../widgets/overlays/kelvo_overlays';
import { useOverlayFrame } from '../../../widgets/overlays/overlay_frame';
import { KelvoSheetItem } from '../../../widgets/overlays/sheet_item';
import { useReports } from '../../../widgets/overlays/use_reports';
import { useOfflineGuard } from '../../../widgets/pages/use_offline_guard';
import { SheetTitle } from '../sheet_title';
import { deviceDeletions } from './device_deletions';
import type { DeviceList } from './device_list';
import * as DeviceTexts from './device_texts';

export interface DeviceActions {
  /** Asks what to do with the device, whose row is at `anchor`. */
  open(device: DeviceView, anchor: DOMRect | undefined): Promise<void>;
  copyPath(path: string): Promise<void>;
}

export function useDeviceActions(list: DeviceList): DeviceActions {
  const overlays = useOverlays();
  const stack = useRootStack();
  const { pad } = useOverlayFrame();
  const resync = useProvider(DataProviders.resyncCoordinator);
  const deletions = useProvider(deviceDeletions);
  const reports = useReports();
  const isOffline = useOfflineGuard();
  const isShown = useIsShown();

  async function rename({ deviceId, deviceName }: DeviceView) {
    // Set only when the server took the name, so closing the alert or saving the same name causes
    // no refresh.
    let renamed = false;
    // Answers undefined when all is well, or else the text of the problem.
    const save = async (text: string) => {
      const name = text.trim();
      const problem = DeviceTexts.nameError(name);
      // For an unchanged name `problem` is undefined, which counts as success without a request: "
      // Mac " typed over "Mac" is trimmed and ends here.
      if (problem || name === deviceName) return problem;
      try {
        await list.rename(deviceId, name);
        renamed = true;
        return undefined;
      } catch (error) {
        return DeviceTexts.renameFailed(error);
      }
    };
    await overlays.actionAlert(save, {
      title: '给这台电脑改名',
      confirmLabel: '保存',
      field: { kind: 'text', value: deviceName },
    });
    if (renamed) await resync.refreshMyAgents();
  }

  // The first two checks use what the row knows and spare a request that would be refused. The row
  // may be out of date, so the server can still refuse for the same reasons, and `tellRefusal`
  // handles that.
  async function remove(device: DeviceView) {
    const { selfOnline, agentCount = 0 } = device;
    if (selfOnline) return explain(device, DeviceTexts.selfOnlineText);
    if (agentCount > 0) return explain(device, DeviceTexts.hasAgentsText(agentCount));
    const agreed = await overlays.confirmDanger({
      title: `删除「${DeviceTexts.nameOf(device)}」？`,
      message: DeviceTexts.deleteText(device),
      confirmLabel: '删除',
    });
    // While the question stood open, the page may have been left or a delete of the same device
    // may have begun.
    if (!agreed || !isShown() || list.isDeleting(device.deviceId)) return;
    try {
      await list.delete(device.deviceId);
    } catch (error) {
      // After a failure nothing below may run, whether or not the page is there to tell of it.
      if (isShown()) await tellRefusal(device, error);
      return;
    }
    // Also when the page is gone: with the device its guide has gone too.
    void resync.refreshMyAgents();
    deletions.emit();
    reports.done(`已删除「${DeviceTexts.nameOf(device)}」`, 'check');
  }

  async function tellRefusal(device: DeviceView, error: unknown) {
    // An error of another kind gives an undefined `code` and so ends in the general failure
    // message.
    const { code, details } = error instanceof KelvoApiError ? error : {};
    if (code !== 'DEVICE_ONLINE' && code !== 'DEVICE_HAS_AGENTS') {
      reports.failed(DeviceTexts.deleteFailed(device, error));
      return;
    }
    // The count comes from the error, not from the row: `remove` gets this far only if the row
    // showed no agents. An undefined or zero count gives a text without a number.
    const text =
      code === 'DEVICE_ONLINE'
        ? DeviceTexts.selfOnlineText
        : DeviceTexts.hasAgentsText(asInt(details?.agentCount));
    await explain(device, text);
  }

  async function explain(device: DeviceView, body: string) {
    await stack.push(
      MotionRoutes.dialog(
        (page) => (
          <KelvoAlertFrame
            title={`还不能删除「${DeviceTexts.nameOf(device)}」`}
            body={body}
            actions={[{ label: '知道了', primary: true, onClick: () => page.pop() }]}
          />
        ),
        alertBarrier,
      ),
    );
  }

  return {
    async open(device, anchor) {
      // The sheet pops with the function itself. `remove` fits `typeof rename` because both take a
      // device and answer a promise of nothing.
      const action = await overlays.showSheet<typeof rename>(
        (page, isPopover) => (
          <>
            {!isPopover && <SheetTitle text={DeviceTexts.nameOf(device)} />}
            <KelvoSheetItem
              icon={<KelvoLineIcon kind="edit" size={20} />}
              label="改名…"
              compact={isPopover}
              data-testid="dv-act-rename"
              onClick={() => page.pop(rename)}
            />
            <KelvoSheetItem
              icon={<KelvoLineIcon kind="trash" size={20} />}
              label="删除设备…"
              compact={isPopover}
              data-testid="dv-act-delete"
              onClick={() => page.pop(remove)}
            />
          </>
        ),
        { preferPopover: pad, anchor },
      );
      // The action starts only after the sheet has closed with a choice. The offline guard comes
      // last, so it is not asked when nothing was chosen or the page has gone.
      if (action && isShown() && !isOffline()) await action(device);
    },
    async copyPath(path) {
      // Reading `navigator.clipboard` belongs inside the `try`: browsers leave it undefined in
      // insecure contexts, and that error then ends in the same message as a refused permission.
      try {
        await navigator.clipboard.writeText(path);
        reports.done('存储路径已复制', 'check');
      } catch {
        reports.failed('没能复制路径，请手动选中路径复制');
      }
    },
  };
}
