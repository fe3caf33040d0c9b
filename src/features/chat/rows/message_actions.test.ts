/*
 * Runs single actions of `MessageActions` against fakes and checks what the member is told. `act`
 * builds the fakes, lets a case replace some of them by name, and starts the action. The table
 * covers the hints; the test after it covers the type under which a picture is exported.
 */
import { expect, test, vi } from 'vitest';
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { Message, MessageMedia } from '../../../protocol/message';
import type { ChatMessageAction } from '../model/chat_message_menu_rule';
import { MessageActions } from './message_actions';

const media = MessageMedia.of({ url: '/uploads/a.png', name: 'a.png' });
const message = Message.of({ id: 'm', text: '好', media });
const refusal = new KelvoApiError({ status: 403, error: '超过两分钟，不能撤回' });

/** A world in which all goes well, except for what is given. */
function act(action: ChatMessageAction, given: Record<string, unknown> = {}) {
  const done = async () => ({ ok: true });
  // This one object stands in for overlays, recalls, cache and clipboard alike, so a case
  // overrides any of them by method name alone.
  const calls = {
    recall: async () => {},
    rollBack: async () => ({ recalledCount: 0 }),
    confirmDanger: async () => true,
    writeText: async () => {},
    // With 'cached' the download is skipped; the case that tests a failed download has to answer
    // 'miss'.
    statusOf: () => 'cached',
    download: done,
    exportCached: vi.fn(done),
    shareCached: done,
    openCached: done,
    forward: async () => true,
    ...given,
  };
  const hint = vi.fn();
  const actions = new MessageActions({
    chat: { peerId: 'agent_aqi', sessionProjectName: undefined, displayNameOf: () => '阿启' },
    page: { hint, setReplyTarget: () => {} },
    overlays: calls,
    recalls: calls,
    cache: calls,
    clipboard: calls,
    forward: calls.forward,
  } as unknown as ConstructorParameters<typeof MessageActions>[0]);
  // The promise is handed out inside an object, so the caller holds the fakes before the action
  // has ended and must await `over` itself.
  return { ...calls, hint, over: actions.run(action, message) };
}

/**
 * Throws when the fake is called, as a rejected promise, and not while the table is being built.
 */
const fails = (error: unknown) => async () => {
  throw error;
};

// The last column holds the arguments of the one expected hint, and an empty list means silence.
// In the case of second thoughts `rollBack` is made to fail on purpose: were it called after the
// refusal, its error would show up as a hint.
test.each<[string, ChatMessageAction, Record<string, unknown>, unknown[]]>([
  ['a forward', 'forward', {}, ['已转发', { ok: true }]],
  ['a forward to nobody', 'forward', { forward: async () => false }, []],
  ['a recall', 'recall', {}, []],
  ['a refused recall', 'recall', { recall: fails(refusal) }, [refusal.error]],
  ['a recall that broke', 'recall', { recall: fails(new Error()) }, ['撤回失败']],
  ['a rollback of nothing', 'rollback', {}, ['已回滚（此后没有需要撤回的消息）', { ok: true }]],
  [
    'a rollback',
    'rollback',
    { rollBack: async () => ({ recalledCount: 3 }) },
    ['已回滚，撤回 3 条消息', { ok: true }],
  ],
  [
    'a rollback that the member thinks better of',
    'rollback',
    { confirmDanger: async () => false, rollBack: fails(refusal) },
    [],
  ],
  ['a copy', 'copy', {}, []],
  ['a saved picture', 'saveToAlbum', {}, ['已保存到相册', { ok: true }]],
  [
    'a file that could not be fetched',
    'open',
    { statusOf: () => 'miss', download: async () => ({ ok: false, message: '' }) },
    ['下载失败'],
  ],
  [
    'a file that could not be opened',
    'open',
    { openCached: async () => ({ ok: false, message: '打开文件失败' }) },
    ['打开文件失败'],
  ],
])('%s tells the member so', async (_, action, given, hint) => {
  const world = act(action, given);
  await world.over;
  // Compares the whole list of calls, so a second hint fails the case too: `['下载失败']` is expected
  // as `[['下载失败']]`.
  expect(world.hint.mock.calls).toEqual(hint.length > 0 ? [hint] : []);
});

test('a picture of unknown type is still saved as a picture', async () => {
  const { over, exportCached } = act('saveToAlbum');
  await over;
  expect(exportCached).toHaveBeenCalledWith('/uploads/a.png', 'image/*');
});
