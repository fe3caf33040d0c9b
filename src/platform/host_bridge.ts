import type { Unsubscribe } from '../core/notifier';
import type { JsonMap } from '../core/wire_json';
import type { HostChannels } from './host_channels';

type ArgsOf<Method> = Method extends (...args: infer Args) => unknown ? Args : never;
type CallsOn<Channel, Calls> = {
  [Method in keyof Calls]: [channel: Channel, method: Method, ...args: ArgsOf<Calls[Method]>];
}[keyof Calls];
/** One of the calls that `HostChannels` lists. */
type AppCall = {
  [Channel in keyof HostChannels]: CallsOn<Channel, HostChannels[Channel]['calls']>;
}[keyof HostChannels];

/** Calls between the app and a host app that shows it in a web view. What the host answers is read with care. */
export interface HostBridge {
  /** The host's answer; undefined also when there is no host, or when it fails. */
  call(...call: AppCall): Promise<unknown>;
  /** The same for callers to whom a failure means something; without a host it fails too. */
  callOrThrow(...call: AppCall): Promise<unknown>;
  /** What the host calls in the app on one channel. */
  listen<Channel extends keyof HostChannels>(
    channel: Channel,
    onCall: (method: keyof HostChannels[Channel]['news'], args: unknown) => void,
  ): Unsubscribe;
}

/** What a host puts on `window` before the app starts. `HostChannels` lists what it is called for. */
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

  listen(channel: string, onCall: (method: never, args: unknown) => void): Unsubscribe {
    const onEvent = (event: Event) => {
      const call = (event as CustomEvent<HostCall>).detail;
      if (call.channel === channel) onCall(call.method as never, call.args);
    };
    window.addEventListener(hostCallEvent, onEvent);
    return () => window.removeEventListener(hostCallEvent, onEvent);
  }
}
