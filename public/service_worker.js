// Keeps the app's own files on the device, so that it starts and opens every screen without a network, and takes what
// other apps share. It keeps nothing that the API server sends.

import { appFiles, startPage, version } from './app_files.js';
import { receiveShare } from './share_target.js';

/** One for each version. The browser keeps the worker before this one at its post until all tabs with it are gone. */
const cacheName = `app-${version}`;

/** The addresses that the app shows. All of them are the same page. */
const addresses = ['/', '/login', '/home'];

/** How long the network has for the start page, in milliseconds. */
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
  const missing = appFiles.filter((file) => !kept.has(file));
  for (let i = 0; i < missing.length; i += 10) await cache.addAll(missing.slice(i, i + 10));
  // Fails when the server has yet another version by now, whose worker is on its way.
  await cache.add(new Request('/', { integrity: startPage, cache: 'no-cache' }));
}

async function takeOver() {
  for (const name of await caches.keys()) {
    if (name !== cacheName) await caches.delete(name);
  }
  // The tab that brought this worker has none yet.
  await self.clients.claim();
}

async function openStartPage(request) {
  const answer = fetch(request);
  const inTime = await Promise.race([
    answer.catch(() => undefined),
    new Promise((resolve) => setTimeout(resolve, patience)),
  ]);
  if (inTime && inTime.status < 500) return inTime;
  const cache = await caches.open(cacheName);
  return (await cache.match('/')) ?? answer;
}

/** In any of the caches: the page may be newer than this worker. */
async function openFile(request) {
  return (await caches.match(request, { ignoreVary: true })) ?? fetch(request);
}
