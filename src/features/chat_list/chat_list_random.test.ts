/*
 * Drives a simulated server and the client's channel data through long random sequences of
 * messages, taps, answers, failures and lost links. Each seed makes one Run, whose steps draw from
 * a seeded generator, so a failing seed can be tried again. After each step a cheap rule is
 * checked; now and then the run is brought to rest and the list compared with the server's rows.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { seededRandom } from '../../core/testing/seeded_random';
import { sortedForList } from '../../data/channels/channel_order';
import { SimulatedChannels } from '../../data/testing/simulated_channels';
import type { ChannelSummary } from '../../protocol/channel';
import { ChatRowActions } from './model/chat_row_actions';

/** Another first seed, or more runs, look where the usual ones do not; a failure names its seed. */
const firstSeed = Number(process.env.CHANNELS_SEED ?? 1);
/**
 * By default 60 seeds of 200 steps, which makes 12000 steps.
 */
const runs = Number(process.env.CHANNELS_RUNS ?? 60);
const stepsOfRun = 200;

beforeEach(() => {
  // The clock starts at a fixed instant and moves only when the test advances it, so waiting costs
  // no real time.
  vi.useFakeTimers({ now: 1 });
});
afterEach(() => {
  vi.useRealTimers();
});

class Run {
  readonly world = new SimulatedChannels(14);
  readonly #random: () => number;
  readonly #actions: ChatRowActions;
  /**
   * Chats with a toggle still unanswered.
   */
  readonly #changing = new Set<string>();

  constructor(seed: number) {
    this.#random = seededRandom(seed);
    const { repository: channels, client } = this.world;
    this.#actions = new ChatRowActions({ channels, client, myId: () => 'me' });
    // Stands in for the scroll position: the window is told of a random shown row, or of undefined
    // when the list is empty.
    this.world.window.lowestShown = () => this.#pick(this.shown)?.id;
    this.world.connect();
  }

  /**
   * Sorted anew on each access, so a caller sees the state of this very moment.
   */
  get shown(): readonly ChannelSummary[] {
    return sortedForList(this.world.repository.channels);
  }

