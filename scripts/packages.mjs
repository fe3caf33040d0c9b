import { spawnSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

export const root = fileURLToPath(new URL('..', import.meta.url));

/** Installs the packages of the lock file unless exactly these are there. */
export function ensurePackages() {
  // The packages need this feature of Node: it came with the oldest versions that will do.
  if (!process.features.require_module) {
    const { engines } = JSON.parse(readFileSync(`${root}package.json`, 'utf8'));
    console.error(`Node ${process.versions.node} can't run this: install ${engines.node}.`);
    process.exit(1);
  }
  if (installed()) return;
  console.log('Installing packages …');
  const { status } = spawnSync('npm', ['ci', '--include=dev', '--no-audit', '--no-fund'], {
    cwd: root,
    stdio: 'inherit',
    shell: process.platform === 'win32',
  });
  if (status !== 0) process.exit(status ?? 1);
}

/** npm notes in `node_modules` what it installed there. */
function installed() {
  const packagesOf = (lock) => JSON.parse(readFileSync(`${root}${lock}`, 'utf8')).packages;
  try {
    const present = packagesOf('node_modules/.package-lock.json');
    return Object.entries(packagesOf('package-lock.json')).every(
      ([path, { version, optional }]) =>
        path === '' || optional || present[path]?.version === version,
    );
  } catch {
    return false;
  }
}

/** Runs a package's command line tool with this Node; resolves with its exit code. */
export function tool(path, ...args) {
  return spawnSync(process.execPath, [`${root}node_modules/${path}`, ...args], {
    cwd: root,
    stdio: 'inherit',
  }).status;
}
