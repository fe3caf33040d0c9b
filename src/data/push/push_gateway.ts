import type { Unsubscribe } from '../../core/notifier';
import type { HostBridge } from '../../platform/host_bridge';

export interface PushEvents {
  /** The service knows this device (again). */
  onConnected(): void;
  onNotificationOpened(event: unknown): void;
  onNotificationReceived(event: unknown): void;
}

/** The device's push service. Each operation may fail; none of them is needed for the app to work. */
export interface PushGateway {
  addEventHandler(events: PushEvents): Unsubscribe;
  /** Starts the service, which collects nothing about the device or its place. */
  setup(): Promise<void>;
  requestRequiredPermission(): Promise<void>;
  /** The service's name for this device; empty while it has none. */
  getRegistrationID(): Promise<string>;
  /** The event of the notification that launched the app, if one did. */
  getLaunchAppNotification(): Promise<unknown>;
  /** The number on the app's icon. */
  setBadge(count: number): Promise<void>;
  clearNotification(id: number): Promise<void>;
}

const channel = 'kelvo_mobile/push';

/** The push service of a host app. A plain browser has none: only the badge works there. */
export class HostPushGateway implements PushGateway {
  readonly #host: HostBridge;

  constructor(host: HostBridge) {
    this.#host = host;
  }

  addEventHandler(events: PushEvents): Unsubscribe {
    return this.#host.listen(channel, (method, event) => {
      if (method === 'connected') events.onConnected();
      else if (method === 'notificationOpened') events.onNotificationOpened(event);
      else if (method === 'notificationReceived') events.onNotificationReceived(event);
    });
  }

  async setup(): Promise<void> {
    const started = this.#host.call(channel, 'setup', {
      appKey: import.meta.env.VITE_PUSH_APP_KEY ?? '',
      channel: 'developer-default',
      production: true,
      debug: false,
    });
    // Before the service is asked for anything.
    await Promise.all([started, this.#host.call(channel, 'disableSensitiveCollect')]);
  }

  async requestRequiredPermission(): Promise<void> {
    await this.#host.call(channel, 'requestRequiredPermission');
  }

  async getRegistrationID(): Promise<string> {
    const id = await this.#host.call(channel, 'getRegistrationID');
    return typeof id === 'string' ? id : '';
  }

  getLaunchAppNotification(): Promise<unknown> {
    return this.#host.call(channel, 'getLaunchAppNotification');
  }

  async setBadge(count: number): Promise<void> {
    await this.#host.call(channel, 'setBadge', { badge: count });
    await navigator.setAppBadge?.(count);
  }

  async clearNotification(id: number): Promise<void> {
    await this.#host.call(channel, 'clearNotification', { notificationId: id });
  }
}