  /** Each with its weight. */
  readonly #steps: readonly [number, () => unknown][] = [
    [8, () => this.#withChat((id) => this.world.post(id))],
    [1, () => this.world.post(this.world.open().id)],
    [1, () => this.#withChat((id) => this.world.rename(id, `name ${this.#random()}`))],
    [1, () => this.#withChat((id) => this.world.readElsewhere(id))],
    [1, () => this.#withChat((id) => this.world.set(id, { muted: this.#random() < 0.5 }))],
    [0.5, () => this.#withChat((id) => this.world.hide(id))],
    [0.2, () => this.#withChat((id) => this.world.leave(id))],
    [2, () => this.#withShown((id) => this.world.read(id))],
    [2, () => this.#withShown((id) => this.world.write(id))],
    [1, () => this.#toggle((id) => this.#actions.toggleMute(id))],
    [1, () => this.#toggle((id) => this.#actions.togglePin(id))],
    [0.3, () => this.#withShown((id) => this.#actions.hide(id))],
    [1, () => this.world.window.loadMore()],
    [1, () => this.world.window.loadPrev()],
    [0.3, () => this.world.window.loadTop().catch(() => {})],
    [0.3, () => this.world.window.retryMore()],
    [16, () => this.world.deliver()],
    [6, () => this.#withRequest((request) => this.world.serve(request))],
    [6, () => this.#withRequest((request) => this.world.reply(request))],
    [0.5, () => this.#withRequest((request) => this.world.fail(request))],
    [6, () => vi.advanceTimersByTimeAsync(60)],
    [1, () => (this.world.online ? this.world.disconnect() : this.world.connect())],
    [0.1, () => this.#signInAnew()],
  ];

  step(): void {
    const total = this.#steps.reduce((sum, [weight]) => sum + weight, 0);
    // A draw along the line of all weights, which add up to 57.2. A random 0.15 gives 8.58: the
    // first step takes off 8, the second takes off 1 and falls below zero, so a new chat is opened
    // and posted to. A weight is thus a relative frequency and need not fit a fixed total.
    let at = this.#random() * total;
    for (const [weight, step] of this.#steps) {
      at -= weight;
      if (at >= 0) continue;
      step();
      return;
    }
  }

  /** What must hold at any moment. */
  check(): void {
    // Each shown chat must belong to the present sign-in. Its mark is taken out of the set, and
    // whatever is left came from an earlier one; an empty list passes.
    const signIns = new Set(this.shown.map(({ orgId }) => orgId));
    signIns.delete(`sign-in ${this.world.signIn}`);
    expect([...signIns]).toEqual([]);
  }

  /** Once all is delivered, the list shows what the server has, as far down as it is loaded. */
  async checkAtRest(): Promise<void> {
    // Compares twice: first only the server rows that the repository already holds, in the
    // server's order, then all of them once both ends are loaded. The first comparison catches
    // errors that loading the rest could mend.
    const { world } = this;
    if (!world.online) world.connect();
    await this.#calm();
    const loaded = world.rows.filter(({ id }) => world.repository.channelOf(id));
    expect(this.shown.map(factsOf)).toEqual(loaded.map(factsOf));
    expect(world.repository.badge).toEqual(world.badge);
    for (const end of ['above', 'below'] as const) {
      const isThere = () =>
        end === 'above' ? world.window.state.value.atTop : !world.window.state.value.hasMore;
      // One page may not be enough, so loading is repeated until the window reports its end; each
      // request is answered in the calm that follows.
      while (!isThere()) {
        void (end === 'above' ? world.window.loadPrev() : world.window.loadMore());
        await this.#calm();
      }
    }
    expect(this.shown.map(factsOf)).toEqual(world.rows.map(factsOf));
  }

  /**
   * Ends after three quiet minutes in a row. The queues are looked at after the timers have run,
   * so a retry that a timer starts sets the count back to 0, even from 2.
   */
  async #calm(): Promise<void> {
    const { world } = this;
    // Timers begin further reads, and failed ones again.
    for (let quiet = 0; quiet < 3; ) {
      world.settle();
      await vi.advanceTimersByTimeAsync(60_000);
      quiet = world.events.length + world.requests.length > 0 ? 0 : quiet + 1;
    }
  }

  #signInAnew(): void {
    this.world.signOut();
    // Checked without waiting: signing out has to empty the list at once.
    expect(this.shown).toEqual([]);
    this.world.connect();
  }

  #pick<T>(list: readonly T[]): T | undefined {
    // For an empty list the index is 0 and the result undefined, so the callers skip their work.
    return list[Math.floor(this.#random() * list.length)];
  }

  #withChat(work: (id: string) => unknown): void {
    // Draws from the server's chats, including those that the client has not loaded; #withShown
    // below draws from what the member could tap.
    const chats = [...this.world.chats.values()].filter(({ left }) => !left);
    const chat = this.#pick(chats);
    if (chat) work(chat.id);
  }

  #withShown(work: (id: string) => unknown): void {
    const row = this.#pick(this.shown);
    if (row) work(row.id);
  }

  /** One at a time for each chat: the server may take two in another order. */
  #toggle(change: (id: string) => Promise<unknown>): void {
    this.#withShown((id) => {
      if (this.#changing.has(id)) return;
      this.#changing.add(id);
      // Released on success and failure alike, or the chat would never be toggled again in this
      // run.
      void change(id).finally(() => this.#changing.delete(id));
    });
  }

  #withRequest(work: (request: SimulatedChannels['requests'][number]) => void): void {
    // Any open request may be next, not just the oldest, so answers overtake each other.
    const request = this.#pick(this.world.requests);
    if (request) work(request);
  }
}

/**
 * Only these fields count as equal or not. A chat c0 named A without messages reads "c0 A
 * undefined, 0 unread"; as strings, a failed comparison stays easy to read.
 */
function factsOf({ id, name, lastMessage, unreadCount, muted, pinned }: ChannelSummary): string {
  const marks = `${unreadCount} unread${muted ? ', muted' : ''}${pinned ? ', pinned' : ''}`;
  return `${id} ${name} ${lastMessage?.id}, ${marks}`;
}

test('whatever comes in whatever order, the list shows the conversations as they are', async () => {
  for (let seed = firstSeed; seed < firstSeed + runs; seed++) {
    const run = new Run(seed);
    // Declared outside the try so that the report of a failure can name it.
    let step = 0;
    try {
      for (; step < stepsOfRun; step++) {
        run.step();
        // Lets promises that are already settled run on before the check.
        await vi.advanceTimersByTimeAsync(0);
        run.check();
        // True at steps 49, 99, 149 and 199, so each run also ends with a full comparison.
        if (step % 50 === 49) await run.checkAtRest();
      }
    } catch (error) {
      console.error(`CHANNELS_SEED=${seed} fails at step ${step} of ${stepsOfRun}`);
      throw error;
    }
  }
});
