import { asMap, asText } from '../../core/wire_json';
import type { HostBridge } from '../../platform/host_bridge';

const channel = 'kelvo_mobile/app_update';

export interface AppUpdateApkInfo {
  readonly packageName: string | undefined;
  readonly versionName: string | undefined;
  /** The name of the running app's own package. */
  readonly self: string;
}

/** What only the host app can do about an update. It gets a package as a `File`. Its failures count as a no. */
export class AppUpdateBridge {
  readonly #host: Pick<HostBridge, 'call'>;

  constructor(host: Pick<HostBridge, 'call'>) {
    this.#host = host;
  }

  async apkInfo(apk: File): Promise<AppUpdateApkInfo | undefined> {
    const info = asMap(await this.#host.call(channel, 'apkInfo', { path: apk.name, file: apk }));
    return (
      info && {
        packageName: asText(info.packageName),
        versionName: asText(info.versionName),
        self: asText(info.self) ?? '',
      }
    );
  }

  async canInstall(): Promise<boolean> {
    return (await this.#host.call(channel, 'canInstall')) === true;
  }

  /** Where the member allows the app to install packages. */
  async openInstallSettings(): Promise<void> {
    await this.#host.call(channel, 'openInstallSettings');
  }

  /** In the browser. */
  async openUrl(url: string): Promise<void> {
    await this.#host.call(channel, 'openUrl', { url });
  }

  /** Hands the package to the system, which asks the member. */
  async install(apk: File): Promise<void> {
    await this.#host.call(channel, 'install', { path: apk.name, file: apk });
  }
}
