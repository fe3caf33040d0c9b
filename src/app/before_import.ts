/**
 * Runs before each `import()`, see `vite.config.ts`. The browser never asks again for a module that failed once: without
 * a network, only those are imported that are on the device.
 */
export async function beforeImport(files: readonly string[]): Promise<void> {
  if (!navigator.onLine) await Promise.all(files.map((file) => fetch(`/${file}`)));
}
