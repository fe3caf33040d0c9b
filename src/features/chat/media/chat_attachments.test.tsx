import { beforeEach, expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { Emitter, ValueNotifier } from '../../../core/notifier';
import { override, ProviderContainer } from '../../../core/providers';
import { ContainerContext } from '../../../core/use_provider';
import * as DataProviders from '../../../data/data_providers';
import { AttachmentCache } from '../../../data/media/attachment_cache';
import type {
  CacheDownloadResult,
  CacheProgressEvent,
} from '../../../data/media/attachment_cache_downloader';
import { AttachmentMediaGateway } from '../../../data/media/attachment_media_gateway';
import { BackHistory } from '../../../motion/pages/back_history';
import { FakeHistory } from '../../../motion/pages/fake_history';
import { PageStack } from '../../../motion/pages/page_stack';
import { PageStackView } from '../../../motion/pages/page_stack_view';
import { FileUrls } from '../../../platform/file_urls';
import { noInsets } from '../../../platform/window_metrics';
import type { MessageMedia } from '../../../protocol/message';
import { KelvoToast } from '../../../widgets/overlays/kelvo_toast';
import { touch } from '../../../widgets/overlays/overlay_test_app';
import { KelvoToastHost } from '../../../widgets/overlays/toast_host';
import { ChatPageContext } from '../chat_page_seam';
import { allMessageViews } from '../rows/all_message_views';
import { ChatMessageRow } from '../rows/chat_message_row';
import { messageVm, sampleChat } from '../rows/sample_rows';

const url = '/uploads/a';
const entry = { path: 'a', size: 3 };
let onServer: string;
let picture: File;
let finish: (result: CacheDownloadResult) => void;
const progress = new Emitter<CacheProgressEvent>();
const handover = { open: vi.fn(), save: vi.fn(), share: vi.fn() };

beforeEach(async () => {
  vi.clearAllMocks();
  const canvas = new OffscreenCanvas(60, 40);
  canvas.getContext('2d')?.fillRect(0, 0, 60, 40);
  picture = new File([await canvas.convertToBlob()], 'a.png', { type: 'image/png' });
  onServer = URL.createObjectURL(picture);
});

async function show(msgType: 'image' | 'file', media: Partial<MessageMedia>, sending?: Blob) {
  const files = { read: async () => picture };
  const cache = new AttachmentCache({
    store: { queryByKey: async () => undefined },
    downloader: {
      progress,
      download: () =>
        new Promise((resolve) => {
          finish = resolve;
        }),
      cancelAll: () => {},
    },
    tickets: { sign: () => onServer },
    urls: new FileUrls(files),
    gateway: new AttachmentMediaGateway(files, handover),
  });
  const page = {
    channelId: 'c',
    hint: vi.fn(),
    toastBottom: () => undefined,
    locate: async () => {},
    sendToBottom: () => {},
    replyTarget: new ValueNotifier(undefined),
    setReplyTarget: () => {},
    editText: () => {},
    openProfile: () => {},
  };
  const container = new ProviderContainer([
    override(DataProviders.authBootstrap, undefined),
    override(DataProviders.attachmentCache, cache),
    override<unknown>(DataProviders.messageRepository, { localFileOf: () => sending }),
  ]);
  const vm = messageVm({ msgType, media: { url, ...media } as MessageMedia });
  const stack = new PageStack(new BackHistory(new FakeHistory()));
  const metrics = { width: 390, height: 844, viewPadding: noInsets, keyboard: 0 };
  const row = (
    <ChatPageContext value={page}>
      <ChatMessageRow row={new ValueNotifier(vm)} chat={sampleChat()} views={allMessageViews} />
    </ChatPageContext>
  );
  const screen = await render(
    <ContainerContext value={container}>
      <div style={{ position: 'relative', height: 844 }}>
        <KelvoToastHost
          toast={new KelvoToast()}
          metrics={new ValueNotifier({ ...metrics, navigationKeys: false, textScale: 1 })}
        >
          <PageStackView stack={stack} root={row} />
        </KelvoToastHost>
      </div>
    </ContainerContext>,
  );
  return { screen, stack, page, cache };
}

test('a file is fetched by the first tap and opened by the next', async () => {
  const { screen, page } = await show('file', { name: '报告.pdf', size: 2048 });
  const card = screen.getByRole('button', { name: '报告.pdf' });
  await expect.element(card).toHaveTextContent('PDF报告.pdf2 KB');
  await card.click();
  await expect.element(card).toHaveTextContent('2 KB · 正在下载');
  progress.emit({ key: url, percent: 42 });
  await expect.element(card).toHaveTextContent(/42$/);
  finish({ ok: false, code: 'network' as never, message: '网络异常，下载中断' });
  await expect.poll(() => page.hint.mock.calls).toEqual([['网络异常，下载中断']]);

  await card.click();
  await expect.element(card).toHaveTextContent('正在下载');
  // The message can still be quoted meanwhile.
  await touch(await screen.getByText('报告.pdf').findElement(), [{ y: 0, ms: 600 }]);
  await screen.getByRole('button', { name: '关闭菜单' }).click({ position: { x: 5, y: 5 } });
  finish({ ok: true, entry });
  await expect.element(card).toHaveTextContent('2 KB · 已下载');
  expect(handover.open).not.toHaveBeenCalled();
  await card.click();
  await expect.poll(() => handover.open.mock.calls).toHaveLength(1);
});

test('whoever has left hears nothing of a download that fails', async () => {
  const { screen, page } = await show('file', { name: '报告.pdf' });
  await screen.getByRole('button', { name: '报告.pdf' }).click();
  await screen.getByText('正在下载').findElement();
  await screen.unmount();
  finish({ ok: false, code: 'network' as never, message: '网络异常，下载中断' });
  await new Promise((resolve) => setTimeout(resolve));
  expect(page.hint).not.toHaveBeenCalled();
});

test('a picture that does not come can be asked for again', async () => {
  const real = onServer;
  onServer = '/nothing-here.png';
  const { screen } = await show('image', { name: '图', w: 60, h: 40, size: 9 });
  const retry = screen.getByRole('button', { name: '加载失败 重试' });
  await expect.element(retry).toBeVisible();
  onServer = real;
  await retry.click();
  const image = () => screen.container.querySelector('img:not([src*=avatar])');
  await expect.poll(() => image()).toHaveProperty('naturalWidth', 60);
  await expect.element(screen.getByRole('button', { name: '图' })).toBeVisible();
});

test('a picture whose file is lost on the device comes from the server', async () => {
  picture = new File([], 'a.png');
  const { screen, cache } = await show('image', { name: '图', w: 60, h: 40, size: 9 });
  await expect.poll(() => cache.statusOf(url)).toBe('downloading');
  const image = () => screen.container.querySelector('img:not([src*=avatar])');
  const isLost = new Promise((resolve) => image()?.addEventListener('error', resolve));
  finish({ ok: true, entry });
  await isLost;
  await expect.poll(() => image()).toHaveProperty('naturalWidth', 60);
});

test('a picture too large for a conversation is neither fetched nor shown there, but can be opened', async () => {
  const { screen, cache } = await show('image', { name: '图', size: 25_000_000 });
  await expect.element(screen.getByTestId('chat-image-type-icon')).toBeVisible();
  await new Promise((resolve) => requestIdleCallback(resolve));
  expect(cache.statusOf(url)).toBe('unknown');
  await screen.getByRole('button', { name: '图' }).click();
  const viewed = screen.getByTestId('viewer-scale');
  await expect.poll(() => viewed.element().querySelector('img')).toHaveProperty('naturalWidth', 60);
  await screen.getByRole('button', { name: '关闭' }).click();
  await expect.element(viewed).not.toBeInTheDocument();
});

test('a picture on its way to the server shows from memory, and cannot be saved yet', async () => {
  onServer = '/nothing-here.png';
  const { screen, stack } = await show('image', { url: 'file://local-1', name: '图' }, picture);
  const frame = screen.getByRole('button', { name: '图' });
  const image = () => frame.element().querySelector('img');
  await expect.poll(image).toHaveProperty('naturalWidth', 60);
  await frame.click();
  await expect.element(screen.getByTestId('viewer-close')).toBeVisible();
  expect(screen.getByTestId('viewer-save').elements()).toHaveLength(0);
  stack.pop();
  await expect.poll(image).toBeVisible();
});
