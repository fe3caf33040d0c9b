import { spawnSync } from 'node:child_process';
import { accessSync, constants, existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { root } from './packages.mjs';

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

const isRoot = process.getuid?.() === 0;

/** The path of a Chromium: the setting, one on this machine, else one installed now. */
export function ensureChromium() {
  const found = process.env.CHROMIUM_PATH || find() || (install('chromium') ? find() : undefined);
  if (!found) {
    console.error(
      'The tests need a Chromium. Install Chromium or Chrome, or set CHROMIUM_PATH to its program file.',
    );
    process.exit(1);
  }
  ensureChineseFont();
  return found;
}

/** Some tests measure Chinese texts. Windows and macOS bring a font for them, and usually no `fc-list`. */
function ensureChineseFont() {
  if (spawnSync('fc-list', [':lang=zh-cn', 'file']).stdout?.length !== 0) return;
  const failed = `${root}.cache/font_not_installed`;
  if (isRoot && !existsSync(failed)) {
    if (install()) return;
    // Without a network, each try would take long.
    mkdirSync(`${root}.cache`, { recursive: true });
    writeFileSync(failed, '');
  }
  console.warn(
    'Some tests will fail without a font for Chinese: install one, such as Noto Sans CJK.',
  );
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

/** Installs a font for Chinese and the named packages: only as root, with the system's own package manager. */
function install(...packages) {
  if (!isRoot) return false;
  const managers = [
    'apt-get update && apt-get install -y --no-install-recommends fonts-noto-cjk',
    'apk add font-noto-cjk',
    'dnf install -y google-noto-sans-cjk-fonts',
  ];
  const manager = managers.find((line) => spawnSync('which', [line.split(' ')[0]]).status === 0);
  if (!manager) return false;
  const command = [manager, ...packages].join(' ');
  console.log(`Installing what the tests need: ${command}`);
  const { status } = spawnSync('sh', ['-c', command], {
    stdio: ['ignore', 'ignore', 'inherit'],
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
  });
  return status === 0;
}
