import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { KelvoApiError } from '../../core/kelvo_api_error';
import { ChannelBadge, ChannelBatch, ChannelPage, ChannelSummary } from '../../protocol/channel';
import { GuideAgentLite, MyAgentsPage } from '../../protocol/guide_agent';
import { Message } from '../../protocol/message';
import { ClientChannelHiddenEnvelope, ClientMsgNewEnvelope } from '../../protocol/server_envelopes';
import { SteadyReads } from '../link/steady_reads';
import { MyAgents } from '../people/my_agents';
import { sortedForList } from './channel_order';
import { ChannelRepository } from './channel_repository';
import { ChannelWindow } from './channel_window';

const pageSize = 50;

/** A server with 700 chats, c0 the most recent. Requests wait while `held` is set. */
class ListServer {
  asked: string[] = [];
  fail?: unknown;
  missing: string[] = [];
  unread = 0;
  #held?: (() => void)[];

  row(index: number): ChannelSummary {
    return ChannelSummary.of({ id: `c${index}`, lastActiveTs: 1000 - index });
  }

  hold() {
    this.#held = [];
  }

  /** Lets the requests on hold go on, the later ones first when told so. */
  async release(order: 'first asked' | 'last asked' = 'first asked') {
    const held = this.#held ?? [];
    this.#held = undefined;
    if (order === 'last asked') held.reverse();
    for (const go of held) {
      go();
      await vi.advanceTimersByTimeAsync(0);
    }
  }

  async #answer<T>(request: string, reply: () => T): Promise<T> {
    this.asked.push(request);
    const failure = this.fail;
    const answer = reply();
    await new Promise<void>((go) => (this.#held ? this.#held.push(go) : go()));
    if (failure) throw failure;
    return answer;
  }

  fetchChannelPage = ({ cursor }: { memberId: string; cursor?: string }) => {
    const start = Number(cursor ?? 0);
    const end = start + pageSize;
    const channels = Array.from({ length: pageSize }, (_, i) => this.row(start + i));
    const nextCursor = end < 700 ? String(end) : undefined;
    return this.#answer(`page ${cursor ?? 'first'}`, () =>
      ChannelPage.of({ channels, nextCursor }),
    );
  };

  fetchChannelBatch = (_: string, ids: readonly string[]) =>
    this.#answer(`batch of ${ids.length}`, () =>
      ChannelBatch.of({
        channels: ids
          .filter((id) => !this.missing.includes(id))
          .map((id) => ChannelSummary.of({ id, name: 'fetched', lastActiveTs: 2000 })),
        missing: this.missing,
      }),
    );

  fetchChannelBadge = () => this.#answer('badge', () => ChannelBadge.of({ unread: this.unread }));
}

let server: ListServer;
let repository: ChannelRepository;
let myAgents: MyAgents;
let list: ChannelWindow;
let reads: SteadyReads;
let memberId: string | undefined;

const ids = () => sortedForList(repository.channels).map((row) => row.id);
const pagesAsked = () => server.asked.filter((request) => request.startsWith('page'));
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

beforeEach(() => {
  vi.useFakeTimers();
  memberId = 'me';
  server = new ListServer();
  repository = new ChannelRepository(() => memberId);
  reads = new SteadyReads();
  myAgents = new MyAgents();
  const currentMemberId = () => memberId;
  list = new ChannelWindow({ client: server, reads, repository, myAgents, currentMemberId });
});
afterEach(() => {
  vi.useRealTimers();
});

async function loadPages(count: number) {
  await list.loadFirst();
  for (let page = 1; page < count; page += 1) await list.loadMore();
}

