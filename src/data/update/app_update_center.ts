/*
 * Turns the server's update document into an offer and leads it through download, verification and
 * installing, with the dialog's box and phase as its state. A check passes its offer to `#take`,
 * which fits it to the present state, and opens the dialog if it should. Taps run through `#act`,
 * one at a time, and ask the server again before they go on to `#get` or `#launchInstall`. Since
 * nearly every step awaits something, the code looks again afterwards whether the dialog was
 * closed, the center disposed or the offer replaced. State changes go through `#set`, which does
 * nothing after `dispose`.
 */
import { ValueNotifier } from '../../core/notifier';
import { sameValue } from '../../core/same_value';
import type { AppUpdateBridge } from './app_update_bridge';
import {
  AppUpdateDownloadCancelled,
  AppUpdateDownloadError,
  type AppUpdatePackage,
} from './app_update_package';
import * as AppUpdateRule from './app_update_rule';
import {
  type AppUpdateCheckResult,
  type AppUpdateFailure,
  type AppUpdateState,
  fittingBox,
  noUpdate,
} from './app_update_state';
import { RunningDownload } from './running_download';

interface AppUpdateSetup {
  /** The running version. */
  current: string;
  server: string;
  /** The server's document about updates. */
  fetchOffer: () => Promise<unknown>;
  packages: Pick<AppUpdatePackage, 'complete' | 'download' | 'delete' | 'cleanup'>;
  bridge: Pick<
    AppUpdateBridge,
    'apkInfo' | 'canInstall' | 'openInstallSettings' | 'openUrl' | 'install'
  >;
  lastRun: { read(): Promise<string | undefined>; write(version: string): Promise<void> };
  now: () => number;
}

/**
 * Milliseconds between showing `ready` and installing without a tap.
 */
const installPause = 300;
/** How long a tap waits for the server's newest word. */
const recheckTime = 3000;

/** Looks for newer versions of the app, fetches them and has them installed. Its state says what the dialog shows. */
export class AppUpdateCenter extends ValueNotifier<AppUpdateState> {
  readonly #setup: AppUpdateSetup;
  /**
   * Undefined until the first check, and until then a return to the app starts none.
   */
  #lastCheckAt: number | undefined;
  /**
   * Begins with the rule's value for no document and is replaced after each check that got an
   * answer.
   */
  #interval = AppUpdateRule.interval(undefined);
  /** The versions for which the dialog has opened by itself. */
  readonly #offered = new Set<string>();
  /**
   * The check under way, shared by whoever asks meanwhile.
   */
  #checking: Promise<AppUpdateCheckResult> | undefined;
  readonly #download: RunningDownload;
  #foreground = true;
  /**
   * Set by `openSettings` and used up by the next return to the app.
   */
  #awaitingSettings = false;
  #acting = false;
  /** Rises when the member closes the dialog: what a tap in it began then ends. */
  #closeCount = 0;
  #installTimer: ReturnType<typeof setTimeout> | undefined;
  #disposed = false;

