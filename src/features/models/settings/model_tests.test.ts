/*
 * Checks how test results are worded, and that an answer is dropped if the model's settings
 * changed while its test ran.
 */
import { expect, test, vi } from 'vitest';
import { ModelTestResult } from '../../../protocol/provider_config';
import { ModelTests, outcomeOf } from './model_tests';

/**
 * One character over the limit of 80, so `long.slice(1)` is shown whole while `long` is cut and
 * repeated in the detail.
 */
const long = '错'.repeat(81);

test.each([
  [{ ok: true, latencyMs: 412 }, '连接正常 · 412ms', undefined],
  [{ ok: true, probeDeviceName: ' mac ' }, '连接正常 · 0ms · 由「mac」测试', undefined],
  [{ error: '' }, '测试失败：未知错误', undefined],
  [{ error: long.slice(1) }, `测试失败：${long.slice(1)}`, undefined],
  [
    { error: long, probeDeviceName: 'mac' },
    `测试失败：${long.slice(1)}…`,
    `${long}\n由「mac」测试`,
  ],
])('%o reads "%s"', (result, text, detail) => {
  expect(outcomeOf(ModelTestResult.fromJson(result))).toEqual({
    ok: text.startsWith('连'),
    text,
    detail,
  });
});

test('a test that began before the settings changed says nothing', async () => {
  // Replaced on each call of `ask`, so the test decides when the latest one is answered.
  let answer = () => {};
  const ask = vi.fn(
    () =>
      new Promise<ModelTestResult>((resolve) => {
        answer = () => resolve(ModelTestResult.fromJson({ ok: true }));
      }),
  );
  const tests = new ModelTests(ask);
  const first = tests.run('p', 'm');
  void tests.run('p', 'm');
  expect(ask).toHaveBeenCalledTimes(1);
  tests.forget('m');
  answer();
  await first;
  expect([tests.isRunning('m'), tests.outcomeOf('m')]).toEqual([false, undefined]);
  // The first run used up the outdated mark, so this answer counts.
  const second = tests.run('p', 'm');
  answer();
  await second;
  expect(tests.outcomeOf('m')?.ok).toBe(true);
});
