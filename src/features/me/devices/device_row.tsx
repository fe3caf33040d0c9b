/*
 * Draws one device as a pressable row, with a second button that copies the storage path. It keeps
 * no device data itself: the wording comes from `DeviceTexts`, and presses go to the `actions`
 * handed in. A press on the main part passes the row's rectangle, measured at that moment, so that
 * the menu can be placed against the row as it stands then.
 */
import { useRef } from 'react';
import { useBusyGrace } from '../../../motion/busy_grace';
import { PreserveSwitcher, TextSwap } from '../../../motion/content_swap';
import { Pressable } from '../../../motion/pressable';
import type { DeviceView } from '../../../protocol/device';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { KelvoSpinLoader } from '../../../widgets/loaders/spin_loader';
import styles from './device_row.module.css';
import * as DeviceTexts from './device_texts';
import type { DeviceActions } from './use_device_actions';

/** A computer: its name, whether it is there, and where it keeps its agents' data. */
export function DeviceRow({
  device,
  deleting,
  actions,
}: {
  device: DeviceView;
  deleting: boolean;
  actions: DeviceActions;
}) {
  // An empty path counts as a missing one: the row then shows the placeholder text and no copy
  // button, so `copyPath` is not called from here without a path.
  const { deviceId, online, dataDirPath } = device;
  const row = useRef<HTMLDivElement>(null);
  // Only the icon follows this value. The disabled buttons and the spoken label follow `deleting`
  // itself, so a second press is blocked without waiting for the icon to change.
  const spinning = useBusyGrace(deleting);
  return (
    <div ref={row} className={styles.row}>
      <Pressable
        kind="chrome"
        delayed
        className={styles.content}
        disabled={deleting}
        data-testid={`dv-row-${deviceId}`}
        onClick={() => void actions.open(device, row.current?.getBoundingClientRect())}
      >
        <span
          className={styles.tile}
          {...(deleting && { role: 'img', 'aria-label': '正在删除…' })}
          data-testid={`dv-tile-${deviceId}`}
        >
          <PreserveSwitcher swapKey={spinning}>
            {spinning ? <KelvoSpinLoader size={16} /> : <KelvoLineIcon kind="monitor" size={18} />}
          </PreserveSwitcher>
        </span>
        <span className={styles.texts}>
          <span className={styles.name} data-testid={`dv-name-${deviceId}`}>
            <TextSwap text={DeviceTexts.nameOf(device)} wraps />
          </span>
          <span className={styles.status} data-testid={`dv-status-${deviceId}`}>
            <span className={styles.dot} data-online={online || undefined} />
            <TextSwap text={DeviceTexts.statusOf(device)} wraps className={styles.statusText} />
          </span>
          <span className={styles.path} data-missing={!dataDirPath || undefined}>
            {dataDirPath || '未上报'}
          </span>
        </span>
      </Pressable>
      {dataDirPath && (
        <Pressable
          kind="text"
          className={styles.copy}
          aria-label="复制存储路径"
          disabled={deleting}
          data-testid={`dv-copy-${deviceId}`}
          onClick={() => void actions.copyPath(dataDirPath)}
        >
          <KelvoLineIcon kind="copy" size={20} />
        </Pressable>
      )}
    </div>
  );
}
