import { readdirSync } from 'node:fs';
import { ensureChromium } from './chromium.mjs';
import { ensurePackages, root, tool } from './packages.mjs';

ensurePackages();
process.env.CHROMIUM_PATH = ensureChromium();

/** `npm run bench` runs all; `npm run bench -- chat` those whose name holds "chat". */
const [wanted = ''] = process.argv.slice(2);
for (const file of readdirSync(`${root}bench`)) {
  if (!file.endsWith('.bench.ts') || !file.includes(wanted)) continue;
  console.log(`\n${file}`);
  if (tool('tsx/dist/cli.mjs', `bench/${file}`) !== 0) process.exitCode = 1;
}
