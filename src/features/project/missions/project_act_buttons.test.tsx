/*
 * Tests the nudge and the release button in a rendered app with overlays, where the toast can be
 * read. Each test hands the button a callback that succeeds or is refused, clicks it, and checks
 * the toast and the state the button is left in. Time comes from a hand-moved clock, so waiting
 * periods are tested without waiting.
 */
import type { ReactNode } from 'react';
import { expect, test, vi } from 'vitest';
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { MissionWrapupInfo } from '../../../protocol/mission';
import { ProjectTaskReleaseResult } from '../../../protocol/project_task';
import { showOverlayApp } from '../../../widgets/overlays/overlay_test_app';
import { ProjectWorkClock } from '../clock/project_work_clock';
import { WorkClockContext } from '../clock/use_work_clock';
import { ProjectHoldReleaseButton } from './project_hold_release_button';
import { ProjectNudgeButton } from './project_nudge_button';

const refusal = (status: number, error: string, more = {}) =>
  new KelvoApiError({ status, error, ...more });
/**
 * The 400 ms are matched by pass(400) in the test of refused nudges.
 */
const tooSoon = refusal(429, '请稍等', {
  code: 'MISSION_NUDGE_TOO_SOON',
  details: { retryAfterMs: 400 },
});

const begin = Date.now();

/** Its time stands still until it passes. */
async function show(button: ReactNode) {
  // The clock reads this variable through its closure, so raising it in pass moves the time for
  // all that is rendered under the context. Nothing is told of the change, hence the assertions
  // after a pass use expect.element, which retries until the button has caught up.
  let now = begin;
  const clock = new ProjectWorkClock(() => now);
  const app = await showOverlayApp(<WorkClockContext value={clock}>{button}</WorkClockContext>);
  const pass = (ms: number) => {
    now += ms;
  };
  return { ...app, button: app.screen.getByRole('button'), pass };
}

/**
 * Without lastAt nobody has nudged before, and the button starts out enabled.
 */
const nudgeButton = (onNudge: () => Promise<unknown>, lastAt?: number) => (
  <ProjectNudgeButton
    wrapup={MissionWrapupInfo.of({
      nudges: lastAt === undefined ? [] : [{ at: lastAt, byId: 'usr_lin', byName: '林见' }],
    })}
    coordinatorName="派单员"
    onNudge={onNudge}
  />
);

test('after a nudge the next one has to wait', async () => {
  const onNudge = vi.fn(async () => {});
  const { button, toast } = await show(nudgeButton(onNudge));
  await button.click();
  await expect.element(button).toHaveAccessibleName('已催');
  expect(toast.pill.value?.toast.text).toBe('已催派单员收口');

  // Checked last, when the button has already changed its name: the one click must have led to
  // exactly one call.
  expect(onNudge).toHaveBeenCalledOnce();
});

test('a nudge that somebody else has just sent counts as well', async () => {
  // The earlier nudge is 59,900 ms old, so the button is still locked. After 100 ms more it is
  // 60,000 ms old, which is the first moment the next one is allowed.
  const { button, pass } = await show(nudgeButton(async () => {}, begin - 59_900));
  await expect.element(button).toHaveAccessibleName('已催');
  await expect.element(button).toBeDisabled();
  pass(100);
  await expect.element(button).toHaveAccessibleName('催收口');
  await expect.element(button).toBeEnabled();
});

// The toast names whole minutes, so 400 ms read as 1 minute, yet the button is free again once
// those 400 ms have passed. A 403 passes on the server's words, while a 503 gets a general text
// and its "x" is not shown.
test.each([
  [tooSoon, '刚催过，过 1 分钟再催'],
  [refusal(403, '你不是成员'), '没能催收口：你不是成员'],
  [refusal(503, 'x'), '没能催收口：网络或服务器暂时不可用，请稍后重试'],
])('a nudge that is refused can be tried again: %s', async (error, text) => {
  const { button, toast, pass } = await show(nudgeButton(() => Promise.reject(error)));
  await button.click();
  await expect.poll(() => toast.pill.value?.toast.text).toBe(text);
  pass(400);
  await expect.element(button).toHaveAccessibleName('催收口');
  await expect.element(button).toBeEnabled();
});

// The last column is how often onGone must be called. A 400 means the task no longer waits for
// release, so it is called once; after a 409 or a 500 the task may still be waiting, and it is not
// called.
test.each([
  [refusal(400, ''), '没能放行：这张单已经不在等放行', 1],
  [refusal(400, '任务已经放行'), '任务已经放行', 1],
  [refusal(409, '正在收尾'), '没能放行：正在收尾', 0],
  [refusal(500, 'x'), '没能放行：网络或服务器暂时不可用，请稍后重试', 0],
])('a release that fails: %s', async (error, text, reloads) => {
  const onGone = vi.fn();
  const { button, toast } = await show(
    <ProjectHoldReleaseButton
      onRelease={() => Promise.reject(error)}
      titleOf={() => undefined}
      onGone={onGone}
    />,
  );
  await button.click();
  await expect.poll(() => toast.pill.value?.toast.text).toBe(text);
  expect(onGone).toHaveBeenCalledTimes(reloads);
  await expect.element(button).toBeEnabled();
});

test('a release is sent once, and tells what can begin now', async () => {
  // The result carries only the id "a"; the title in the toast comes from titleOf.
  const onRelease = vi.fn(async () => ProjectTaskReleaseResult.of({ releasedDownstream: ['a'] }));
  const { button, toast } = await show(
    <ProjectHoldReleaseButton onRelease={onRelease} titleOf={() => '切图'} onGone={() => {}} />,
  );
  await button.click();
  await expect.poll(() => toast.pill.value?.toast.text).toBe('已放行，切图 可以开工');
  // Unlike after a failure, the button stays locked, so the same release cannot be sent again.
  await expect.element(button).toBeDisabled();
  expect(onRelease).toHaveBeenCalledOnce();
});
