/*
 * Renders small components in a browser to check when the hooks give a picture its remote address
 * and when a blob address. `fetch` is replaced by one promise that stays open until a test calls
 * `answer`, so the test decides when a download ends. A new cache from `openCache` shares nothing
 * with an earlier one but the files, which stands for a restart. The cache directory is deleted
 * before each test, as the file store outlives them.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { OriginFileStore } from '../../platform/file_store';
import { FileUrls } from '../../platform/file_urls';
import { AttachmentCache } from './attachment_cache';
import { AttachmentCacheDownloader } from './attachment_cache_downloader';
import { AttachmentCacheStore } from './attachment_cache_store';
import { AttachmentMediaGateway } from './attachment_media_gateway';
import { useAttachment, useImageSrc } from './use_attachment';

const files = new OriginFileStore();
const url = '/uploads/pictures/a.png';
/**
 * What `sign` returns for whatever url is asked for. As a data address it loads in an `img`
 * without a request, so the replaced `fetch` does not matter to it.
 */
const remote = 'data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA=';
let answer: (response: Response) => void;

beforeEach(async () => {
  await files.delete('attachment_cache');
  // Made anew for each test. Within one test each `fetch` gets this same promise, and a response
  // body can be read only once, so it serves a single download.
  const reply = new Promise<Response>((resolve) => {
    answer = resolve;
  });
  vi.stubGlobal('fetch', () => reply);
});
// This also gives back the `requestIdleCallback` that one test replaces.
afterEach(() => {
  vi.unstubAllGlobals();
});

/** As after a start of the app: only what is on the device is known. */
function openCache(): AttachmentCache {
  const store = new AttachmentCacheStore(files);
  const tickets = { sign: () => remote, refreshNow: async () => {} };
  return new AttachmentCache({
    store,
    downloader: new AttachmentCacheDownloader({ store, files, tickets }),
    tickets,
    urls: new FileUrls(files),
    gateway: new AttachmentMediaGateway(files, { open() {}, save() {}, async share() {} }),
  });
}

async function picture(): Promise<Blob> {
  // The width of 3 is read back as `naturalWidth` in the first test, to see that the blob address
  // leads to this picture.
  const canvas = new OffscreenCanvas(3, 2);
  canvas.getContext('2d')?.fillRect(0, 0, 3, 2);
  return canvas.convertToBlob();
}

test('a picture shows from the server until it is on the device, and from there ever after', async () => {
  const seen: (string | undefined)[] = [];
  function Picture({ cache }: { cache: AttachmentCache }) {
    const src = useImageSrc(cache, url, 'a.png');
    const { status } = useAttachment(cache, url);
    // `at(-1)` of an empty list is undefined, so renders before the first address leave no entry.
    // An undefined after an address would be recorded, so the list also shows that the picture
    // never went blank in between.
    if (seen.at(-1) !== src) seen.push(src);
    return <img alt={status} src={src} />;
  }
  const first = await render(<Picture cache={openCache()} />);
  const image = () => first.getByRole('img').element() as HTMLImageElement;
  await expect.element(first.getByAltText('downloading')).toHaveAttribute('src', remote);
  answer(new Response(await picture()));
  await expect.element(first.getByAltText('cached')).toBeInTheDocument();
  await vi.waitFor(() => expect(image().naturalWidth).toBe(3));
  expect(seen).toEqual([remote, expect.stringMatching(/^blob:/)]);

  await first.unmount();
  // Emptied in place, because `Picture` goes on pushing to this same array.
  seen.length = 0;
  await render(<Picture cache={openCache()} />);
  await vi.waitFor(() => expect(seen).toHaveLength(1));
  // Had the second cache shown the server's address first, `remote` would stand before the blob
  // address here.
  expect(seen).toEqual([expect.stringMatching(/^blob:/)]);
});

test('a picture that another view shows is there from the first render', async () => {
  const cache = openCache();
  const renders: (string | undefined)[] = [];
  function Picture({ name }: { name: string }) {
    const src = useImageSrc(cache, url, 'a.png');
    // Unlike in the test above, an undefined src is recorded too, so the very first render has to
    // have the address.
    if (name === 'second') renders.push(src);
    return <img alt={name} src={src} />;
  }
  const screen = await render(<Picture name="first" />);
  answer(new Response(await picture()));
  await expect
    .element(screen.getByAltText('first'))
    .toHaveAttribute('src', expect.stringMatching(/^blob:/));
  await render(<Picture name="second" />);
  // A single entry: the state begins with `readySrc`, and the effect then finds the same address
  // and keeps the old state object, so no second render follows.
  expect(renders).toEqual([expect.stringMatching(/^blob:/)]);
});

test('a picture that is never on the device is not searched for there, however busy the browser', async () => {
  // The callback is never run. An `update` left to idle time would therefore never happen, and the
  // picture would stay without an address.
  vi.stubGlobal('requestIdleCallback', () => 1);
  const cache = openCache();
  const Picture = ({ name }: { name: string }) => (
    <img alt={name} src={useImageSrc(cache, `https://elsewhere.test/${name}.png`)} />
  );
  const screen = await render(<Picture name="first" />);
  // The new url makes the hook disregard the address kept for the first one, so `remote` can only
  // come from an `update` that ran at once.
  await screen.rerender(<Picture name="second" />);
  await expect.element(screen.getByAltText('second')).toHaveAttribute('src', remote);
});

test('a second tab leaves alone what the first one is downloading', async () => {
  const store = new AttachmentCacheStore(files);
  const tmpPath = await store.allocateTmpPath();
  const writer = await files.create(tmpPath);
  await writer.write('hello');
  // A new store on the same files acts as the second tab. It asks while the writer is still open
  // and finds nothing, since nothing was committed; the five bytes of "hello" must still be there
  // for the commit below.
  expect(await new AttachmentCacheStore(files).queryByKey(url)).toBeUndefined();
  await writer.close();
  expect(await store.commit(url, 'a.txt', tmpPath)).toMatchObject({ size: 5 });
});
