import { mkdir, mkdtemp, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { build } from 'vite';
import type { TestProject } from 'vitest/node';

declare module 'vitest' {
  interface ProvidedContext {
    /** The folder of the built app. */
    appDir: string;
  }
}

/** Journeys run against the app as it is shipped, built once for all of them. */
export default async function buildApp({ provide }: TestProject) {
  await mkdir('.cache', { recursive: true });
  // A folder of its own: another run may be under way.
  const appDir = await mkdtemp(join(process.cwd(), '.cache', 'app-'));
  const { NODE_ENV } = process.env;
  // Vitest says "test", which would build in what is only for development.
  process.env.NODE_ENV = 'production';
  await build({ logLevel: 'warn', build: { outDir: appDir } });
  process.env.NODE_ENV = NODE_ENV;
  provide('appDir', appDir);
  return () => rm(appDir, { recursive: true });
}
