import type { SystemReservedRegions } from '../core/duo_strip_regions';
import type { BiometricAnswer } from './biometrics';

/**
 * All that the app and a host app say to each other, by channel: `calls` are the app's, with the answers that it expects;
 * `news` are the host's. A host may leave out any of them: the app then does without.
 */
export interface HostChannels {
  /** The system's push service. */
  'kelvo_mobile/push': {
    calls: {
      setup(args: { appKey: string; channel: string; production: boolean; debug: boolean }): void;
      /** Comes with `setup`: the service learns nothing about the device or its place. */
      disableSensitiveCollect(): void;
      requestRequiredPermission(): void;
      /** The service's name for this device; empty while it has none. */
      getRegistrationID(): string;
      /** The one that launched the app, if one did. */
      getLaunchAppNotification(): PushNotification | undefined;
      setBadge(args: { badge: number }): void;
      clearNotification(args: { notificationId: number }): void;
    };
    news: {
      connected(): void;
      notificationOpened(event: PushNotification): void;
      notificationReceived(event: PushNotification): void;
    };
  };
  /** New versions of the host itself; see `KelvoHost.installsUpdates`. */
  'kelvo_mobile/app_update': {
    calls: {
      apkInfo(
        args: PackageFile,
      ):
        | { packageName: string; versionName: string /** The host's own package. */; self: string }
        | undefined;
      canInstall(): boolean;
      openInstallSettings(): void;
      /** In the browser. */
      openUrl(args: { url: string }): void;
      install(args: PackageFile): void;
    };
    news: Record<never, never>;
  };
  /** What other apps share. The host keeps each batch in a folder until it is released. */
  'kelvo_mobile/share_inbox': {
    calls: {
      /** With `restore`, also those that were handed over to an earlier run and not released. */
      takePending(args: { restore: boolean }): { batches: { dir: string; manifest: string }[] };
      readFile(args: { dir: string; path: string }): Blob | undefined;
      release(args: { dir: string }): void;
    };
    news: { pendingChanged(): void };
  };
  /** The device's check of a finger or a face, for web views that have none themselves. */
  'kelvo_mobile/biometrics': {
    calls: {
      canCheck(): boolean;
      isEnrolled(): boolean;
      authenticate(args: { title: string; hint: string; cancel: string }): BiometricAnswer;
    };
    news: Record<never, never>;
  };
  'kelvo_mobile/app_lock': {
    calls: {
      /** Where the member allows biometrics, or sets them up. */
      openSettings(): void;
      errorHaptic(): void;
      /** Whether the system's list of recent apps shows only a blank in place of the app. */
      setRecentsHidden(args: { hidden: boolean }): void;
    };
    news: Record<never, never>;
  };
  /** The back key, where nothing is left to go back to. */
  'kelvo_mobile/root_back': { calls: { moveTaskToBack(): void }; news: Record<never, never> };
  /** The system's back swipe, which the page on top follows. */
  'kelvo_mobile/back_gesture': {
    calls: Record<never, never>;
    news: {
      start(event: BackSwipe): void;
      progress(event: BackSwipe): void;
      commit(): void;
      cancel(): void;
    };
  };
  /** The parts of the window that the system keeps for itself, on devices with a hinge. */
  'kelvo_mobile/reserved_regions': {
    calls: { report(): SystemReservedRegions };
    news: { changed(report: SystemReservedRegions): void };
  };
}

/** `extras` is what the server attached: "kind", "projectId", "taskId", "channelId". */
type PushNotification = {
  extras: Readonly<Record<string, unknown>>;
};

type PackageFile = {
  path: string;
  file: File;
};

type BackSwipe = {
  /** Where the finger is, in CSS pixels from the left, where the system tells. */
  x?: number;
  /** The system's own measure of the swipe, from 0 to 1. */
  progress: number;
  edge: 'left' | 'right';
  /** A key rather than a finger. */
  fromButton?: boolean;
};
