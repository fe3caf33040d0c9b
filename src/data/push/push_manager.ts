import type { Unsubscribe } from '../../core/notifier';
import { nowMs } from '../../core/time_stamp_util';
import type { AppLifecycle, AppLifecycleState } from '../../platform/app_lifecycle';
import { DeviceReport } from './device_report';
import { PushBadge, type UnreadTotal } from './push_badge';
import type { PushGateway } from './push_gateway';
import {
  androidNotificationIdFromEvent,
  openTargetFromEvent,
  type PushOpenTarget,
  sameTarget,
} from './push_open_target';

interface PushManagerSetup {
  gateway: PushGateway;
  lifecycle: AppLifecycle;
  currentMemberId(): string | undefined;
  /** Registers the device for pushes to the signed-in member. */
  reportDevice(registrationId: string, platform: string): Promise<unknown>;
  unread: UnreadTotal;
}

/** One tap may be told twice. */
const repeatSpan = 3000;

/**
 * The app's side of the push service: registers the device, keeps the icon's badge, and hands what
 * a tapped notification is about to whoever can open it.
 */
export class PushManager {
  readonly #setup: PushManagerSetup;
  readonly #device: DeviceReport;
  readonly #badge: PushBadge;
  #subscriptions: readonly Unsubscribe[] | undefined;
  #registrationIdListener: ((id: string) => void) | undefined;

  #opener: ((target: PushOpenTarget) => void) | undefined;
  #opensHeld = false;
  #pendingOpen: PushOpenTarget | undefined;
  #lastOpened: PushOpenTarget | undefined;
  #lastOpenedAt = 0;

  constructor(setup: PushManagerSetup) {
    const { gateway, lifecycle, currentMemberId, reportDevice, unread } = setup;
    this.#setup = setup;
    this.#device = new DeviceReport({ reportDevice, currentMemberId });
    this.#badge = new PushBadge({
      unread,
      lifecycle,
      currentMemberId,
      setBadge: (count) => gateway.setBadge(count),
    });
  }

  /** The push service's name for this device, once it has given one. */
  get registrationId(): string | undefined {
    return this.#device.registrationId;
  }

  /** Sets the service up, once; also before anyone is signed in. */
  init(): void {
    if (this.#subscriptions) return;
    const { gateway, lifecycle } = this.#setup;
    this.#subscriptions = [
      lifecycle.state.listen((state) => this.#onLifecycle(state)),
      gateway.addEventHandler({
        onConnected: () => this.#refreshRegistrationId(),
        onNotificationOpened: (event) => this.#stashOpen(openTargetFromEvent(event)),
        onNotificationReceived: (event) => this.#onReceived(event),
      }),
    ];
    this.#badge.attach();
    ignoreFailure(gateway.setup());
    ignoreFailure(
      gateway.getLaunchAppNotification().then((event) => {
        this.#stashOpen(openTargetFromEvent(event));
      }),
    );
    this.#refreshRegistrationId();
  }

  handleLoggedIn(): void {
    this.init();
    ignoreFailure(this.#setup.gateway.requestRequiredPermission());
    this.#refreshRegistrationId();
    this.#device.reportAnew();
    this.#badge.syncAnew();
  }

  handleLoggedOut(): void {
    this.#device.clearOnLogout();
    this.#badge.clearOnLogout();
    this.#pendingOpen = undefined;
  }

  /** Hears every registration id, the known one at once. */
  attachRegistrationIdListener(listener: (id: string) => void): void {
    this.#registrationIdListener = listener;
    if (this.registrationId) listener(this.registrationId);
  }

  attachOpener(opener: (target: PushOpenTarget) => void): void {
    this.#opener = opener;
    this.#flushPendingOpen();
  }

  detachOpener(): void {
    this.#opener = undefined;
  }

  /** While held, as under the app lock, a tap waits. */
  holdOpens(held: boolean): void {
    if (held === this.#opensHeld) return;
    this.#opensHeld = held;
    if (!held && this.#setup.currentMemberId()) this.#flushPendingOpen();
  }

  dispose(): void {
    for (const unsubscribe of this.#subscriptions ?? []) unsubscribe();
    this.#device.dispose();
    this.#badge.dispose();
  }

  #refreshRegistrationId(): void {
    ignoreFailure(
      this.#setup.gateway.getRegistrationID().then((id) => {
        if (!id) return;
        this.#device.setRegistrationId(id);
        this.#registrationIdListener?.(id);
      }),
    );
  }

  #onLifecycle(state: AppLifecycleState): void {
    if (state === 'inactive' || state === 'paused') {
      this.#badge.sync();
    } else if (state === 'resumed' && this.#setup.currentMemberId()) {
      this.#badge.syncAnew();
      this.#device.reportAnew();
    }
  }

  /** The member who is in the app needs no notification of it in the tray. */
  #onReceived(event: unknown): void {
    if (this.#setup.lifecycle.state.value !== 'resumed') return;
    const id = androidNotificationIdFromEvent(event);
    if (id !== undefined) ignoreFailure(this.#setup.gateway.clearNotification(id));
  }

  #stashOpen(target: PushOpenTarget | undefined): void {
    if (!target) return;
    this.#pendingOpen = target;
    this.#flushPendingOpen();
  }

  #flushPendingOpen(): void {
    const target = this.#pendingOpen;
    if (!target || !this.#opener || this.#opensHeld) return;
    this.#pendingOpen = undefined;
    const now = nowMs();
    if (sameTarget(target, this.#lastOpened) && now - this.#lastOpenedAt < repeatSpan) return;
    this.#lastOpened = target;
    this.#lastOpenedAt = now;
    this.#opener(target);
  }
}

/** The app works without the service; the next occasion tries again. */
function ignoreFailure(work: Promise<unknown>): void {
  work.catch(() => {});
}