describe('paging', () => {
  test('the eleventh page lets the first one go, and scrolling back reads it again', async () => {
    await loadPages(10);
    expect(list.state.value).toMatchObject({ atTop: true, headShifts: 0 });
    await list.loadMore();
    expect(list.state.value).toMatchObject({ atTop: false, hasMore: true, headShifts: 1 });
    expect([ids().length, ids()[0], ids().at(-1)]).toEqual([500, 'c50', 'c549']);

    await list.loadPrev();
    expect(pagesAsked().at(-1)).toBe('page first');
    expect(list.state.value).toMatchObject({ atTop: true, hasMore: true, headShifts: 2 });
    expect([ids().length, ids()[0], ids().at(-1)]).toEqual([500, 'c0', 'c499']);

    await list.loadMore();
    expect(pagesAsked().at(-1)).toBe('page 500');
  });

  test("the open chat and the guides' chats are never let go", async () => {
    list.keepIds = () => new Set(['c3']);
    const guide = GuideAgentLite.of({ id: 'guide', dmChannelId: 'c7' });
    myAgents.set(MyAgentsPage.of({}), [guide]);
    await loadPages(12);
    expect(ids().slice(0, 4)).toEqual(['c3', 'c7', 'c100', 'c101']);
    expect(ids()).toHaveLength(502);
  });

  test('the end of the list is the end', async () => {
    await loadPages(14);
    expect(list.state.value.hasMore).toBe(false);
    await list.loadMore();
    expect(pagesAsked()).toHaveLength(14);
  });

  test('one page at a time', async () => {
    await list.loadFirst();
    server.hold();
    void list.loadMore();
    void list.loadMore();
    expect(list.state.value.tail).toBe('loading');
    await server.release();
    expect(pagesAsked()).toEqual(['page first', 'page 50']);
    expect(list.state.value.tail).toBe('none');
  });

  test('a failed page shows, and a retry asks for the same one', async () => {
    await list.loadFirst();
    server.fail = KelvoApiError.noReply();
    await list.loadMore();
    expect(list.state.value.tail).toBe('failed');
    server.fail = undefined;
    await list.retryMore();
    expect(pagesAsked().slice(1)).toEqual(['page 50', 'page 50']);
    expect(list.state.value.tail).toBe('none');
    expect(ids()).toHaveLength(100);
  });

  test('a retry at the end of the list clears a page above that failed', async () => {
    await loadPages(14);
    server.fail = KelvoApiError.noReply();
    await list.loadPrev();
    expect(list.state.value).toMatchObject({ tail: 'failed', loadingPrev: false });
    server.fail = undefined;
    await list.retryMore();
    expect(list.state.value.tail).toBe('none');
  });

  test('an expired cursor starts the list again', async () => {
    await loadPages(3);
    server.fail = new KelvoApiError({ status: 400, error: 'expired', code: 'CURSOR_INVALID' });
    const failing = list.loadMore();
    server.fail = undefined;
    await failing;
    await pass(0);
    expect(pagesAsked().slice(-2)).toEqual(['page 150', 'page first']);
    expect(ids()).toHaveLength(50);
    expect(list.state.value).toMatchObject({ tail: 'none', hasMore: true });
  });
});

