import type { DuoWindow } from './duo_layout';
import * as DuoStripDock from './duo_strip_dock';
import type { SystemReservedRegions } from './duo_strip_regions';
import { type Unsubscribe, type ValueListenable, ValueNotifier } from './notifier';
import { sameValue } from './same_value';

interface ReservedRegions {
  readonly report: ValueListenable<SystemReservedRegions | undefined>;
  /** The first report is still awaited. */
  readonly pending: ValueListenable<boolean>;
  refresh(): unknown;
}

/** How long the window may differ from what the host tells, as it does while the device is turned. */
const settleTime = 450;
const askAgainAfter = 60;

/**
 * Decides where the tab bar stands. While window and host disagree, no bar is shown at the foot, which would
 * have to leave again at once; after a while the window is believed.
 */
export class DuoStripDockController {
  readonly layout: ValueNotifier<DuoStripDock.DuoStripDockLayout>;
  readonly hideBottomBar = new ValueNotifier(false);
  readonly #window: ValueListenable<DuoWindow>;
  readonly #regions: ReservedRegions;
  readonly #stops: readonly Unsubscribe[];
  #timers: readonly ReturnType<typeof setTimeout>[] = [];
  /** The disagreement has lasted too long. */
  #settled = false;

  constructor(window: ValueListenable<DuoWindow>, regions: ReservedRegions) {
    this.#window = window;
    this.#regions = regions;
    this.layout = new ValueNotifier(
      DuoStripDock.resolve(regions.report.value, window.value),
      sameValue,
    );
    const update = () => this.#update();
    this.#stops = [
      window.listen((now, before) => {
        if (sameWindow(now, before)) return;
        this.#settled = false;
        update();
      }),
      regions.report.listen(update),
      regions.pending.listen(update),
    ];
    update();
  }

  dispose(): void {
    for (const stop of this.#stops) stop();
    this.#stopTimers();
    this.layout.dispose();
    this.hideBottomBar.dispose();
  }

  #update(): void {
    const { report, pending } = this.#regions;
    const window = this.#window.value;
    const layout = DuoStripDock.resolve(report.value, window);
    const docked = layout.capsule !== undefined;
    const mismatch =
      !docked && DuoStripDock.isTransientMismatch(report.value, window, pending.value);
    if (!mismatch) this.#settled = false;
    if (!mismatch || this.#settled) this.#stopTimers();
    else if (this.#timers.length === 0) {
      this.#timers = [
        setTimeout(() => this.#regions.refresh(), askAgainAfter),
        setTimeout(() => {
          this.#settled = true;
          this.#update();
        }, settleTime),
      ];
    }
    this.layout.value = layout;
    this.hideBottomBar.value = docked || (mismatch && !this.#settled);
  }

  #stopTimers(): void {
    for (const timer of this.#timers) clearTimeout(timer);
    this.#timers = [];
  }
}

function sameWindow(a: DuoWindow, b: DuoWindow): boolean {
  return a.width === b.width && a.height === b.height && sameValue(a.viewPadding, b.viewPadding);
}
