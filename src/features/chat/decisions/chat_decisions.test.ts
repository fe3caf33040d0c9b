import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { Emitter, ValueNotifier } from '../../../core/notifier';
import type { DecisionStore } from '../../../data/channels/decision_store';
import { ChatDecisions, type DecisionSheetRequest } from './chat_decisions';

const store = {
  revisionOf: () => revision,
  rowsOf: vi.fn((): unknown[] => []),
  loadOf: vi.fn(() => 'loaded'),
  needsRefresh: () => false,
  ensureLoaded: vi.fn(async () => {}),
  flushDismisses: vi.fn(),
};
const revision = new ValueNotifier(0);
const channels = { openDecisionsOf: vi.fn(() => 0), rowChanges: new Emitter<string | undefined>() };
const sessions = {
  scopeOf: vi.fn((): string | undefined => 'none'),
  sessionChanges: new Emitter<string>(),
};
const history = { showSession: vi.fn(async () => true) };
const page = { channelId: 'c', hint: vi.fn(), locate: vi.fn(async () => {}) };
/** The open sheets, and what ends them. */
let sheets: { request: DecisionSheetRequest; close: (messageId?: string) => void }[];
let decisions: ChatDecisions;
let inSight: boolean;

beforeEach(() => {
  vi.clearAllMocks();
  sheets = [];
  inSight = true;
  decisions = new ChatDecisions({
    page,
    chat: { isDm: false, history },
    store: store as unknown as DecisionStore,
    channels,
    sessions,
    noteTap: () => () => inSight,
    openAnew: () => expect.unreachable(),
    loadSheet: async () => (request) =>
      new Promise((close) => {
        sheets.push({ request, close });
      }),
  });
});
afterEach(() => decisions.dispose());

test('a message opens one sheet, at what it asks; the sheet leads back to a message', async () => {
  store.rowsOf.mockReturnValue([
    { decision: { id: 'd1', messageId: 'm1' } },
    { decision: { id: 'd2', messageId: 'm2' } },
  ]);
  const opened = decisions.open('m2');
  void decisions.open();
  await vi.waitFor(() => expect(sheets).toHaveLength(1));
  expect(sheets.map(({ request }) => request.focusId)).toEqual(['d2']);
  sheets[0]?.close('m1');
  await opened;
  expect(page.locate).toHaveBeenCalledWith('m1');
  void decisions.open();
  await vi.waitFor(() => expect(sheets).toHaveLength(2));
});

test('a sheet that comes when the member has gone on stays away, until they ask for it again', async () => {
  inSight = false;
  await decisions.open();
  expect([sheets, decisions.sheetOpen.value]).toEqual([[], false]);
  inSight = true;
  void decisions.open();
  await vi.waitFor(() => expect(sheets).toHaveLength(1));
});

test('the sheet follows the session, and says when another one can not be had', async () => {
  void decisions.open();
  await vi.waitFor(() => expect(sheets).toHaveLength(1));
  const request = sheets[0]?.request;
  sessions.scopeOf.mockReturnValue('shop');
  sessions.sessionChanges.emit('c');
  expect(request?.bucket.value).toBe('shop');
  expect(store.flushDismisses).toHaveBeenCalledOnce();

  history.showSession.mockRejectedValueOnce(new KelvoApiError({ status: 403, error: '无权' }));
  request?.chooseBucket('none');
  await vi.waitFor(() => expect(page.hint).toHaveBeenLastCalledWith('无权'));
  history.showSession.mockResolvedValueOnce(false);
  request?.chooseBucket('none');
  await vi.waitFor(() =>
    expect(page.hint).toHaveBeenLastCalledWith('会话已切换，历史拉取失败，重进会话可重试'),
  );
});

test('a sheet that outlasts the conversation tells of nothing in its other sessions', async () => {
  channels.openDecisionsOf.mockReturnValueOnce(2);
  channels.rowChanges.emit('c');
  void decisions.open();
  await vi.waitFor(() => expect(sheets).toHaveLength(1));
  const { openCount } = sheets[0]?.request ?? expect.unreachable();
  expect(openCount.value).toBe(2);
  decisions.dispose();
  expect(openCount.value).toBe(0);
});

test('a first decision has the list read', () => {
  store.loadOf.mockReturnValue('idle');
  channels.rowChanges.emit('c');
  expect(store.ensureLoaded).not.toHaveBeenCalled();
  channels.openDecisionsOf.mockReturnValue(1);
  channels.rowChanges.emit('other');
  expect(decisions.openCount.value).toBe(0);
  channels.rowChanges.emit(undefined);
  expect(decisions.openCount.value).toBe(1);
  expect(store.ensureLoaded).toHaveBeenCalledOnce();
});