describe('a list that is read anew', () => {
  test.each(['before', 'after'])(
    'goes on with the page that was asked for just %s',
    async (when) => {
      await loadPages(2);
      server.hold();
      if (when === 'before') void list.loadMore();
      void list.loadFirst();
      if (when === 'after') void list.loadMore();
      expect(list.state.value.tail).toBe('loading');
      await server.release('last asked');
      // The page follows on the rows that are loaded now: no gap, and nothing old.
      expect(pagesAsked().at(-1)).toBe('page 50');
      expect(ids()).toEqual(Array.from({ length: 100 }, (_, i) => `c${i}`));
      expect(list.state.value.tail).toBe('none');
    },
  );

  test('leaves what events have brought to the newer answer that is on its way', async () => {
    server.hold();
    void list.loadFirst();
    server.fetchChannelPage = () => new Promise(() => {});
    void list.loadFirst();
    repository.addRows([ChannelSummary.of({ id: 'far' })]);
    await server.release();
    expect(ids()).toHaveLength(51);
  });

  test('reaches down to the row that the member looks at', async () => {
    await loadPages(4);
    server.asked = [];
    list.lowestShown = () => 'c120';
    await list.loadFirst();
    expect(pagesAsked()).toEqual(['page first', 'page 50', 'page 100']);
    expect(ids()).toEqual(Array.from({ length: 150 }, (_, i) => `c${i}`));
    expect(list.state.value).toMatchObject({ atTop: true, hasMore: true });
  });

  test('stays where it is when its top was let go, unless the server has forgotten the place', async () => {
    await loadPages(12);
    server.asked = [];
    list.lowestShown = () => 'c130';
    await list.loadFirst();
    expect(pagesAsked()).toEqual(['page 100']);
    expect(ids()[0]).toBe('c100');
    expect(list.state.value.atTop).toBe(false);

    server.fail = new KelvoApiError({ status: 400, error: 'expired', code: 'CURSOR_INVALID' });
    const reading = list.loadFirst();
    server.fail = undefined;
    await reading;
    expect(ids()[0]).toBe('c0');
    expect(list.state.value.atTop).toBe(true);
  });

  test('is read around the screen only, however far down that is, and from its top when wanted', async () => {
    await loadPages(9);
    server.asked = [];
    list.lowestShown = () => 'c420';
    await list.loadFirst();
    expect(pagesAsked()).toEqual(['page 300', 'page 350', 'page 400']);
    expect(list.state.value).toMatchObject({ atTop: false, hasMore: true });

    // While it is read from the top, the link is back.
    server.asked = [];
    server.hold();
    void list.loadTop();
    void list.loadFirst();
    await server.release();
    expect(pagesAsked()).toEqual(['page first', 'page first']);
    expect(ids()).toEqual(Array.from({ length: 50 }, (_, i) => `c${i}`));
    expect(list.state.value).toMatchObject({ atTop: true, hasMore: true });
  });

  test('goes on paging where it was when it fails', async () => {
    await loadPages(2);
    server.fail = KelvoApiError.noReply();
    const first = expect(list.loadFirst()).rejects.toThrow(KelvoApiError);
    void list.loadMore();
    server.fail = undefined;
    await first;
    await pass(0);
    expect(ids()).toHaveLength(150);
  });

  test('can be asked for again when there is none yet', async () => {
    server.fail = KelvoApiError.noReply();
    await expect(list.loadFirst()).rejects.toThrow(KelvoApiError);
    expect(list.state.value.tail).toBe('failed');
    await list.retryMore();
    expect(list.state.value.tail).toBe('failed');
    server.fail = undefined;
    await list.retryMore();
    expect(list.state.value.tail).toBe('none');
    expect(ids()).toHaveLength(50);
  });

  test.each([
    { order: 'first asked', shown: ['older', 'newer'] },
    { order: 'last asked', shown: ['newer'] },
  ] as const)(
    'before there is one, shows with the first answer and ends with the newer: $order',
    async ({ order, shown }) => {
      const asked = (name: string) => {
        server.row = (index) => ChannelSummary.of({ id: `c${index}`, name, lastActiveTs: 1 });
        return list.loadFirst();
      };
      const names: (string | undefined)[] = [];
      repository.rowChanges.listen(() => names.push(repository.channelOf('c0')?.name));
      server.hold();
      const older = asked('older');
      const newer = asked('newer');
      // Neither answer knows of it.
      repository.applyChannelHidden(ClientChannelHiddenEnvelope.of({ channelId: 'c1' }));
      await server.release(order);
      await Promise.all([older, newer]);
      expect(names.filter((name, i) => name && name !== names[i - 1])).toEqual(shown);
      expect(ids()).not.toContain('c1');
    },
  );

  test('is read once for all who need a first page, and only again when that has failed', async () => {
    server.fail = KelvoApiError.noReply();
    await expect(list.ensureFirst()).rejects.toThrow(KelvoApiError);
    // After that a sync counts as done, though nothing was read.
    repository.markChannelsSyncSettled();
    server.fail = undefined;
    server.asked = [];
    await Promise.all([list.ensureFirst(), list.ensureFirst()]);
    await list.ensureFirst();
    expect(pagesAsked()).toEqual(['page first']);
  });
});

