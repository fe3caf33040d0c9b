// Receives what other apps share with the installed app (`share_target` in manifest.webmanifest), keeps it where the
// app looks for shares (src/data/share_in/share_folders.ts) and opens the app.

const root = 'share_inbox';

export async function receiveShare(request) {
  try {
    if (isFromHere(request)) await keep(await request.formData());
  } catch (error) {
    console.warn('[share-in]', error);
  }
  return Response.redirect('/', 303);
}

/** Any website can post to this address. What the system hands over comes from no website at all. */
function isFromHere(request) {
  const origin = request.headers.get('origin') ?? 'null';
  return origin === 'null' || origin === location.origin;
}

async function keep(form) {
  const files = form.getAll('files').filter((file) => file instanceof File && file.name !== '');
  const items = [
    ...textsOf(form).map((text) => ({ kind: 'text', text })),
    ...files.map(({ name, type }, i) => ({ kind: 'file', path: `${i}`, name, mime: type })),
  ];
  if (items.length === 0) return;
  const createdAt = Date.now();
  const id = `${createdAt}-${crypto.randomUUID()}`;
  const inbox = await (await navigator.storage.getDirectory()).getDirectoryHandle(root, {
    create: true,
  });
  await write(inbox, `${id}.part`, '');
  const folder = await inbox.getDirectoryHandle(id, { create: true });
  for (const [i, file] of files.entries()) await write(folder, `${i}`, file);
  const manifest = await write(inbox, `${id}.part`, JSON.stringify({ createdAt, items }));
  await manifest.move(`${id}.json`);
}

/** Apps put a link into any of the fields, and some into two. A title only counts when there is nothing else. */
function textsOf(form) {
  const [title, text, url] = ['title', 'text', 'url'].map((name) =>
    `${form.get(name) ?? ''}`.trim(),
  );
  const texts = [text, text.includes(url) ? '' : url].filter((value) => value !== '');
  return texts.length > 0 || title === '' ? texts : [title];
}

async function write(folder, name, content) {
  const file = await folder.getFileHandle(name, { create: true });
  const writer = await file.createWritable();
  await writer.write(content);
  await writer.close();
  return file;
}
