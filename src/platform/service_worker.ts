/**
 * Has the browser run `public/service_worker.js`, which keeps the app's files on the device and takes what other apps
 * share. It fetches them all, so the first screen comes first.
 */
export function registerServiceWorker(): void {
  const { serviceWorker } = navigator as { serviceWorker?: ServiceWorkerContainer };
  // Only the built app has a list of its files.
  if (!serviceWorker || !import.meta.env.PROD) return;
  serviceWorker
    .register('/service_worker.js', { type: 'module', updateViaCache: 'none' })
    .catch((error) => console.warn('[service-worker]', error));
}
