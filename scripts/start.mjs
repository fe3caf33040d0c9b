import { ensurePackages, tool } from './packages.mjs';
import { ensurePort, serve } from './serve.mjs';

await ensurePort();
ensurePackages();
if (tool('vite/bin/vite.js', 'build', '--logLevel', 'warn') !== 0) process.exit(1);
await serve('server/main.ts');
