// Keeps the app's own files on the device, so that it starts and opens every screen without a network, and takes what
// other apps share. It keeps nothing that the API server sends.

import { appFiles, version } from './app_files.js';
import { receiveShare } from './share_target.js';

/** One for each version. The browser keeps the worker before this one at its post until all tabs with it are gone. */
const cacheName = `app-${version}`;

/** The addresses that the app shows. All of them are the same page. */
const addresses = ['/', '/login', '/home'];

/** How long the network has for the start page and what it begins with, in milliseconds. */
const patience = 1000;

self.addEventListener('install', (event) => event.waitUntil(keepFiles()));

self.addEventListener('activate', (event) => event.waitUntil(takeOver()));

self.addEventListener('fetch', (event) => {
  const { request } = event;
  const { origin, pathname } = new URL(request.url);
  if (origin !== location.origin) return;
  if (request.method === 'POST') {
    if (pathname === '/share') event.respondWith(receiveShare(request));
  } else if (request.mode === 'navigate') {
    if (addresses.includes(pathname)) event.respondWith(openStartPage(request));
  } else if (pathname.startsWith('/assets/')) {
    event.respondWith(openFile(request));
  }
});

/** A few at a time, since the member is using the same line. What an earlier try has got is not fetched again. */
async function keepFiles() {
  const cache = await caches.open(cacheName);
  const kept = new Set((await cache.keys()).map(({ url }) => new URL(url).pathname));
  const missing = Object.keys(appFiles).filter((file) => !kept.has(file));
  for (let i = 0; i < missing.length; i += 10) {
    await Promise.all(missing.slice(i, i + 10).map((file) => keepFile(cache, file)));
  }
}

/** Fails when the server sends something else: a page in its place, or yet another version. */
async function keepFile(cache, file) {
  const add = (mode) => cache.add(new Request(file, { integrity: appFiles[file], cache: mode }));
  // The browser may still have what came in its place before.
  await add('default').catch(() => add('reload'));
}

async function takeOver() {
  for (const name of await caches.keys()) {
    if (name !== cacheName) await caches.delete(name);
  }
  // The tab that brought this worker has none yet.
  await self.clients.claim();
}

/** The network's, which may be newer, if all that it begins with is there in time; else the one on the device. */
async function openStartPage(request) {
  const answer = fetch(request);
  const whole = answer.then(wholePage).catch(() => undefined);
  const kept = await caches.match('/', { cacheName });
  if (!kept) return answer;
  const inTime = new Promise((resolve) => setTimeout(resolve, patience));
  return (await Promise.race([whole, inTime])) ?? kept;
}

/** The answer, once the script and the styles that it names are in the browser's cache. */
async function wholePage(answer) {
  // A proxy may want the member to sign in.
  if (answer.type === 'opaqueredirect') return answer;
  const page = await answer.clone().text();
  const files = Array.from(page.matchAll(/"(\/assets\/[^"]+)"/g), ([, file]) => file);
  if (!answer.ok || files.length === 0 || !page.includes('</html>')) return undefined;
  const here = await Promise.all(files.map((file) => file in appFiles || isThere(file)));
  return here.every(Boolean) ? answer : undefined;
}

async function isThere(file) {
  const answer = (await caches.match(file)) ?? (await fetch(file));
  await answer.clone().arrayBuffer();
  return answer.ok && !answer.headers.get('content-type')?.includes('html');
}

/** In any of the caches: the page may be newer than this worker. */
async function openFile(request) {
  return (await caches.match(request, { ignoreVary: true })) ?? fetch(request);
}
