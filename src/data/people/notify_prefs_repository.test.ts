/*
 * Runs `NotifyPrefsRepository` against three mocked calls and checks where the switches stand when
 * reloads, writes, live updates and a sign-out overlap. Unless a test queues something else, the
 * server reads as all off and echoes each write. The order of steps matters: an answer is held
 * back or lost, and the competing change is made before it lands.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { KelvoApiError } from '../../core/kelvo_api_error';
import { MyNotifyPrefsView } from '../../protocol/notify_prefs';
import { ClientNotifyPrefsUpdatedEnvelope } from '../../protocol/server_envelopes';
import { type NotifyPrefsClient, NotifyPrefsRepository } from './notify_prefs_repository';

const client = {
  getMyNotifyPrefs: vi.fn<NotifyPrefsClient['getMyNotifyPrefs']>(),
  updateMyNotifyHideDetail: vi.fn<NotifyPrefsClient['updateMyNotifyHideDetail']>(),
  putNotifyHidePeer: vi.fn<NotifyPrefsClient['putNotifyHidePeer']>(),
};
let prefs: NotifyPrefsRepository;
let onChange: ReturnType<typeof vi.fn<() => void>>;

const view = (hideDetail: boolean, ...hiddenPeerIds: string[]) =>
  MyNotifyPrefsView.of({ hideDetail, hiddenPeerIds });
const state = () => [prefs.hideDetail, prefs.isPeerHidden('ann')];
/**
 * Holds back the next read; calling what it returns answers it. It must come before the `refresh`
 * that is to wait.
 */
const later = () => {
  let resolve: (value: MyNotifyPrefsView) => void = () => {};
  const promise = new Promise<MyNotifyPrefsView>((done) => {
    resolve = done;
  });
  client.getMyNotifyPrefs.mockReturnValueOnce(promise);
  return resolve;
};

beforeEach(() => {
  vi.resetAllMocks();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  client.getMyNotifyPrefs.mockResolvedValue(view(false));
  client.updateMyNotifyHideDetail.mockImplementation(async (value) => view(value));
  client.putNotifyHidePeer.mockImplementation(async (peerId, hidden) => ({ peerId, hidden }));
  prefs = new NotifyPrefsRepository(client);
  onChange = vi.fn();
  prefs.listen(onChange);
});
afterEach(() => {
  vi.restoreAllMocks();
});

test('a reload keeps what changed since it was asked for', async () => {
  const answer = later();
  const refreshing = prefs.refresh();
  prefs.applyUpdated(
    ClientNotifyPrefsUpdatedEnvelope.of({
      hideDetail: true,
      peer: { peerId: 'ann', hidden: true },
    }),
  );
  // This answer knows neither change. It is taken as the base, which brings `bob`, and the
  // recorded update is laid over it.
  answer(view(false, 'bob'));
  await refreshing;
  expect([...state(), prefs.isPeerHidden('bob')]).toEqual([true, true, true]);
  // From then on the switch is the member's again.
  await prefs.setHideDetail(false);
  expect(prefs.hideDetail).toBe(false);
});

test('a reload does not flip a switch that is being written', async () => {
  client.updateMyNotifyHideDetail.mockReturnValueOnce(new Promise(() => {}));
  client.putNotifyHidePeer.mockReturnValueOnce(new Promise(() => {}));
  void prefs.setHideDetail(true);
  void prefs.setPeerHidden('ann', true);
  // Ignored while the first write for `ann` runs, so the client is called once and the peer stays
  // hidden.
  void prefs.setPeerHidden('ann', false);
  await prefs.refresh();
  expect(state()).toEqual([true, true]);
  expect(client.putNotifyHidePeer).toHaveBeenCalledOnce();
});

test('reloads asked for during one make one more, also when that fails', async () => {
  client.getMyNotifyPrefs.mockRejectedValueOnce(KelvoApiError.noReply());
  const refreshing = prefs.refresh();
  // Both calls only ask for another round. The first round fails, but its error counts only if no
  // round follows, so three calls make two reads and `refreshing` resolves.
  void prefs.refresh();
  void prefs.refresh();
  await refreshing;
  expect(client.getMyNotifyPrefs).toHaveBeenCalledTimes(2);
});

test('a switch that can not be written flips back, and says why', async () => {
  client.updateMyNotifyHideDetail.mockRejectedValueOnce(KelvoApiError.noReply());
  client.putNotifyHidePeer.mockRejectedValueOnce(KelvoApiError.noReply());
  const writes = [prefs.setHideDetail(true), prefs.setPeerHidden('ann', true)];
  expect(state()).toEqual([true, true]);
  for (const write of writes) await expect(write).rejects.toThrow(KelvoApiError);
  expect(state()).toEqual([false, false]);
  // Two flips forward and two back. The reads that follow a failure find the same values, and an
  // unchanged state tells nobody.
  expect(onChange).toHaveBeenCalledTimes(4);
  await prefs.setHideDetail(true);
  expect(prefs.hideDetail).toBe(true);
});

test.each([
  ['the server', async () => client.getMyNotifyPrefs.mockResolvedValue(view(true, 'ann'))],
  [
    'the live link',
    async () => {
      // With reads failing, only the live news can show that the write got through.
      client.getMyNotifyPrefs.mockRejectedValue(KelvoApiError.noReply());
      const news = { hideDetail: true, peer: { peerId: 'ann', hidden: true } };
      prefs.applyUpdated(ClientNotifyPrefsUpdatedEnvelope.of(news));
    },
  ],
])('a switch is written when %s tells so, though the answer got lost', async (_, tell) => {
  const lost = () => tell().then(() => Promise.reject(KelvoApiError.noReply()));
  client.updateMyNotifyHideDetail.mockImplementationOnce(lost);
  client.putNotifyHidePeer.mockImplementationOnce(lost);
  await Promise.all([prefs.setHideDetail(true), prefs.setPeerHidden('ann', true)]);
  expect(state()).toEqual([true, true]);
});

test('a switch that another device turns back meanwhile shows what the server has in the end', async () => {
  const other = { hideDetail: false, peer: { peerId: 'ann', hidden: false } };
  const writes = [prefs.setHideDetail(true), prefs.setPeerHidden('ann', true)];
  // Contradicts both writes while they run, so their answers are set aside, though they succeed,
  // and the server is read again.
  prefs.applyUpdated(ClientNotifyPrefsUpdatedEnvelope.of(other));
  await Promise.all(writes);
  // The setters don't wait for that read, hence the polling.
  await vi.waitFor(() => expect(state()).toEqual([false, false]));
});

test('what began under one sign-in never touches the next', async () => {
  const answer = later();
  const begun = [prefs.refresh(), prefs.setHideDetail(true), prefs.setPeerHidden('ann', true)];
  // Raises the sign-in count, so the three answers that follow are dropped. It also ends the
  // running reload: otherwise the `refresh` below would return at once without a read of its own.
  prefs.clearOnLogout();
  answer(view(true, 'ann'));
  await Promise.all(begun);
  expect(state()).toEqual([false, false]);
  await prefs.refresh();
  expect(client.getMyNotifyPrefs).toHaveBeenCalledTimes(2);
});
