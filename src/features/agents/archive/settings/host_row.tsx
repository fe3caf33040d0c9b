/*
 * Shows the device an agent runs on and leads its owner through a move to another. While a move is
 * pending, the row shows the new device in place of the old one. A tap loads the devices, opens
 * the options, asks for consent if there is a host to leave, and then has the controller rehost.
 * Each wait is followed by a check, so a tap left behind goes no further.
 */
import { useIsShown } from '../../../../core/use_is_shown';
import { useValue } from '../../../../core/use_value';
import { useTapPlace } from '../../../../motion/use_tap_place';
import { useOverlays } from '../../../../widgets/overlays/kelvo_overlays';
import { KelvoGroupRow } from '../../../../widgets/rows/group_row';
import { deviceLabel } from '../agent_archive_controller';
import { useOutcomeToast } from '../use_outcome_toast';
import { hostOptions, rehostQuestion } from './archive_pickers';
import { useOptionSheet } from './option_sheet';
import { OnlineDetail, SettingValue } from './setting_value';
import { type SettingProps, useRowAnchor } from './use_row_anchor';

/** The device that the agent runs on; its owner can move it to another one. */
export function HostRow({ controller, agent }: SettingProps) {
  const pending = useValue(controller.host);
  const moving = useValue(controller.host.slow);
  const loading = useValue(controller.devicesLoading);
  const { row, anchor } = useRowAnchor();
  const choose = useChooseHost({ controller, agent });
  const { hostDeviceId, hostDeviceName, hostDeviceOnline } = agent;
  // The id, the label and the online state all prefer the pending device, so the row doesn't mix
  // two devices. `??` keeps a pending online of false: a move from an online host to an offline
  // device shows offline.
  const id = pending?.deviceId ?? hostDeviceId;
  const label = pending ? deviceLabel(pending) : hostDeviceName || hostDeviceId;
  const online = pending?.online ?? hostDeviceOnline === true;
  // The swap key joins id and online state, so a device that only goes offline changes the key
  // too.
  return (
    <div ref={row}>
      <KelvoGroupRow
        title="宿主设备"
        value={
          <SettingValue
            swapKey={`${id}|${online}`}
            slow={moving || loading}
            value={label || '未绑定设备'}
            detail={id && <OnlineDetail online={online} />}
          />
        }
        valueMuted={!id}
        topDivider
        chevron
        onClick={() => void choose(anchor())}
      />
    </div>
  );
}

function useChooseHost({ controller, agent }: SettingProps) {
  const openOptions = useOptionSheet();
  const overlays = useOverlays();
  const tell = useOutcomeToast();
  const isShown = useIsShown();
  const noteTap = useTapPlace();
  return async (anchor: DOMRect | undefined) => {
    // Noted before the devices load; the function that comes back is asked after that wait, and
    // decides whether the options still open.
    const isInSight = noteTap();
    const { devices, outcome } = await controller.loadDevices();
    // Told before the check below, so a failed load is heard of even when no options will open.
    tell(outcome);
    if (!devices || !isInSight()) return;
    const device = await openOptions(hostOptions(devices, agent.hostDeviceId), anchor);
    // No device means that the sheet was closed or that the current host was chosen again.
    if (!device || !isShown()) return;
    // A first binding leaves no memory behind on another device, so it goes ahead without the
    // question.
    const isMove = !!agent.hostDeviceId;
    if (isMove && !(await overlays.confirmDanger(rehostQuestion(agent.name, device)))) return;
    // Asked once more, since the section can go while the question stands open.
    if (isShown()) tell(await controller.rehost(device));
  };
}
