/*
 * Runs the sheet state over a real `DecisionStore` and `ChannelRepository`, with only the client,
 * the sending and the kept drafts replaced by stubs. `openSheet` builds all of it and fills the
 * shared `store` and `sheet`, so it has to come first in each test that uses them. The tests then
 * act as the member through the sheet's methods, or as the server through `close`, and compare
 * what `look` returns. `bucket` and `openCount` outlive a single test, which is why `openSheet`
 * sets them anew.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { ValueNotifier } from '../../../core/notifier';
import { ChannelRepository } from '../../../data/channels/channel_repository';
import { DecisionStore } from '../../../data/channels/decision_store';
import { ChannelSummary } from '../../../protocol/channel';
import {
  ChatDecisionDismissResult,
  ChatDecisionList,
  ChatDecisionView,
} from '../../../protocol/decision';
import { ClientDecisionUpdateEnvelope } from '../../../protocol/server_envelopes';
import { DecisionSheetState } from './decision_sheet_state';
import { ageText } from './decision_wording';

/**
 * Without a `projectKey` the decision belongs to the plain session, which is listed while `bucket`
 * is undefined; tests pass `shop` to place one elsewhere.
 */
const decision = (id: string, values: Partial<ChatDecisionView> = {}) =>
  ChatDecisionView.of({
    id,
    channelId: 'c',
    messageId: `m-${id}`,
    state: 'open',
    options: ['是', '否'],
    ...values,
  });

const bucket = new ValueNotifier<string | undefined>(undefined);
const openCount = new ValueNotifier(0);
/** Decisions whose answers the server refuses. */
let refused: string[];
let store: DecisionStore;
let sheet: DecisionSheetState;

/** The sheet over these decisions, of which the first is unfolded. */
async function openSheet(
  decisions: ChatDecisionView[],
  focusId?: string,
  openDecisions = decisions.length,
) {
  const channels = new ChannelRepository(() => 'me');
  channels.setChannels([ChannelSummary.of({ id: 'c', openDecisions })], new Set());
  const client = {
    listDecisions: async () => ChatDecisionList.of({ decisions, openTotal: openDecisions }),
    dismissDecision: async () => ChatDecisionDismissResult.of({ openDecisions: 0 }),
  };
  store = new DecisionStore({
    client,
    channels,
    // `refused` is read at the moment of sending, so a test can fill it after the sheet is open.
    send: async ({ decisionId }) =>
      refused.includes(decisionId)
        ? { offline: false, reason: '忙' }
        : { offline: false, serverId: 's' },
    kept: { put: () => {}, load: async () => new Map() },
  });
  // Awaited before the sheet is built, so its constructor already finds the rows and can unfold
  // `focusId` or the first one.
  await store.ensureLoaded('c');
  bucket.value = undefined;
  openCount.value = openDecisions;
  channels.rowChanges.listen(() => {
    openCount.value = channels.openDecisionsOf('c');
  });
  // `chooseBucket` is a bare mock that leaves `bucket` as it is; tests that change the session set
  // `bucket.value` themselves.
  const opened = new DecisionSheetState({
    channelId: 'c',
    bucket,
    openCount,
    focusId,
    mentionAsker: false,
    store,
    chooseBucket: vi.fn(),
  });
  // Disposes `opened` and not `sheet`, because a test may open a second sheet and `sheet` then
  // points to that one. Left alone, the first would go on listening to the shared notifiers.
  onTestFinished(() => opened.dispose());
  sheet = opened;
}

/**
 * Plays an update from the server: the decision comes back dismissed, together with the channel's
 * new count of open ones.
 */
const close = (id: string, openDecisions: number) =>
  store.applyUpdate(
    ClientDecisionUpdateEnvelope.of({
      decision: decision(id, { state: 'dismissed' }),
      openDecisions,
    }),
  );
const look = () => {
  const { items, expandedId, allDone } = sheet.view.value;
  return {
    rows: items.map(({ row, leaving }) => row.decision.id + (leaving ? ' leaves' : '')),
    expandedId,
    allDone,
  };
};

beforeEach(() => {
  vi.useFakeTimers();
  refused = [];
});
afterEach(() => vi.useRealTimers());

test('what is left unfolds in the place of what was decided, which stands there until it has faded', async () => {
  await openSheet([decision('a'), decision('b'), decision('c')], 'b');
  sheet.pick(0);
  await sheet.send();
  expect(look()).toMatchObject({ rows: ['a', 'b leaves', 'c'], expandedId: 'c' });
  // Nothing is left after `c`, so the row before it is unfolded. `c` leaves in a later round than
  // `b`, which is why `gone(b)` below removes `b` alone.
  close('c', 1);
  expect(look()).toMatchObject({ rows: ['a', 'b leaves', 'c leaves'], expandedId: 'a' });
  const [, b, c] = sheet.view.value.items;
  if (b) sheet.gone(b);
  expect(look().rows).toEqual(['a', 'c leaves']);
  if (c) sheet.gone(c);
  expect(look()).toEqual({ rows: ['a'], expandedId: 'a', allDone: false });
});

