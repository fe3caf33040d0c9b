import { type Unsubscribe, type ValueListenable, ValueNotifier } from '../../core/notifier';
import type { Curve } from '../curves';
import type { FrameLoop } from '../frame_loop';
import { MotionDriver } from '../motion_driver';
import type { BackStep } from './back_history';
import type { MotionRoute, RouteMotion } from './motion_route';

/** Lends each open page an entry of the browser's history; see `BackHistory`. */
export interface BackKey {
  hold(onBack: (step: BackStep) => void, isHidden?: () => boolean): () => void;
}

/** Something on a page that may keep it from being closed. */
export interface PopGuard {
  canPop(): boolean;
  /** The member tried to leave, and this guard said no. Without it, there is no way out now. */
  readonly onRefused?: () => void;
}

/** A pushed route: the handle by which its own views, and whoever opened it, close it. */
export class PageEntry<T = unknown> {
  readonly id: number;
  readonly route: MotionRoute<T>;
  /** 0 when the page is away, 1 when it stands. */
  readonly driver: MotionDriver;
  /** Settles as soon as the page is closed, before it has left the screen. */
  readonly result: Promise<T | undefined>;
  /** Settles once the page has left the screen. */
  readonly gone: Promise<void>;
  readonly #stack: PageStack;
  readonly #guards = new Set<PopGuard>();

  /** Made by `PageStack.open`. */
  constructor(
    stack: PageStack,
    id: number,
    route: MotionRoute<T>,
    { result, gone }: Pick<PageEntry<T>, 'result' | 'gone'>,
    loop?: FrameLoop,
  ) {
    this.#stack = stack;
    this.id = id;
    this.route = route;
    this.result = result;
    this.gone = gone;
    this.driver = new MotionDriver({ duration: route.motion.enter, loop });
  }

  /** Whether nothing was opened over it. */
  get isTop(): boolean {
    return this.#stack.entries.value.at(-1) === this;
  }