  constructor(setup: AppUpdateSetup) {
    super(noUpdate, sameValue);
    this.#setup = setup;
    const { packages, now } = setup;
    this.#download = new RunningDownload({
      packages,
      now,
      onProgress: (progress) => this.#set(progress),
    });
  }

  /** The version that the app has just been updated to, if it has. */
  async startup(): Promise<string | undefined> {
    const { current, lastRun, packages } = this.#setup;
    let updated = false;
    try {
      const last = await lastRun.read();
      // A first start has no last version, and an unreadable one does not parse; neither counts as
      // an update. From 0.1.33 to 0.1.34 does.
      updated =
        last !== undefined &&
        AppUpdateRule.parse(last) !== undefined &&
        AppUpdateRule.compare(current, last) > 0;
      if (last !== current) await lastRun.write(current);
    } catch (error) {
      console.debug(`[AppUpdate] 读写上次版本失败：${error}`);
      // The comparison may have said yes before the write failed. The old version is then still
      // stored, so the next start can report the update.
      updated = false;
    }
    await packages.cleanup(undefined).catch(logCleanup);
    return updated ? current : undefined;
  }

  /** Several at once are one. */
  check({ userAsked = false } = {}): Promise<AppUpdateCheckResult> {
    // A call that joins a running check has its `userAsked` ignored. The field is cleared on
    // failure too, or no later check could start.
    this.#checking ??= this.#check(userAsked).finally(() => {
      this.#checking = undefined;
    });
    return this.#checking;
  }

  setForeground(foreground: boolean): void {
    // Only the step from background to foreground counts; a repeated true does nothing.
    const returns = foreground && !this.#foreground;
    this.#foreground = foreground;
    if (!returns) return;
    // Coming back from the settings looks at the permission only and skips the timed check.
    if (this.#awaitingSettings) {
      this.#awaitingSettings = false;
      if (this.value.box === 'perm') void this.#checkPermission();
      return;
    }
    const last = this.#lastCheckAt;
    if (last !== undefined && this.#setup.now() - last >= this.#interval) void this.check();
  }

  /** The row in the settings: shows the update that is being fetched, else looks for one. */
  async rowTap(): Promise<AppUpdateCheckResult | undefined> {
    const { offer, phase } = this.value;
    // These two phases are shown as they are, without asking the server.
    if (offer && (phase === 'running' || phase === 'done')) {
      this.#open();
      return undefined;
    }
    const result = await this.check({ userAsked: true });
    // It may have joined a check that nobody asked for.
    if (result === 'available') this.#open();
    return result;
  }

  close(): void {
    const { box, offer } = this.value;
    // A forced offer cannot be closed, so `#closeCount` does not rise and actions under way go on.
    if (!box || offer?.forced) return;
    this.#closeCount += 1;
    this.#set({ box: undefined, permError: false });
  }

  update(): Promise<void> {
    return this.#act(async (isClosed) => {
      if (!this.value.offer?.url) return;
      await this.#recheck();
      // `#get` reads the offer afresh, so a newer version found by the recheck is the one fetched.
      if (!isClosed()) await this.#get(isClosed);
    });
  }

  install(): Promise<void> {
    return this.#act(async (isClosed) => {
      const changed = await this.#recheck();
      if (isClosed()) return;
      // The package on the device belongs to the former version, so the new one has to be fetched
      // first.
      if (changed) return this.#get(isClosed);
      if (this.value.box !== 'ready') return;
      const allowed = await this.#setup.bridge.canInstall();
      if (isClosed()) return;
      if (allowed) await this.#launchInstall();
      else this.#set({ box: 'perm', permError: false });
    });
  }

  async browser(): Promise<void> {
    const url = this.value.offer?.url;
    if (!url) return;
    await this.#setup.bridge.openUrl(url);
    this.close();
  }

  cancelDownload(): void {
    if (this.value.phase !== 'running') return;
    this.#download.stop();
    // The download's promise rejects only later, so the state is set here for the dialog to react
    // at once.
    this.#set({ phase: 'paused', box: 'prompt' });
  }

  async openSettings(): Promise<void> {
    // Set before the call, because the app may leave the foreground and come back before the host
    // answers.
    this.#awaitingSettings = true;
    await this.#setup.bridge.openInstallSettings();
  }

  override dispose(): void {
    // Comes first, so that whatever the stopped download still reports no longer reaches the
    // state.
    this.#disposed = true;
    this.#download.stop();
    clearTimeout(this.#installTimer);
    super.dispose();
  }

  async #check(userAsked: boolean): Promise<AppUpdateCheckResult> {
    const { current, server, fetchOffer, packages, now } = this.#setup;
    // Taken before the fetch, so a failed check also counts for the interval and is not repeated
    // at every return.
    this.#lastCheckAt = now();
    let offer: AppUpdateRule.AppUpdateOffer | undefined;
    try {
      const body = await fetchOffer();
      offer = body === undefined ? undefined : AppUpdateRule.judge(body, { current, server });
      this.#interval = AppUpdateRule.interval(body);
    } catch (error) {
      console.debug(`[AppUpdate] 检查失败：${error}`);
      return 'failed';
    }
    if (this.#disposed) return 'failed';
    // Must come before `#open`, which picks the box from the offer and phase set here.
    await this.#take(offer);
    await packages.cleanup({ version: offer?.version }).catch(logCleanup);
    if (!offer) return 'none';
    // An optional offer opens the dialog by itself once per version. A forced one does so at each
    // check, and a check the member asked for always does.
    if (offer.forced || userAsked || !this.#offered.has(offer.version)) {
      this.#offered.add(offer.version);
      this.#open();
    }
    return 'available';
  }

  async #take(offer: AppUpdateRule.AppUpdateOffer | undefined): Promise<void> {
    const isHere =
      offer?.url !== undefined &&
      (await this.#setup.packages.complete(offer.version)) !== undefined;
    // Read after the await, since the state may have changed while the package was looked up.
    const before = this.value.offer;
    const isOther = before !== undefined && before.version !== offer?.version;
    if (!offer || isOther) this.#download.stop();
    const { box } = this.value;
    if (!offer) return this.#set(noUpdate);
    // Another version drops progress and failure of the old one; the same version keeps them, so a
    // check does not disturb a running download.
    const kept = isOther ? noUpdate : this.value;
    // A package already on the device skips the download, but only from `none`, so running, paused
    // and failed stay as they are.
    const phase = kept.phase === 'none' && isHere ? 'done' : kept.phase;
    const next: AppUpdateState = { ...kept, offer, phase };
    // The box is also wrong when a link appears while it says `nourl`, or vanishes while it says
    // something else. A closed box stays closed either way.
    const misfits = isOther || (box === 'nourl') !== (offer.url === undefined);
    this.#set({ ...next, box: box && misfits ? fittingBox(next) : box });
  }

  #open(): void {
    if (!this.value.box) this.#set({ box: fittingBox(this.value), permError: false });
  }

  /** One action at a time: whatever is tapped meanwhile is ignored. */
  async #act(action: (isClosed: () => boolean) => Promise<void>): Promise<void> {
    if (this.#acting) return;
    this.#acting = true;
    // Remembered at the start: if the member closes the dialog during an await, the numbers differ
    // and the action ends at its next look.
    const count = this.#closeCount;
    try {
      await action(() => this.#disposed || count !== this.#closeCount);
    } finally {
      this.#acting = false;
    }
  }

  /** Whether the server offers another version by now. */
  async #recheck(): Promise<boolean> {
    const version = this.value.offer?.version;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const timeout = new Promise<void>((resolve) => {
      timer = setTimeout(() => {
        console.debug(`[AppUpdate] 点击时检查超时，照 ${version} 走`);
        resolve();
      }, recheckTime);
    });
    // After three seconds the tap goes on with the known offer. The check itself is not stopped
    // and may still change the state later.
    await Promise.race([this.check(), timeout]);
    clearTimeout(timer);
    // True as well when the offer has been withdrawn; `#get` then finds no link and ends.
    return this.value.offer?.version !== version;
  }

  async #get(isClosed: () => boolean): Promise<void> {
    if (!this.value.offer?.url) return;
    const allowed = await this.#setup.bridge.canInstall();
    if (isClosed()) return;
    if (allowed) await this.#proceed({ fromUser: true });
    else this.#set({ box: 'perm', permError: false });
  }

  async #checkPermission(): Promise<void> {
    const allowed = await this.#setup.bridge.canInstall();
    // The box may have changed while the host was asked, and then the answer is of no use.
    if (this.value.box !== 'perm') return;
    if (allowed) await this.#proceed({ fromUser: false });
    else this.#set({ permError: true });
  }

  async #proceed({ fromUser }: { fromUser: boolean }): Promise<void> {
    const { offer, phase } = this.value;
    if (!offer?.url) return;
    const { version, url } = offer;
    const isHere = phase === 'done' || (await this.#setup.packages.complete(version));
    // The lookup takes time, so a version that is no longer offered must not be fetched.
    if (this.#disposed || this.value.offer?.version !== version) return;
    // Not awaited on purpose of the lock: `#act` would otherwise stay busy for the whole download
    // and ignore other taps.
    if (!isHere) return void this.#fetch({ version, url });
    this.#set({ phase: 'done', box: 'ready', permError: false });
    // A tap has asked the server just before, while a return from the settings has not, so only
    // the latter rechecks.
    this.#installSoon({ recheck: !fromUser });
  }

  async #fetch({ version, url }: { version: string; url: string }): Promise<void> {
    this.#set({ phase: 'running', failure: undefined, box: 'dl', permError: false });
    // Stays undefined when the download throws, so neither branch at the end runs: the catch has
    // set the state by then.
    let isWhole: boolean | undefined;
    try {
      isWhole = await this.#download.run({ version, url }, () => this.#verified(version));
    } catch (error) {
      if (error instanceof AppUpdateDownloadCancelled) this.#set({ phase: 'paused' });
      else if (error instanceof AppUpdateDownloadError) this.#fail(error.failure, error.need);
      else {
        console.debug(`[AppUpdate] 下载异常：${error}`);
        this.#fail('net');
      }
    }
    if (isWhole) this.#downloaded();
    else if (isWhole === false) await this.#dropBroken(version);
  }

  #downloaded(): void {
    // Read before `#set` replaces the box. Only a member who is watching the download gets the
    // installer without a tap.
    const installs = this.value.box === 'dl' && this.#foreground;
    const { received, total } = this.#download.progress;
    this.#set({ phase: 'done', received: total ?? received, box: 'ready', permError: false });
    if (installs) this.#installSoon({ recheck: true });
  }

  #fail(failure: AppUpdateFailure, needBytes = 0): void {
    this.#set({ phase: 'failed', failure, needBytes, box: 'fail', permError: false });
  }

  /** Leaves the member a moment to see that the package is here. */
  #installSoon({ recheck }: { recheck: boolean }): void {
    // A new start replaces the waiting one, so at most one install is pending.
    clearTimeout(this.#installTimer);
    this.#installTimer = setTimeout(() => {
      // Closing the dialog or leaving the app within the pause calls the install off.
      if (!this.#isReady) return;
      if (recheck) void this.#act((isClosed) => this.#installLatest(isClosed));
      else void this.#launchInstall();
    }, installPause);
  }

  get #isReady(): boolean {
    return this.value.box === 'ready' && this.#foreground;
  }

  async #installLatest(isClosed: () => boolean): Promise<void> {
    const changed = await this.#recheck();
    if (isClosed()) return;
    if (changed) await this.#get(isClosed);
    else if (this.#isReady) await this.#launchInstall();
  }

  async #launchInstall(): Promise<void> {
    const version = this.value.offer?.version;
    if (version === undefined) return;
    const { packages, bridge } = this.#setup;
    const apk = await packages.complete(version);
    // Verified again right before installing, as the package may have been here since an earlier
    // run without a check in this one.
    if (apk && (await this.#verified(version))) await bridge.install(apk);
    else if (!this.#disposed) await this.#dropBroken(version);
  }

  /** Whether the package is whole, and the app's own in that version. */
  async #verified(version: string): Promise<boolean> {
    const { packages, bridge } = this.#setup;
    const apk = await packages.complete(version);
    const info = apk && (await bridge.apkInfo(apk));
    // All three must hold. With 0.2.0 offered, a package of the app that says 9.9.9 is refused,
    // and so is one the host cannot read.
    return info !== undefined && info.packageName === info.self && info.versionName === version;
  }

  async #dropBroken(version: string): Promise<void> {
    // If deleting fails, that is only logged, and the member still sees the failure.
    await this.#setup.packages.delete(version).catch(logCleanup);
    this.#fail('broken');
  }

  #set(change: Partial<AppUpdateState>): void {
    // Merges into the present state, so fields not named in `change` keep their value.
    if (!this.#disposed) this.value = { ...this.value, ...change };
  }
}

function logCleanup(error: unknown): void {
  console.debug(`[AppUpdate] 清理旧包失败：${error}`);
}
