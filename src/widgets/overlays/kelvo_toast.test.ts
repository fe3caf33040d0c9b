import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { KelvoToast } from './kelvo_toast';

let toasts: KelvoToast;
const shown = () => toasts.pill.value?.toast.text;

beforeEach(() => {
  vi.useFakeTimers();
  toasts = new KelvoToast();
  // Stands for a host whose exits take 150 ms.
  toasts.pill.listen((pill) => {
    if (pill?.leaving) setTimeout(() => toasts.gone(pill.round), 150);
  });
});
afterEach(() => {
  toasts.dispose();
  vi.useRealTimers();
});

test('toasts in quick succession share one pill, which leaves 2 s after the last', () => {
  toasts.show('ok', '一');
  vi.advanceTimersByTime(100);
  toasts.show('ok', '二');
  vi.advanceTimersByTime(100);
  toasts.show('alert', '三', { failed: true });
  expect(toasts.pill.value).toMatchObject({ round: 1, toast: { text: '三', failed: true } });
  vi.advanceTimersByTime(1999);
  expect(toasts.pill.value?.leaving).toBe(false);
  vi.advanceTimersByTime(1);
  expect(toasts.pill.value?.leaving).toBe(true);
  vi.advanceTimersByTime(150);
  expect(toasts.pill.value).toBeUndefined();
});

test('a plain toast waits for one that offers an action, the newest of several', () => {
  toasts.show('check', '已忽略', { action: { label: '撤销', run() {} } });
  vi.advanceTimersByTime(1000);
  toasts.show('ok', '旧');
  toasts.show('ok', '新');
  vi.advanceTimersByTime(3999);
  expect(shown()).toBe('已忽略');
  vi.advanceTimersByTime(151);
  expect(toasts.pill.value).toMatchObject({ round: 2, leaving: false, toast: { text: '新' } });
  vi.advanceTimersByTime(2150);
  expect(toasts.pill.value).toBeUndefined();
});

test('an offer that is taken back makes room for the toast that waits', () => {
  const id = toasts.show('check', '已忽略', { action: { label: '撤销', run() {} } });
  toasts.show('ok', '已保存');
  vi.advanceTimersByTime(3000);
  toasts.retractAction(id);
  expect(toasts.pill.value).toMatchObject({ round: 1, toast: { text: '已保存' } });
  vi.advanceTimersByTime(1999);
  expect(toasts.pill.value?.leaving).toBe(false);
  toasts.retractAction(id);
  expect(shown()).toBe('已保存');
});

test('an offer taken back with nothing waiting leaves the text its 5 s', () => {
  const id = toasts.show('check', '已忽略', { action: { label: '撤销', run() {} } });
  vi.advanceTimersByTime(3000);
  toasts.retractAction(id);
  expect(toasts.pill.value?.toast).toMatchObject({ text: '已忽略', action: undefined });
  vi.advanceTimersByTime(1999);
  expect(toasts.pill.value?.leaving).toBe(false);
  vi.advanceTimersByTime(1);
  expect(toasts.pill.value?.leaving).toBe(true);
});

test('the action runs once; a toast shown by it comes as a new pill', () => {
  const run = vi.fn(() => void toasts.show('ok', '已恢复'));
  toasts.show('check', '已忽略', { action: { label: '撤销', run } });
  toasts.takeAction();
  toasts.takeAction();
  vi.advanceTimersByTime(150);
  expect(run).toHaveBeenCalledTimes(1);
  expect(shown()).toBe('已恢复');
});

test('rises above the sheet that is in front', () => {
  const lower = toasts.cover();
  lower.rise(420);
  const upper = toasts.cover();
  upper.rise(300);
  lower.rise(500);
  expect(toasts.sheetTop.value).toBe(300);
  upper.end();
  expect(toasts.sheetTop.value).toBe(500);
  lower.end();
  lower.end();
  expect(toasts.sheetTop.value).toBe(0);
});
