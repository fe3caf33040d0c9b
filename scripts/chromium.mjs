import { spawnSync } from 'node:child_process';
import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

const names = [
  'chromium',
  'chromium-browser',
  'google-chrome-stable',
  'google-chrome',
  'microsoft-edge',
  'chrome.exe',
];
const usualPlaces = [
  '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  '/Applications/Chromium.app/Contents/MacOS/Chromium',
  'C:\\Program Files\\Google\\Chrome\\Application\\chrome.exe',
];

/** The path of a Chromium: the setting, one on this machine, else one installed now. */
export function ensureChromium() {
  if (process.env.CHROMIUM_PATH) return process.env.CHROMIUM_PATH;
  const found = find() ?? (install() ? find() : undefined);
  if (found) return found;
  console.error(
    'The tests need a Chromium. Install Chromium or Chrome, or set CHROMIUM_PATH to its program file.',
  );
  process.exit(1);
}

function find() {
  const folders = (process.env.PATH ?? '').split(delimiter);
  const places = names.flatMap((name) => folders.map((folder) => join(folder, name)));
  return [...places, ...usualPlaces].find((path) => {
    try {
      accessSync(path, constants.X_OK);
      return true;
    } catch {
      return false;
    }
  });
}

/** Only as root, through the system's own package manager. */
function install() {
  if (process.getuid?.() !== 0) return false;
  const managers = [
    'apt-get update && apt-get install -y --no-install-recommends chromium fonts-noto-cjk',
    'apk add chromium font-noto-cjk',
    'dnf install -y chromium google-noto-sans-cjk-fonts',
  ];
  const command = managers.find((line) => spawnSync('which', [line.split(' ')[0]]).status === 0);
  if (!command) return false;
  console.log(`Installing a Chromium for the tests: ${command}`);
  const { status } = spawnSync('sh', ['-c', command], {
    stdio: ['ignore', 'ignore', 'inherit'],
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
  });
  return status === 0;
}