describe('single rows', () => {
  const batches = () => server.asked.filter((request) => request.startsWith('batch'));

  test('those of a moment are read together, fifty at a time', async () => {
    await list.loadFirst();
    const ensured = list.ensure(Array.from({ length: 120 }, (_, i) => `far${i}`));
    void list.ensure(['far0', '']);
    await pass(49);
    expect(batches()).toEqual([]);
    await pass(1);
    await ensured;
    expect(batches()).toEqual(['batch of 50', 'batch of 50', 'batch of 20']);
    expect(repository.channels).toHaveLength(170);
  });

  test('which rows find a place', async () => {
    await loadPages(11);
    repository.refreshBoundRow('c50');
    repository.refreshBoundRow('c51');
    repository.dropRows(new Set(['c51']));
    const message = Message.of({ id: 'm' });
    repository.applyMsgNew(ClientMsgNewEnvelope.of({ channelId: 'far', message }));
    void list.ensure(['wanted']);
    await pass(50);
    const fetched = repository.channels.filter((row) => row.name === 'fetched');
    // The row let go meanwhile stays away, and so does the head's while the list is below it.
    expect(fetched.map((row) => row.id)).toEqual(['c50', 'wanted']);
  });

  test('a row that the server no longer has goes, unless more than a refresh was asked', async () => {
    await list.loadFirst();
    server.missing = ['c1', 'c2'];
    repository.refreshBoundRow('c1');
    repository.refreshBoundRow('c2');
    void list.ensure(['c2']);
    await pass(50);
    expect(ids().slice(0, 2)).toEqual(['c0', 'c2']);
    // Who was removed while the link was down learns it in this way only.
    expect(repository.hasLeft('c1')).toBe(true);
  });

  test('a failed batch lets its waiters go on, and is read again', async () => {
    server.fail = KelvoApiError.noReply();
    const ensured = list.ensure(['far']);
    await pass(50);
    await expect(ensured).resolves.toBeUndefined();
    server.fail = undefined;
    await pass(1000);
    expect(repository.channelOf('far')).toBeDefined();
  });

  test.each([
    ['is on its way', undefined],
    ['fails for lack of a link', KelvoApiError.noReply()],
  ])('the open chat is listed, though the list is read anew while its row %s', async (_, fail) => {
    list.keepIds = () => new Set(['far']);
    server.hold();
    server.fail = fail;
    void list.ensure(['far']);
    await pass(50);
    server.fail = undefined;
    const reading = list.loadFirst();
    reads.handleConnectionState('disconnected');
    await server.release();
    await reading;
    await pass(50);
    expect(repository.channelOf('far')).toBeDefined();
  });

  test.each([
    ['was opened', async () => {}],
    ['the list was read', () => list.loadFirst()],
  ])('a deleted chat is listed only while it is open, also after %s', async (_, happens) => {
    await list.loadFirst();
    list.keepIds = () => new Set(['far']);
    void list.ensure(['far']);
    await pass(50);
    await happens();
    expect(ids()).toContain('far');
    list.keepIds = undefined;
    list.chatClosed('far');
    await pass(0);
    expect(ids()).not.toContain('far');
  });

  test.each([
    ['hidden', () => repository.removeChannelLocal('far')],
    ['left out by a newer list', () => list.loadFirst()],
  ])('a late try does not bring back a chat that was %s meanwhile', async (_, go) => {
    await list.loadFirst();
    server.fail = KelvoApiError.noReply();
    const message = Message.of({ id: 'm' });
    repository.applyMsgNew(ClientMsgNewEnvelope.of({ channelId: 'far', message }));
    await pass(50);
    server.fail = undefined;
    await go();
    await pass(1000);
    expect(batches()).toHaveLength(2);
    expect(repository.channelOf('far')).toBeUndefined();
  });

  test("the guides' chats are listed, however old, but not before the first page", async () => {
    const guide = GuideAgentLite.of({ id: 'guide', dmChannelId: 'far' });
    myAgents.set(MyAgentsPage.of({}), [guide]);
    list.ensureGuides();
    await pass(50);
    expect(repository.channels).toEqual([]);
    await list.loadFirst();
    await pass(50);
    expect(repository.channelOf('far')).toBeDefined();
  });
});

