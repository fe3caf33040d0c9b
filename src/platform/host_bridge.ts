import type { Unsubscribe } from '../core/notifier';
import type { JsonMap } from '../core/wire_json';

/** Calls between the app and a host app that shows it in a web view. */
export interface HostBridge {
  /** The host's answer; undefined also when there is no host, or when it fails. */
  call(channel: string, method: string, args?: JsonMap): Promise<unknown>;
  /** The same for callers to whom a failure means something; without a host it fails too. */
  callOrThrow(channel: string, method: string, args?: JsonMap): Promise<unknown>;
  /** What the host calls in the app on one channel. */
  listen(channel: string, onCall: (method: string, args: unknown) => void): Unsubscribe;
}

/** What a host puts on `window` before the app starts. */
export interface KelvoHost {
  /** Whether the device shows keys for back and home at the lower edge. */
  readonly navigationKeys?: boolean;
  /** Whether it installs new versions of itself, on `kelvo_mobile/app_update`. */
  readonly installsUpdates?: boolean;
  call(channel: string, method: string, args?: JsonMap): Promise<unknown>;
}

/** The host calls the app by dispatching this event on `window`, a `HostCall` as its detail. */
export const hostCallEvent = 'kelvo-host-call';

export interface HostCall {
  readonly channel: string;
  readonly method: string;
  readonly args?: unknown;
}

export class WindowHostBridge implements HostBridge {
  async call(channel: string, method: string, args?: JsonMap): Promise<unknown> {
    try {
      return await this.callOrThrow(channel, method, args);
    } catch {
      return undefined;
    }
  }

  async callOrThrow(channel: string, method: string, args?: JsonMap): Promise<unknown> {
    const { kelvoHost } = window as { kelvoHost?: KelvoHost };
    if (!kelvoHost) throw new Error(`no host for ${channel} ${method}`);
    return kelvoHost.call(channel, method, args);
  }

  listen(channel: string, onCall: (method: string, args: unknown) => void): Unsubscribe {
    const onEvent = (event: Event) => {
      const call = (event as CustomEvent<HostCall>).detail;
      if (call.channel === channel) onCall(call.method, call.args);
    };
    window.addEventListener(hostCallEvent, onEvent);
    return () => window.removeEventListener(hostCallEvent, onEvent);
  }
}
