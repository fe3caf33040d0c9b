import type { HostBridge } from '../../platform/host_bridge';

const channel = 'kelvo_mobile/app_lock';

/** What the lock wants of the device. Where there is no host app for it, most of it does not happen. */
export class AppLockPlatform {
  readonly #host: HostBridge;

  constructor(host: HostBridge) {
    this.#host = host;
  }

  /** Where the member allows biometrics, or sets them up. */
  async openSettings(): Promise<void> {
    await this.#host.call(channel, 'openSettings');
  }

  errorHaptic(): void {
    this.#host.callOrThrow(channel, 'errorHaptic').catch(() => navigator.vibrate?.([30, 50, 30]));
  }

  /** Whether the system's list of recent apps shows only a blank in place of the app. */
  async setRecentsHidden(hidden: boolean): Promise<void> {
    await this.#host.call(channel, 'setRecentsHidden', { hidden });
  }

  /** Leaves the app as the home key does. */
  async moveToBack(): Promise<void> {
    await this.#host.call('kelvo_mobile/root_back', 'moveTaskToBack');
  }
}
