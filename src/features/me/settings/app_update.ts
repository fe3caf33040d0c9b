import type { ValueListenable } from '../../../core/notifier';

/** What the settings show of the app's own update. */
export interface AppUpdateState {
  readonly offer: { readonly version: string } | undefined;
  readonly phase: 'none' | 'running' | 'paused' | 'failed' | 'done';
  /** Bytes of the package that are here, and all of them. */
  readonly received: number;
  readonly total: number | undefined;
}

export interface AppUpdateCenter extends ValueListenable<AppUpdateState> {
  /** Checks for an update, or shows the one that is being fetched; then there is no answer. */
  rowTap(): Promise<'none' | 'available' | 'failed' | undefined>;
}

export interface UpdateTail {
  readonly text: string;
  /** There is something for the member to do. */
  readonly dot: boolean;
}

/** What stands at the end of the row while nothing is being checked. */
export function updateTail(
  { offer, phase, received, total }: AppUpdateState,
  zh: boolean,
): UpdateTail {
  if (!offer) return { text: '', dot: false };
  if (phase === 'done') return { text: zh ? '待安装' : 'Ready to Install', dot: true };
  if (phase !== 'running') return { text: `v${offer.version}`, dot: true };
  if (!total || total < 0) return { text: '', dot: false };
  const percent = Math.min(100, Math.max(0, Math.floor((received * 100) / total)));
  return { text: `${percent}%`, dot: false };
}