test('answers that are ready go out together, and the one that fails is unfolded', async () => {
  await openSheet([decision('a'), decision('b'), decision('c')]);
  expect(sheet.canSend.value).toBe(false);
  sheet.write('好');
  // The unfolded one alone has a button of its own.
  expect([sheet.canSend.value, sheet.batchCount.value]).toEqual([true, 0]);
  sheet.expand('b');
  // `a` keeps its draft and is ready, while the unfolded `b` has none; the single ready row is
  // then not the unfolded one, and the batch counts 1.
  expect([sheet.text.value, sheet.canSend.value, sheet.batchCount.value]).toEqual(['', false, 1]);
  sheet.pick(1);
  expect(sheet.batchCount.value).toBe(2);

  refused = ['a'];
  // Not awaited yet, so that the state during the batch can be checked. The `expand('c')` below is
  // ignored for as long as the batch runs.
  const sending = sheet.sendAll();
  expect([sheet.view.value.batchSending, sheet.canSend.value]).toEqual([true, false]);
  sheet.expand('c');
  expect(look().expandedId).toBe('b');
  await sending;
  expect(look()).toMatchObject({ rows: ['a', 'b leaves', 'c'], expandedId: 'a' });
  expect(sheet.text.value).toBe('好');
  expect(sheet.expanded?.row.error).toContain('忙');
});

test('the last decision ends it all, unless it is taken back', async () => {
  await openSheet([decision('a')]);
  sheet.dismiss('a', () => {});
  expect(look()).toEqual({ rows: ['a leaves'], expandedId: undefined, allDone: true });
  // `gone` puts a new array into the view instead of changing this one, so the loop can go on over
  // the old one.
  for (const item of sheet.view.value.items) sheet.gone(item);
  sheet.undoDismiss('a');
  expect(look()).toEqual({ rows: ['a'], expandedId: 'a', allDone: false });
  // A row that leaves is also struck from the known ones, so after the undo it counts as newly
  // arrived.
  expect(sheet.view.value.items[0]?.isNew).toBe(true);
});

test('what waits in other sessions keeps it open and can be reached', async () => {
  await openSheet([decision('a'), decision('p', { projectKey: 'shop' })]);
  sheet.dismiss('a', () => {});
  expect(look().allDone).toBe(false);
  expect(sheet.view.value.elsewhere).toEqual({ count: 1, sessions: 1, next: 'shop' });
  // Nothing was written or picked, so the sheet follows the session at once.
  bucket.value = 'shop';
  expect(look()).toEqual({ rows: ['p'], expandedId: 'p', allDone: false });
  expect(sheet.view.value.elsewhere).toMatchObject({ count: 0, next: undefined });
});

test('a session that comes late does not put another question under what the member writes', async () => {
  await openSheet([decision('a'), decision('p', { projectKey: 'shop' })]);
  // Writing marks the decision as being answered, and the change of `bucket` in the next line then
  // does not replace the list.
  sheet.write('先别发布，');
  bucket.value = 'shop';
  sheet.write('先别发布，等我回来');
  expect(look()).toMatchObject({ rows: ['a'], expandedId: 'a' });
  expect(await sheet.send()).toBe(true);
  expect(store.rowsOf('c', 'shop')).toHaveLength(1);
  // The conversation shows that session already: there is nothing to wait for.
  sheet.goElsewhere();
  // `next` equals the session already in `bucket`, so `goElsewhere` switches the list itself
  // instead of asking for another session.
  expect(look()).toMatchObject({ rows: ['p'], expandedId: 'p' });
  expect(sheet.text.value).toBe('');
});

test('what the server has not listed is not said to wait in other sessions', async () => {
  await openSheet([decision('a'), decision('b', { projectKey: 'shop' })], 'a', 22);
  // Of 22 open decisions only two are listed. The count is the one listed in the other session,
  // not the 21 that remain when `a` is taken from the total.
  expect(sheet.view.value.elsewhere).toEqual({ count: 1, sessions: 1, next: 'shop' });
  sheet.dispose();
  await openSheet([decision('a')], 'a', 21);
  expect(sheet.view.value.elsewhere.count).toBe(0);
  // Nor is all done with the last one that is listed.
  close('a', 20);
  // No row is left, but the total still says 20, and that keeps `allDone` false.
  expect(look().allDone).toBe(false);
});

test('a draft about what was closed elsewhere stays until the member goes on', async () => {
  await openSheet([decision('a'), decision('b')]);
  sheet.write('我想想');
  // Because there is a draft, the closed row freezes in place instead of leaving; unfolding `b`
  // acknowledges it, and only then does it go.
  close('a', 1);
  expect(look()).toMatchObject({ rows: ['a', 'b'], expandedId: 'a' });
  expect([sheet.text.value, sheet.canSend.value]).toEqual(['我想想', false]);
  sheet.expand('b');
  expect(look()).toMatchObject({ rows: ['a leaves', 'b'], expandedId: 'b' });
});

// Each pair lies on either side of a limit: a minute short by 1 ms is still 刚刚, and a day short by
// 1 ms is rounded down to 23 hours.
test.each([
  [59_999, '刚刚'],
  [60_000, '已等 1 分钟'],
  [24 * 3_600_000 - 1, '已等 23 小时'],
  [24 * 3_600_000, '已等 1 天'],
])('after %i ms: %s', (waited, text) => {
  expect(ageText(5, 5 + waited)).toBe(text);
});