describe('the badge', () => {
  /** A change of the rows that the badge follows. */
  const shift = () => repository.setMutedLocal('c0', !repository.channelOf('c0')?.muted);

  beforeEach(async () => {
    server.row = (index) => ChannelSummary.of({ id: `c${index}`, unreadCount: 1 });
    server.unread = 50;
    await list.loadFirst();
  });

  test('is read again when the rows overtook the answer, at most twice', async () => {
    const answers = [10, 20, 30, 40];
    server.fetchChannelBadge = async () => {
      shift();
      return ChannelBadge.of({ unread: answers.shift() });
    };
    await list.loadFirst();
    await pass(0);
    expect(repository.totalUnread).toBe(30);
    expect(answers).toEqual([40]);
  });

  const known = Message.of({ id: 'm', ts: 1 });
  test.each([
    ['a change of the rows', shift],
    [
      'a message that its row knew',
      () => repository.applyMsgNew(ClientMsgNewEnvelope.of({ channelId: 'c0', message: known })),
    ],
  ])('is read again after %s that it may have missed or counted', async (_, learn) => {
    server.row = (index) =>
      ChannelSummary.of({ id: `c${index}`, unreadCount: 1, lastMessage: known });
    await list.loadFirst();
    server.unread = 51;
    learn();
    await pass(2000);
    expect(repository.totalUnread).toBe(51);

    await pass(60_000);
    server.asked = [];
    learn();
    await pass(60_000);
    expect(server.asked).toEqual([]);
  });

  test('is read once for all changes of a moment that only the server can count', async () => {
    server.asked = [];
    server.unread = 3;
    repository.removeChannelLocal('c1');
    for (const id of ['new', 'newer']) {
      repository.applyMsgNew(
        ClientMsgNewEnvelope.of({ channelId: id, message: Message.of({ id: 'm' }) }),
      );
    }
    await pass(299);
    expect(server.asked).not.toContain('badge');
    await pass(1);
    expect(server.asked.filter((request) => request === 'badge')).toHaveLength(1);
    expect(repository.totalUnread).toBe(3);
  });

  test('of a new round does not wait for one that hangs', async () => {
    server.hold();
    void list.loadFirst();
    server.unread = 7;
    void list.loadFirst();
    await server.release('last asked');
    expect(repository.totalUnread).toBe(7);
  });
});

test('what began under one sign-in never touches the next', async () => {
  await loadPages(2);
  server.hold();
  void list.loadMore();
  void list.loadFirst();
  void list.ensure(['far']);
  await pass(50);
  void list.ensure(['later']);
  memberId = undefined;
  repository.clearOnLogout();
  list.clearOnLogout();
  expect(list.state.value).toEqual({
    tail: 'none',
    loadingPrev: false,
    hasMore: false,
    atTop: true,
    headShifts: 0,
  });
  memberId = 'next';
  const asked = server.asked.length;
  await server.release();
  await pass(1000);
  expect(server.asked).toHaveLength(asked);
  expect(repository.channels).toEqual([]);
  await list.ensureFirst();
  expect(ids()).toHaveLength(50);
});
