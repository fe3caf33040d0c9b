/*
 * Runs the upload, download and ticket calls against a real server over HTTP. The tests share one
 * server and one signed-in member; `upload` stores a file and returns its description, whose
 * address `open` then fetches with a fresh ticket. Some tests also reach into `server.world` to
 * read or place records directly.
 */
import { createHash } from 'node:crypto';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { type RunningServer, startServer } from '../start_server';
import { TestMember } from '../test_member';

let server: RunningServer;
let demo: TestMember;

beforeAll(async () => {
  // Port 0 lets the system choose a free port, so the tests take the address from `server.url`.
  server = await startServer({ port: 0, pace: 0, life: false });
  demo = await TestMember.signIn(server, 'demo');
});
afterAll(() => server.close());

const upload = async (file: File) => {
  const form = new FormData();
  form.append('userId', demo.id);
  form.append('file', file);
  // No content type is set here: `fetch` adds it with the boundary of the form, without which the
  // server could not split the parts.
  const headers = { authorization: `Bearer ${demo.token}` };
  const response = await fetch(`${server.url}/api/upload`, { method: 'POST', headers, body: form });
  return ((await response.json()) as { data: Record<string, unknown> }).data;
};

const open = async (url: unknown, range?: string) => {
  const { ticket } = await demo.get<{ ticket: string }>('/api/auth/media-ticket');
  // Keeps just the path of the stored address, whose host is not the test server, and asks the
  // running server for it.
  return fetch(`${server.url}${new URL(`${url}`).pathname}?mt=${ticket}`, {
    headers: range ? { range } : {},
  });
};

it('keeps an upload under the digest of its content and gives any part of it', async () => {
  // Each line is three characters of 3 bytes and a line break, so 10 bytes, and the file has 20.
  // The second line without its break is bytes 10 to 18.
  const text = '第一行\n第二行\n';
  const saved = await upload(new File([text], '会议 纪要.TXT', { type: 'text/plain' }));
  const digest = createHash('sha256').update(text).digest('hex');
  expect(saved).toMatchObject({
    url: `https://files.test/uploads/${digest}.txt`,
    name: '会议 纪要.TXT',
    size: 20,
  });
  expect(await (await open(saved.url)).text()).toBe(text);
  const part = await open(saved.url, 'bytes=10-18');
  expect([part.status, part.headers.get('content-range')]).toEqual([206, 'bytes 10-18/20']);
  expect(await part.text()).toBe('第二行');
  // The last byte is 19, so a range from 20 on starts behind the end.
  expect((await open(saved.url, 'bytes=20-')).status).toBe(416);
});

it('measures pictures and never lets a page open in place, or with the rights of the app', async () => {
  const picture = server.world.files.get('/uploads/pictures/IMG_2041.png');
  const png = new File([new Uint8Array(picture?.body ?? [])], 'a.png', { type: 'image/png' });
  expect(await upload(png)).toMatchObject({ w: 1200, h: 800 });
  // HTML is not among the types shown in place, so it has to come back as an attachment, and
  // sandboxed besides.
  const page = await upload(new File(['<script>'], 'a.html', { type: 'text/html' }));
  const shown = await open(page.url);
  expect(shown.headers.get('content-disposition')).toMatch(/^attachment/);
  expect(shown.headers.get('content-security-policy')).toBe('sandbox');
});

it.each([
  ['large numbers first', '4d4d002a00000008000101120003000000010006000000000000'],
  ['small numbers first', '49492a0008000000010012010300010000000600000000000000'],
])('measures a photo taken upright as it is shown, %s', async (_, mark) => {
  // Both cases build the same picture around a different mark, so the measured size must not
  // depend on the byte order.
  const header = `ffd8ffe10022457869660000${mark}ffc0001108003c00500300000000000000000000`;
  const photo = new File([Buffer.from(header, 'hex')], 'a.jpg', { type: 'image/jpeg' });
  expect(await upload(photo)).toMatchObject({ w: 60, h: 80 });
});

it('ends a ticket with its sign-in', async () => {
  // Signs in anew, because the logout below would otherwise end the session that the other tests
  // share.
  const member = await TestMember.signIn(server, 'demo');
  const { ticket } = await member.get<{ ticket: string }>('/api/auth/media-ticket');
  const picture = `${server.url}/uploads/pictures/IMG_2041.png?mt=${ticket}`;
  expect((await fetch(picture)).status).toBe(200);
  await member.call('POST', '/api/auth/logout', {});
  // The same address that worked before the logout is refused after it.
  expect((await fetch(picture)).status).toBe(403);
});

it('hands the products of work only to those whom it was done for', async () => {
  const { attachments } = server.world;
  const file = { url: '/uploads/pictures/IMG_2041.png', fileName: '图.png' };
  // Both records point to the same file and differ in `placeId`, so the place alone decides who
  // gets the address.
  attachments.set('att_private', { ...file, placeId: 'ch_usr_demo_agent_aqi' });
  attachments.set('att_project', { ...file, placeId: 'project:proj_member:task_000001' });
  const colleague = await TestMember.signIn(server, 'demo2');
  const status = async (member: TestMember, id: string) =>
    (await member.call('GET', `/api/attachments/${id}/download-url`)).status;
  expect(await status(demo, 'att_private')).toBe(200);
  // Not found rather than forbidden, so the answer does not reveal that the attachment exists.
  expect(await status(colleague, 'att_private')).toBe(404);
  expect(await status(colleague, 'att_project')).toBe(200);
});
