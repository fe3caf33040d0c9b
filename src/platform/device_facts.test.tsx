import { afterEach, expect, test, vi } from 'vitest';
import { cdp } from 'vitest/browser';
import { PageLifecycle } from './app_lifecycle';
import { type HostCall, hostCallEvent, WindowHostBridge } from './host_bridge';
import { BrowserWindowMetrics } from './window_metrics';

afterEach(async () => {
  await cdp().send('Emulation.setSafeAreaInsetsOverride', { insets: {} });
  await cdp().send('Emulation.setEmulatedOSTextScale', { scale: 1 });
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

test('the page goes through the states of an app', () => {
  const visibility = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('visible');
  const focus = vi.spyOn(document, 'hasFocus').mockReturnValue(true);
  const lifecycle = new PageLifecycle();
  const seen = [lifecycle.state.value];
  lifecycle.state.listen((next) => seen.push(next));

  focus.mockReturnValue(false);
  window.dispatchEvent(new Event('blur'));
  visibility.mockReturnValue('hidden');
  document.dispatchEvent(new Event('visibilitychange'));
  window.dispatchEvent(new Event('pagehide'));
  visibility.mockReturnValue('visible');
  focus.mockReturnValue(true);
  window.dispatchEvent(new Event('pageshow'));
  expect(seen).toEqual(['resumed', 'inactive', 'paused', 'detached', 'resumed']);
  lifecycle.dispose();
});

test('calls are harmless without a host and reach the one that is there', async () => {
  const host = new WindowHostBridge();
  expect(await host.call('kelvo_mobile/root_back', 'moveTaskToBack')).toBeUndefined();
  await expect(host.callOrThrow('kelvo_mobile/root_back', 'moveTaskToBack')).rejects.toThrow();

  const call = vi.fn().mockResolvedValueOnce(true).mockRejectedValueOnce(new Error('no'));
  vi.stubGlobal('kelvoHost', { call });
  expect(await host.call('a', 'b', { c: 1 })).toBe(true);
  expect(call).toHaveBeenCalledWith('a', 'b', { c: 1 });
  expect(await host.call('a', 'b')).toBeUndefined();

  const heard = vi.fn();
  const stop = host.listen('share', heard);
  const tell = (detail: HostCall) =>
    window.dispatchEvent(new CustomEvent(hostCallEvent, { detail }));
  tell({ channel: 'push', method: 'x' });
  tell({ channel: 'share', method: 'pendingChanged' });
  stop();
  tell({ channel: 'share', method: 'late' });
  expect(heard.mock.calls).toEqual([['pendingChanged', undefined]]);
});

test('the window tells its size, its safe area, the keyboard and the text size', async () => {
  const keyboard = Object.assign(new EventTarget(), {
    overlaysContent: false,
    boundingRect: new DOMRect(),
  });
  vi.spyOn(navigator as never, 'virtualKeyboard' as never, 'get').mockReturnValue(
    keyboard as never,
  );
  await cdp().send('Emulation.setSafeAreaInsetsOverride', { insets: { top: 24, bottom: 34 } });
  const metrics = new BrowserWindowMetrics();
  expect(metrics.value).toEqual({
    width: window.innerWidth,
    height: window.innerHeight,
    viewPadding: { left: 0, top: 24, right: 0, bottom: 34 },
    keyboard: 0,
    navigationKeys: false,
    textScale: 1,
  });

  const changed = vi.fn();
  metrics.listen(changed);
  window.dispatchEvent(new Event('resize'));
  expect(changed).not.toHaveBeenCalled();
  keyboard.boundingRect = new DOMRect(0, 500, 390, 300);
  keyboard.dispatchEvent(new Event('geometrychange'));
  expect([metrics.value.keyboard, metrics.value.viewPadding.bottom]).toEqual([300, 34]);

  // On its side, and then turned by half: the window keeps its size.
  const turn = (insets: object) => cdp().send('Emulation.setSafeAreaInsetsOverride', { insets });
  await turn({ left: 44 });
  await expect.poll(() => metrics.value.viewPadding).toMatchObject({ left: 44, right: 0 });
  await turn({ right: 44 });
  await expect.poll(() => metrics.value.viewPadding).toMatchObject({ left: 0, right: 44 });

  // Only a page that says so is told.
  const follows = Object.assign(document.createElement('meta'), {
    name: 'text-scale',
    content: 'scale',
  });
  document.head.append(follows);
  await cdp().send('Emulation.setEmulatedOSTextScale', { scale: 1.5 });
  await expect.poll(() => metrics.value.textScale).toBe(1.5);
  follows.remove();
  metrics.dispose();
});
