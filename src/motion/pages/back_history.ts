/** What happened when the member went back. */
export interface BackStep {
  /** The browser has already shown the page going, as it does under a swipe. */
  readonly shown: boolean;
}

/** The part of `window` that is used here. */
export interface HistoryWindow {
  readonly history: Pick<History, 'state' | 'pushState' | 'replaceState' | 'go'>;
  addEventListener(type: 'popstate', listener: (event: Event) => void): void;
  removeEventListener(type: 'popstate', listener: (event: Event) => void): void;
}

interface Holder {
  readonly onBack: (step: BackStep) => void;
  readonly isHidden: () => boolean;
}

/** Marks an entry with the number of pages that were open when it was the newest. */
const depthKey = 'kelvoDepth';

const longestMove = 1000;

/**
 * Gives everything that the back key closes an entry of its own in the browser's history. One for the
 * whole app: of what is in sight, the last opened is closed first, wherever on the screen it is. With nothing open, back
 * leaves the app.
 *
 * The browser moves through its history in its own time, so holders only say how many entries there should
 * be; the history is brought to that number once it stands still.
 */
export class BackHistory {
  readonly #window: HistoryWindow;
  readonly #holders: Holder[] = [];
  /** Where the history stands, or where it is going. */
  #depth: number;
  #address: string | undefined;
  /** When the move that is under way began. */
  #movingSince: number | undefined;
  #syncing = false;

  constructor(window: HistoryWindow) {
    this.#window = window;
    const { history } = window;
    this.#depth = depthOf(history.state) ?? 0;
    this.#mark();
    window.addEventListener('popstate', this.#onPopState);
  }

  /**
   * Drops the entries of pages that were open before a reload. Only to be called when the first view stands: it holds
   * what it needs by then, and going back further could lead out of the app.
   */
  dropLost(): void {
    this.#syncSoon();
  }

  /**
   * `onBack` runs when the member goes back while this is the newest holder in sight; it lets go by calling
   * the returned function, or refuses by keeping its hold.
   */
  hold(onBack: (step: BackStep) => void, isHidden = () => false): () => void {
    const holder: Holder = { onBack, isHidden };
    this.#holders.push(holder);
    this.#syncSoon();
    return () => {
      const index = this.#holders.indexOf(holder);
      if (index < 0) return;
      this.#holders.splice(index, 1);
      this.#syncSoon();
    };
  }

  /** The address that the app shows, whatever is open: every entry has it. */
  setAddress(address: string): void {
    this.#address = address;
    const { history } = this.#window;
    history.replaceState(history.state, '', address);
  }

  dispose(): void {
    this.#window.removeEventListener('popstate', this.#onPopState);
    this.#holders.length = 0;
  }

  readonly #onPopState = (event: Event) => {
    this.#movingSince = undefined;
    // Somebody else's entry, such as a link within the page, stands for the same open pages.
    const depth = depthOf(this.#window.history.state) ?? this.#depth;
    const steps = this.#depth - depth;
    this.#depth = depth;
    this.#mark();
    const { hasUAVisualTransition = false } = event as { hasUAVisualTransition?: boolean };
    for (let step = 0; step < steps; step++) {
      const newest = this.#holders.findLast(({ isHidden }) => !isHidden());
      newest?.onBack({ shown: hasUAVisualTransition });
      if (!newest || this.#holders.includes(newest)) break;
    }
    this.#syncSoon();
  };

  /** Makes the entry that the history stands at the one for `#depth` open pages. */
  #mark(): void {
    const { history } = this.#window;
    history.replaceState(marked(history.state, this.#depth), '', this.#address);
  }

  /** Waits for the end of the task, so that closing one page and opening another costs nothing. */
  #syncSoon(): void {
    if (this.#syncing) return;
    this.#syncing = true;
    queueMicrotask(() => {
      this.#syncing = false;
      this.#sync();
    });
  }

  #sync(): void {
    const { history } = this.#window;
    if (this.#movingSince !== undefined) {
      if (performance.now() - this.#movingSince < longestMove) return;
      // It led nowhere, since the browser had dropped the entries, and that is never reported: the entry it
      // stands at takes the place of the one it should have reached.
      this.#movingSince = undefined;
      this.#mark();
    }
    const wanted = this.#holders.length;
    while (this.#depth < wanted) {
      this.#depth++;
      history.pushState(marked(history.state, this.#depth), '');
    }
    if (this.#depth > wanted) {
      this.#movingSince = performance.now();
      history.go(wanted - this.#depth);
      this.#depth = wanted;
    }
  }
}

function depthOf(state: unknown): number | undefined {
  const depth = (state as Record<string, unknown> | null)?.[depthKey];
  return typeof depth === 'number' ? depth : undefined;
}

function marked(state: unknown, depth: number): Record<string, unknown> {
  return { ...(state as object | null), [depthKey]: depth };
}
