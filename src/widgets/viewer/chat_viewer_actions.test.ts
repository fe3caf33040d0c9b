import { beforeEach, expect, test, vi } from 'vitest';
import type { MediaActionResult } from '../../data/media/attachment_media_gateway';
import { MessageMedia } from '../../protocol/message';
import { ChatViewerActions } from './chat_viewer_actions';

const done: MediaActionResult = { ok: true };
const cache = {
  download: vi.fn(async (): Promise<MediaActionResult> => done),
  exportCached: vi.fn(async (): Promise<MediaActionResult> => done),
  shareCached: vi.fn(async (): Promise<MediaActionResult> => done),
};
const toast = { show: vi.fn() };
let actions: ChatViewerActions;

beforeEach(() => {
  vi.resetAllMocks();
  for (const call of Object.values(cache)) call.mockResolvedValue(done);
  const media = MessageMedia.of({ url: '/uploads/a.png', name: 'a.png', mime: 'image/png' });
  actions = new ChatViewerActions({ media, cache, toast });
});

test.each([
  ['save', undefined, '', ['ok', '已保存到相册', { failed: false }]],
  ['save', 'download', '下载已取消', ['alert', '下载已取消', { failed: true }]],
  ['save', 'exportCached', '', ['alert', '保存到相册失败', { failed: true }]],
  ['share', undefined, '', undefined],
  ['share', 'download', '下载已取消', ['alert', '分享失败，请稍后重试', { failed: true }]],
  ['share', 'shareCached', '…', ['alert', '分享失败，请稍后重试', { failed: true }]],
] as const)('%s, when %s fails', async (action, failing, message, told) => {
  if (failing) cache[failing].mockResolvedValue({ ok: false, message });
  await actions[action]();
  expect(toast.show.mock.calls).toEqual(told ? [told] : []);
});

test('one thing at a time, and nothing is shared or told once the viewer is closed', async () => {
  let fetched: (result: MediaActionResult) => void = () => {};
  const fetching = () =>
    cache.download.mockReturnValue(
      new Promise((resolve) => {
        fetched = resolve;
      }),
    );
  fetching();
  const saving = actions.save();
  await actions.share();
  await actions.save();
  expect(cache.download).toHaveBeenCalledTimes(1);
  fetched(done);
  await saving;
  expect(cache.exportCached).toHaveBeenCalledTimes(1);

  toast.show.mockClear();
  fetching();
  const sharing = actions.share();
  actions.dispose();
  fetched(done);
  await sharing;
  expect([cache.shareCached.mock.calls, toast.show.mock.calls]).toEqual([[], []]);
});
