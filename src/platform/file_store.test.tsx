import { describe, expect, test } from 'vitest';
import { OriginFileStore } from './file_store';
import { FileUrls } from './file_urls';
import { MemoryFileStore } from './memory_file_store';

const forms = [
  ['of the origin', new OriginFileStore()],
  ['in memory', new MemoryFileStore()],
] as const;

describe.each(forms)('files %s', (_, files) => {
  const root = `test-${crypto.randomUUID()}`;

  async function put(path: string, content: string) {
    const writer = await files.create(path);
    await writer.write(content);
    await writer.close();
  }

  test('a file is written in chunks beside its place and then moved there', async () => {
    const writer = await files.create(`${root}/tmp/1.part`);
    const chunk = new TextEncoder().encode('ab');
    await writer.write(chunk);
    chunk.fill(0x63);
    await writer.write(chunk);
    expect((await files.read(`${root}/tmp/1.part`))?.size).toBe(0);
    expect(await files.list(`${root}/tmp`)).toEqual(['1.part']);
    await writer.close();

    await put(`${root}/files/x/b.txt`, 'old');
    await files.move(`${root}/tmp/1.part`, `${root}/files/x/b.txt`);
    await put(`${root}/files/x/a.txt`, '');
    expect(await (await files.read(`${root}/files/x/b.txt`))?.text()).toBe('abcc');
    expect(await files.list(`${root}/files/x`)).toEqual(['a.txt', 'b.txt']);
    expect(await files.list(`${root}/files`)).toEqual([]);
    expect(await files.list(`${root}/tmp`)).toEqual([]);
  });

  test('an aborted writer leaves what was there, and a folder goes with all it holds', async () => {
    await put(`${root}/gone/deep/a`, '1');
    const writer = await files.create(`${root}/gone/deep/a`);
    await writer.write('half');
    await writer.abort();
    expect(await (await files.read(`${root}/gone/deep/a`))?.text()).toBe('1');
    await files.delete(`${root}/gone`);
    expect(await files.read(`${root}/gone/deep/a`)).toBeUndefined();
    await files.delete(`${root}/gone`);
    await expect(files.move(`${root}/gone/deep/a`, `${root}/c`)).rejects.toThrow();
  });

  test('what is deleted from several sides at once is gone', async () => {
    const paths = Array.from({ length: 9 }, (_, i) => `${root}/many/${i}`);
    for (const path of paths) await put(path, '1');
    const folder = `${root}/many`;
    await Promise.all([...paths, folder, folder].map((path) => files.delete(path)));
    expect(await files.list(folder)).toEqual([]);
  });

  test('a file finds its folder, also while others look there in vain and after it was deleted', async () => {
    const folder = `${root}/new/deep`;
    for (const _ of ['new', 'deleted']) {
      const looking = ['1', '2'].map((one) => files.read(`${folder}/${one}/a`));
      await put(`${folder}/mine/a`, 'mine');
      expect(await (await files.read(`${folder}/mine/a`))?.text()).toBe('mine');
      expect(await Promise.all(looking)).toEqual([undefined, undefined]);
      await files.delete(`${root}/new`);
    }
  });

  test('views that show one file share its address until the last gives it back', async () => {
    await put(`${root}/a.txt`, 'hello');
    const urls = new FileUrls(files, 0);
    const [first, second] = [urls.lend(`${root}/a.txt`), urls.lend(`${root}/a.txt`)];
    const url = (await first.url) as string;
    expect(await second.url).toBe(url);
    first.release();
    first.release();
    expect(await (await fetch(url)).text()).toBe('hello');
    second.release();
    await expect.poll(() => fetch(url).then(String, () => 'revoked')).toBe('revoked');
    expect(await urls.lend(`${root}/none`).url).toBeUndefined();
  });

  test('a file that was lost and fetched again has another address once the old one is forgotten', async () => {
    const path = `${root}/lost.txt`;
    const urls = new FileUrls(files);
    await put(path, 'old');
    const old = urls.lend(path);
    await old.url;
    expect(await urls.isReadable(path)).toBe(true);
    await files.delete(path);
    await put(path, 'new');
    if (files instanceof OriginFileStore) expect(await urls.isReadable(path)).toBe(false);
    urls.forget(path);
    const url = await urls.lend(path).url;
    old.release();
    expect(await (await fetch(String(url))).text()).toBe('new');
    expect(await urls.isReadable(path)).toBe(true);
  });
});
