import type { ValueListenable } from '../core/notifier';
import { type Provider, provider } from '../core/providers';
import { type AppLifecycle, PageLifecycle } from '../platform/app_lifecycle';
import { AppOrientation } from '../platform/app_orientation';
import { BrowserConnectivity, type Connectivity } from '../platform/connectivity';
import { BrowserFileHandover, type FileHandover } from '../platform/file_handover';
import { type FileStore, openFileStore } from '../platform/file_store';
import { type HostBridge, WindowHostBridge } from '../platform/host_bridge';
import { type KeyValueStorage, MemoryKeyValueStorage } from '../platform/key_value_storage';
import { HostReservedRegions } from '../platform/reserved_regions';
import { BrowserWindowMetrics, type WindowMetrics } from '../platform/window_metrics';

/** What the device offers; tests override each with a stand-in. */
export const storage: Provider<KeyValueStorage> = provider(
  'storage',
  // Start-up gives the browser's, which takes a while to open.
  () => new MemoryKeyValueStorage(),
);

/** In a private window, the browser drops all files once nobody has looked at them for ten minutes. */
const filesLookPause = 4 * 60_000;

export const files: Provider<FileStore> = provider('files', (ref) => {
  const files = openFileStore();
  const look = setInterval(() => void files.list('').catch(() => {}), filesLookPause);
  ref.onDispose(() => clearInterval(look));
  return files;
});

export const fileHandover: Provider<FileHandover> = provider(
  'fileHandover',
  () => new BrowserFileHandover(),
);

export const lifecycle: Provider<AppLifecycle> = provider('lifecycle', (ref) => {
  const lifecycle = new PageLifecycle();
  ref.onDispose(() => lifecycle.dispose());
  return lifecycle;
});

export const connectivity: Provider<Connectivity> = provider('connectivity', (ref) => {
  const connectivity = new BrowserConnectivity();
  ref.onDispose(() => connectivity.dispose());
  return connectivity;
});

export const host: Provider<HostBridge> = provider('host', () => new WindowHostBridge());

/** Which parts of the window the system keeps for itself. */
export const reservedRegions: Provider<HostReservedRegions> = provider('reservedRegions', (ref) => {
  const regions = new HostReservedRegions(ref.get(host));
  ref.onDispose(() => regions.dispose());
  return regions;
});

export const windowMetrics: Provider<ValueListenable<WindowMetrics>> = provider(
  'windowMetrics',
  (ref) => {
    const metrics = new BrowserWindowMetrics();
    ref.onDispose(() => metrics.dispose());
    return metrics;
  },
);

export const orientation: Provider<AppOrientation> = provider(
  'orientation',
  (ref) => new AppOrientation(screen.orientation, ref.get(windowMetrics)),
);
