import type { AppUpdateOffer } from './app_update_rule';

/** Where the package of the offer stands. `paused` and `failed` leave what has arrived for the next try. */
type AppUpdatePhase = 'none' | 'running' | 'paused' | 'failed' | 'done';

/**
 * What the dialog says: there is a new version; the app may not install it yet; it is on its way; that failed; it can
 * be installed; it cannot be downloaded yet.
 */
export type AppUpdateBox = 'prompt' | 'perm' | 'dl' | 'fail' | 'ready' | 'nourl';

/** The connection, the address, the space on the device, or the package itself. */
export type AppUpdateFailure = 'net' | 'link' | 'space' | 'broken';

export type AppUpdateCheckResult = 'none' | 'available' | 'failed';

export interface AppUpdateState {
  readonly offer: AppUpdateOffer | undefined;
  readonly phase: AppUpdatePhase;
  /** Bytes of the package that are here, and all of them. */
  readonly received: number;
  readonly total: number | undefined;
  readonly failure: AppUpdateFailure | undefined;
  /** Bytes that the device lacks, as far as that is known. */
  readonly needBytes: number;
  /** Undefined while no dialog should be open. */
  readonly box: AppUpdateBox | undefined;
  /** The member came back from the settings without having allowed installs. */
  readonly permError: boolean;
}

export const noUpdate: AppUpdateState = {
  offer: undefined,
  phase: 'none',
  received: 0,
  total: undefined,
  failure: undefined,
  needBytes: 0,
  box: undefined,
  permError: false,
};

export function fittingBox({ offer, phase }: AppUpdateState): AppUpdateBox {
  if (!offer?.url) return 'nourl';
  if (phase === 'running') return 'dl';
  return phase === 'done' ? 'ready' : 'prompt';
}
