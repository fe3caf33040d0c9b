import { ensurePackages, tool } from './packages.mjs';

ensurePackages();
if (tool('vite/bin/vite.js', 'build', '--logLevel', 'warn') !== 0) process.exit(1);
process.exitCode = tool('tsx/dist/cli.mjs', 'server/main.ts') ?? 0;
