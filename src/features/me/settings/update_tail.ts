import type { AppUpdateState } from '../../../data/update/app_update_state';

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
