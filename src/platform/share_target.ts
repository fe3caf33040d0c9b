import type { KelvoHost } from './host_bridge';

/**
 * Has the installed web app take what other apps share with it: `public/share_target.js` receives it and stores it.
 * That worker only ever sees the address `/share`. A host app hands shares over itself.
 */
export function registerShareTarget(): void {
  const { serviceWorker } = navigator as { serviceWorker?: ServiceWorkerContainer };
  if ((window as { kelvoHost?: KelvoHost }).kelvoHost) return;
  serviceWorker?.register('/share_target.js', { scope: '/share' }).catch((error) => {
    console.warn('[share-in]', error);
  });
}
