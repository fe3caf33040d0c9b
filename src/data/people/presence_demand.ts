export type PresenceKind = 'agent' | 'human';

export interface PresenceReads {
  /** Tries again what could not be read. */
  read(read: () => Promise<unknown>): Promise<void>;
}

interface PresenceDemandSetup {
  reads: PresenceReads;
  /** Reads a batch and stores it, unless `isStale` says by then that it came too late. */
  load: (batch: {
    kind: PresenceKind;
    ids: readonly string[];
    isStale: () => boolean;
  }) => Promise<void>;
  /** The id is no longer followed. */
  forget: (id: string, kind: PresenceKind) => void;
}

const trackedLimit = 2000;
const batchSize = 200;
const flushDelay = 50;
/** How many of the last wanted ids are read again on each connect. */
const reconnectCount = 200;

/** The ids of one kind; each set in the order in which they were wanted. */
class Lane {
  /** All that are followed, the last wanted at the end. */
  readonly tracked = new Set<string>();
  /** Read since the last connect; from then on the live link keeps them up to date. */
  readonly fetched = new Set<string>();
  readonly queued = new Set<string>();
  /** Asked for, if need be several times. */
  readonly inFlight = new Set<string>();
  pumping = false;

  constructor(readonly kind: PresenceKind) {}

  restart(queued: readonly string[]): void {
    this.fetched.clear();
    this.inFlight.clear();
    this.queued.clear();
    for (const id of queued) this.queued.add(id);
    this.pumping = false;
  }
}

/** Decides whose presence is read from the server, and when: that of those whom screens look at. */
export class PresenceDemand {
  readonly #setup: PresenceDemandSetup;
  readonly #lanes = { agent: new Lane('agent'), human: new Lane('human') };
  #connected = false;
  #background = false;
  #timer?: ReturnType<typeof setTimeout>;
  /** Raised by each connect and at the end of a sign-in: what began before counts no more. */
  #generation = 0;

  constructor(setup: PresenceDemandSetup) {
    this.#setup = setup;
  }

  /** Called for each row that is drawn: nothing is sent for what is known. */
  want(id: string, kind: PresenceKind): void {
    if (!id) return;
    const lane = this.#lanes[kind];
    lane.tracked.delete(id);
    lane.tracked.add(id);
    if (lane.tracked.size > trackedLimit) this.#forgetOldest(lane);
    if (lane.fetched.has(id) || lane.inFlight.has(id) || lane.queued.has(id)) return;
    lane.queued.add(id);
    this.#schedule();
  }

  isTracked(id: string, kind: PresenceKind): boolean {
    return this.#lanes[kind].tracked.has(id);
  }

  /** Reads again what was wanted last; resolves when that is done. */
  async onConnected(): Promise<void> {
    this.#connected = true;
    this.#generation += 1;
    this.#stopTimer();
    for (const lane of this.#all) {
      lane.restart([...lane.tracked].slice(-reconnectCount).reverse());
    }
    await this.#flush();
  }

  onDisconnected(): void {
    this.#connected = false;
    this.#stopTimer();
  }

  /** Coming back schedules nothing: the link connects anew. */
  setBackground(background: boolean): void {
    this.#background = background;
    if (background) this.#stopTimer();
  }

  clear(): void {
    this.#generation += 1;
    this.onDisconnected();
    for (const lane of this.#all) {
      lane.tracked.clear();
      lane.restart([]);
    }
  }

  get #all(): readonly Lane[] {
    return Object.values(this.#lanes);
  }

  #forgetOldest(lane: Lane): void {
    const [oldest] = lane.tracked;
    if (oldest === undefined) return;
    lane.tracked.delete(oldest);
    lane.fetched.delete(oldest);
    lane.queued.delete(oldest);
    this.#setup.forget(oldest, lane.kind);
  }

  #schedule(): void {
    if (!this.#connected || this.#background) return;
    this.#timer ??= setTimeout(() => {
      this.#timer = undefined;
      void this.#flush();
    }, flushDelay);
  }

  #stopTimer(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
  }

  async #flush(): Promise<void> {
    await Promise.all(this.#all.map((lane) => this.#pump(lane)));
  }

  /** One batch after the other. A pump that a new generation overtakes leaves the lane to it. */
  async #pump(lane: Lane): Promise<void> {
    if (lane.pumping) return;
    lane.pumping = true;
    const generation = this.#generation;
    const isStale = () => generation !== this.#generation;
    while (lane.queued.size > 0 && !this.#background) {
      const ids = [...lane.queued].slice(0, batchSize);
      for (const id of ids) {
        lane.queued.delete(id);
        lane.inFlight.add(id);
      }
      await this.#setup.reads.read(() => this.#read(lane, ids, isStale));
      if (isStale()) return;
    }
    lane.pumping = false;
  }

  async #read(lane: Lane, ids: readonly string[], isStale: () => boolean): Promise<void> {
    if (isStale()) return;
    await this.#setup.load({ kind: lane.kind, ids, isStale });
    if (isStale()) return;
    for (const id of ids) {
      lane.inFlight.delete(id);
      if (lane.tracked.has(id)) lane.fetched.add(id);
    }
  }
}
