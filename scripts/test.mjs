import { mkdirSync, readFileSync, rmSync } from 'node:fs';
import { ensureChromium } from './chromium.mjs';
import { ensurePackages, root, tool } from './packages.mjs';

ensurePackages();
process.env.CHROMIUM_PATH = ensureChromium();

const outcomes = { passed: 0, failed: 0 };
const check = (name, status) => {
  console.log(`${status === 0 ? '✓' : '✗'} ${name}`);
  outcomes[status === 0 ? 'passed' : 'failed'] += 1;
};
check('types', tool('typescript/bin/tsc'));
check('lint', tool('@biomejs/biome/bin/biome', 'check', '--error-on-warnings', '.'));

const report = `${root}.cache/tests.json`;
mkdirSync(`${root}.cache`, { recursive: true });
rmSync(report, { force: true });
const status = tool(
  'vitest/vitest.mjs',
  'run',
  '--reporter=default',
  '--reporter=json',
  '--reporter=./scripts/second_tries.mjs',
  `--outputFile.json=${report}`,
  ...process.argv.slice(2),
);
try {
  const tests = JSON.parse(readFileSync(report, 'utf8'));
  outcomes.passed += tests.numPassedTests;
  outcomes.failed += tests.numFailedTests;
} catch {
  console.error('The test run ended without a report.');
}
// A file that does not load, or an error outside of any test, fails the run without a failed test.
if (status !== 0 && outcomes.failed === 0) outcomes.failed = 1;
process.exitCode = outcomes.failed === 0 ? 0 : 1;
console.log(`${outcomes.passed} passed, ${outcomes.failed} failed`);