  /** Whether `maybePop` would close it. */
  get canPop(): boolean {
    return [...this.#guards].every((guard) => guard.canPop());
  }

  /** Whether there is no way out of it now, as while it is sending something. */
  get isLocked(): boolean {
    return [...this.#guards].some((guard) => !guard.canPop() && !guard.onRefused);
  }

  /** Closes the page, whatever its guards say. Does nothing when it is closed already. */
  pop(result?: T): void {
    this.#stack.close([this], result);
  }

  /** Closes the page as the back key does: a guard may refuse, the newest first. True when it closed. */
  maybePop(result?: T): boolean {
    const refusing = [...this.#guards].findLast((guard) => !guard.canPop());
    if (refusing) refusing.onRefused?.();
    else this.pop(result);
    return !refusing;
  }

  guard(guard: PopGuard): Unsubscribe {
    this.#guards.add(guard);
    return () => this.#guards.delete(guard);
  }
}

/** A page on screen, which one that is leaving still is. */
export interface PageLayer {
  readonly entry: PageEntry;
  /** `moving`: on its way in, or under the finger. `standing`: at rest. `leaving`: closed already. */
  readonly phase: 'moving' | 'standing' | 'leaving';
}

/**
 * The pages, sheets, alerts and menus that are open over a root view, the newest on top. `PageStackView`
 * shows them. Each holds one entry of the browser's history, so the back key closes the newest.
 */
export class PageStack {
  /** What is open, the newest last. */
  readonly entries = new ValueNotifier<readonly PageEntry[]>([]);
  /** What is on screen, for `PageStackView`. */
  readonly layers = new ValueNotifier<readonly PageLayer[]>([]);
  readonly #back: BackKey;
  readonly #loop: FrameLoop | undefined;
  readonly #open = new Map<PageEntry, (result: unknown) => void>();
  readonly #onGone = new WeakMap<PageEntry, () => void>();
  #lastId = 0;
  #reduced = false;
  #muted = false;

  constructor(back: BackKey, loop?: FrameLoop) {
    this.#back = back;
    this.#loop = loop;
  }

  /** A stack of its own that shares the back key with this one. */
  forPane(): PageStack {
    return new PageStack(this.#back, this.#loop);
  }

  /** This stack for a part of the app that may go, and then closes what it had opened. */
  share(): PageStackShare {
    return new PageStackShare(this, this.#back);
  }

  /** Opens a route and waits for what it is closed with: undefined when the member just left. */
  push<T>(route: MotionRoute<T>): Promise<T | undefined> {
    return this.open(route).result;
  }

  /** The same for a question: it closes by itself once nothing is `atStake` any more. */
  async ask<T>(route: MotionRoute<T>, atStake?: ValueListenable<boolean>): Promise<T | undefined> {
    const entry = this.open(route);
    const stop = atStake?.listen((isAtStake) => isAtStake || entry.pop());
    const answer = await entry.result;
    stop?.();
    return answer;
  }

  /** The same for whoever must close the page again, or ask about it. */
  open<T>(route: MotionRoute<T>): PageEntry<T> {
    const result = deferred<T | undefined>();
    const gone = deferred<void>();
    const ends = { result: result.promise, gone: gone.promise };
    const entry = new PageEntry(this, ++this.#lastId, route, ends, this.#loop);
    const onBack = ({ shown }: BackStep) => {
      // What the browser has animated must not move a second time.
      if (entry.maybePop() && shown) entry.driver.finish();
    };
    // Pages of a pane wait unseen while another tab is open.
    const release = this.#back.hold(onBack, () => this.#muted);
    const page = entry as PageEntry;
    this.#open.set(page, (value) => {
      release();
      result.settle(value as T | undefined);
    });
    this.#onGone.set(page, gone.settle);
    this.layers.value = [...this.layers.value, { entry: page, phase: 'moving' }];
    this.entries.value = [...this.entries.value, page];
    return entry;
  }

  /** Opens a route in the place of the newest, which stays in sight until the new one covers it. */
  replace<T>(route: MotionRoute<T>): Promise<T | undefined> {
    const replaced = this.entries.value.at(-1);
    const entry = this.open(route);
    replaced?.pop();
    return entry.result;
  }

  /** Closes the newest, whatever its guards say. */
  pop(result?: unknown): void {
    this.entries.value.at(-1)?.pop(result);
  }

  /** Closes the newest as the back key does; false when nothing closed. */
  maybePop(): boolean {
    return this.entries.value.at(-1)?.maybePop() ?? false;
  }

  /** Closes everything that was opened over `kept`, whatever the guards say. */
  popUntil(kept: PageEntry): void {
    const { value } = this.entries;
    if (value.includes(kept)) this.close(value.slice(value.indexOf(kept) + 1));
  }

  popAll(): void {
    this.close(this.entries.value);
  }

  /** Closes several at once. What is hidden goes without a trace, the rest plays its exit. */
  close(closing: readonly PageEntry[], result?: unknown): void {
    const ends = closing.flatMap((entry) => this.#open.get(entry) ?? []);
    if (ends.length === 0) return;
    const { value: layers } = this.layers;
    this.#keepLayers((layer, index) => {
      return !closing.includes(layer.entry) || !isCovered(layers, index);
    });
    for (const entry of closing) this.#setPhase(entry, 'leaving');
    for (const entry of closing) this.#open.delete(entry);
    this.entries.value = this.entries.value.filter((entry) => !closing.includes(entry));
    this.#playExits();
    for (const end of ends) end(result);
  }

  /** For `PageStackView`: the page is on screen now and can come in. */
  enter(entry: PageEntry): void {
    if (!this.#open.has(entry)) return;
    const { enter, curve } = this.motionOf(entry.route);
    this.#run(entry, 1, enter * (1 - entry.driver.value), curve);
  }

  /** For whatever moves a page by hand: `v` is how much of it is left on screen. */
  drag(entry: PageEntry, v: number): void {
    this.#setPhase(entry, 'moving');
    entry.driver.value = v;
  }

  /** Takes a page that was dragged back to its place. */
  settle(entry: PageEntry, duration: number): void {
    if (!this.#open.has(entry)) return;
    this.#run(entry, 1, duration, this.motionOf(entry.route).curve);
  }

  /** For `PageStackView`: how the view it stands in may move. A running animation ends when it may not. */
  setMotion({ reduced, muted }: { reduced: boolean; muted: boolean }): void {
    const stricter = (reduced && !this.#reduced) || (muted && !this.#muted);
    this.#reduced = reduced;
    this.#muted = muted;
    if (stricter) for (const { entry } of this.layers.value) entry.driver.finish();
  }

  get muted(): boolean {
    return this.#muted;
  }

  motionOf(route: MotionRoute<unknown>): RouteMotion {
    return this.#reduced ? route.reducedMotion : route.motion;
  }

  #run(entry: PageEntry, target: 0 | 1, duration: number, curve: Curve): void {
    const run = entry.driver.animateTo(target, this.#muted ? 0 : duration, curve);
    void run.then(() => this.#rested(entry));
  }

  #rested(entry: PageEntry): void {
    const { running, value } = entry.driver;
    const phase = this.layers.value.find((layer) => layer.entry === entry)?.phase;
    if (running || !phase) return;
    if (phase === 'leaving') {
      if (value > 0) return;
      this.#keepLayers((layer) => layer.entry !== entry);
    } else {
      if (value < 1) return;
      this.#setPhase(entry, 'standing');
      const { value: layers } = this.layers;
      this.#keepLayers((layer, index) => layer.phase !== 'leaving' || !isCovered(layers, index));
    }
    this.#playExits();
  }

  #playExits(): void {
    const { value: layers } = this.layers;
    layers.forEach(({ entry, phase }, index) => {
      if (phase !== 'leaving' || entry.driver.status === 'reverse') return;
      // What a page on its way in is about to cover stays where it is until then.
      if (layers.slice(index + 1).some((above) => above.phase === 'moving' && isOpaque(above)))
        return;
      const { exit, curve } = this.motionOf(entry.route);
      this.#run(entry, 0, exit * entry.driver.value, curve);
    });
  }

  #keepLayers(keeps: (layer: PageLayer, index: number) => boolean): void {
    const dropped = this.layers.value.filter((layer, index) => !keeps(layer, index));
    if (dropped.length === 0) return;
    this.layers.value = this.layers.value.filter((layer) => !dropped.includes(layer));
    for (const { entry } of dropped) this.#onGone.get(entry)?.();
  }

  #setPhase(entry: PageEntry, phase: PageLayer['phase']): void {
    const { value: layers } = this.layers;
    if (layers.some((layer) => layer.entry === entry && layer.phase !== phase)) {
      this.layers.value = layers.map((layer) => (layer.entry === entry ? { entry, phase } : layer));
    }
  }
}

/** Shows all that is open, and closes only what was opened through it, with all that lies over that. */
class PageStackShare extends PageStack {
  override readonly entries: PageStack['entries'];
  readonly #whole: PageStack;
  readonly #own = new WeakSet<PageEntry>();

  constructor(whole: PageStack, back: BackKey) {
    super(back);
    this.#whole = whole;
    this.entries = whole.entries;
  }

  override open<T>(route: MotionRoute<T>): PageEntry<T> {
    const entry = this.#whole.open(route);
    if (!route.actsAlone) this.#own.add(entry as PageEntry);
    return entry;
  }

  override popAll(): void {
    this.#popFrom((entry) => this.#own.has(entry));
  }

  /** The part of the app is gone. What is being sent goes on without it. */
  leave(): void {
    this.#popFrom((entry) => this.#own.has(entry) && !entry.isLocked);
  }

  override close(closing: readonly PageEntry[], result?: unknown): void {
    this.#whole.close(closing, result);
  }

  #popFrom(isFirst: (entry: PageEntry) => boolean): void {
    const { value: open } = this.entries;
    const first = open.findIndex(isFirst);
    if (first >= 0) this.close(open.slice(first));
  }
}

/** Whether a page that stands hides the layer at `index`; -1 asks for the root view. */
export function isCovered(layers: readonly PageLayer[], index: number): boolean {
  return layers.slice(index + 1).some((above) => above.phase === 'standing' && isOpaque(above));
}

/**
 * The page that moves the layer at `index` aside: the next one over it. One that is leaving has no say any more once
 * another page comes in.
 */
export function slidingOver(layers: readonly PageLayer[], index: number): PageEntry | undefined {
  const above = layers.slice(index + 1);
  const next = above.findIndex(({ phase }) => phase !== 'leaving');
  const near = next < 0 ? above : above.slice(0, next + 1);
  return near.findLast(({ entry }) => entry.route.shiftsBeneath)?.entry;
}

/** Whether something is open over the layer that leaves it in sight, and takes the focus from it. */
export function isUnderPanel(layers: readonly PageLayer[], index: number): boolean {
  return layers
    .slice(index + 1)
    .some(
      ({ entry: { route }, phase }) =>
        phase !== 'leaving' && route.barrier !== undefined && !route.leavesFocus,
    );
}

function isOpaque({ entry }: PageLayer): boolean {
  return entry.route.opaque;
}

function deferred<T>(): { promise: Promise<T>; settle: (value: T) => void } {
  let settle: (value: T) => void = () => {};
  const promise = new Promise<T>((resolve) => {
    settle = resolve;
  });
  return { promise, settle };
}
