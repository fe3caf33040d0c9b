import { ensurePackages, tool } from './packages.mjs';

ensurePackages();
process.exitCode = tool('tsx/dist/cli.mjs', 'scripts/dev_server.ts') ?? 0;
