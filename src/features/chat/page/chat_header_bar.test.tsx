/*
 * Renders the chat's header bar in a browser and checks its buttons, the two roles of its title,
 * how its status text changes and where a tag lands at given window widths. `showHeader` mounts
 * the bar in a fixed layout, 44 high, with a spy for each action. The status test mounts
 * `StatusText` alone, under a page entry whose driver it moves by hand.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import * as DuoTopBarRule from '../../../core/duo_top_bar_rule';
import { MotionDriver } from '../../../motion/motion_driver';
import { PageEntryContext } from '../../../motion/pages/page_context';
import type { PageEntry } from '../../../motion/pages/page_stack';
import { stopTime } from '../../../motion/test_time';
import { DuoTopBarMotion } from '../../../widgets/duo/duo_top_bar_motion';
import { showOverlayApp } from '../../../widgets/overlays/overlay_test_app';
import type { ChatHeaderSwitchVm } from '../model/chat_header_switch_feed';
import type { ChatHeaderVm } from '../model/chat_item_vms';
import { ChatHeaderBar, StatusText } from './chat_header_bar';

const agentChat: ChatHeaderVm = {
  title: '阿启',
  isAgent: true,
  accent: 'teal',
  subtitle: '正在为本会话工作',
  dot: 'busy',
  isMyAgent: true,
  isGroup: false,
};

async function showHeader(header: ChatHeaderVm, switchVm?: ChatHeaderSwitchVm) {
  const actions = {
    onBack: vi.fn(),
    onInfo: vi.fn(),
    onSwitch: vi.fn(),
    onSearch: vi.fn(),
    onWork: vi.fn(),
  };
  const { screen } = await showOverlayApp(
    <DuoTopBarMotion layout={DuoTopBarRule.normal({ barTop: 0, barHeight: 44 })}>
      <ChatHeaderBar header={header} switchVm={switchVm} {...actions} />
    </DuoTopBarMotion>,
  );
  // A button without an `aria-label` goes by its text. That is the title when there is no
  // `switchVm`: its name, tag and status run together without spaces.
  const labels = () =>
    screen
      .getByRole('button')
      .elements()
      .map((button) => button.getAttribute('aria-label') ?? button.textContent);
  return { screen, labels, ...actions };
}

test('the title leads to the chat’s details, as the button does', async () => {
  const { screen, labels, onInfo, onWork } = await showHeader(agentChat);
  expect(labels()).toEqual(['返回', '阿启Agent正在为本会话工作', '工作状态', '聊天信息']);
  await screen.getByText('正在为本会话工作').click();
  await screen.getByRole('button', { name: '聊天信息' }).click();
  // The anchor is the rectangle of the button, not of the text that was hit, so the heights tell
  // the two calls apart: 40 from the title, 44 from the action.
  expect(onInfo.mock.calls.map(([anchor]) => anchor.height)).toEqual([40, 44]);
  await screen.getByRole('button', { name: '工作状态' }).click();
  expect(onWork).toHaveBeenCalledOnce();
});

test('with several sessions, the title says which one this is and switches them', async () => {
  const { screen, onInfo, onSwitch } = await showHeader(agentChat, {
    deviceLabel: '书房的电脑',
    sessionLabel: '日常聊天',
    otherUnread: true,
  });
  await expect.element(screen.getByRole('img', { name: '其他会话有新消息' })).toBeVisible();
  await screen.getByRole('button', { name: '切换设备或会话，当前 书房的电脑 · 日常聊天' }).click();
  expect([onSwitch.mock.calls.length, onInfo.mock.calls.length]).toEqual([1, 0]);
});

test('what becomes known while the page comes in is just there; later the old text fades', async () => {
  const driver = new MotionDriver({ duration: 100 });
  const status = (subtitle: string) => (
    <PageEntryContext value={{ driver } as PageEntry}>
      <StatusText text={subtitle} />
    </PageEntryContext>
  );
  const screen = await render(status('3 位成员'));
  const { container } = screen;
  await screen.rerender(status('3 位成员 · 1 个执行中'));
  // The driver has not completed, so the new text comes with a new key: `TextSwap` mounts afresh
  // and has no old text to fade out.
  expect(container.textContent).toBe('3 位成员 · 1 个执行中');
  driver.value = 1;
  await new Promise(requestAnimationFrame);
  await stopTime();
  await screen.rerender(status('离线'));
  // Now the key stays the same, and the mounted `TextSwap` holds the old text and the new one side
  // by side in the middle of its fade.
  expect(container.textContent).toBe('3 位成员 · 1 个执行中离线');
});

test.each([
  [300, '产品研发大群', '会员中心改版', false],
  [360, '官网', '会员中心改版', true],
  [390, '产品研发大群', '会员中心改版', true],
  [300, '阿启', 'Agent', false],
  [320, '阿启', 'Agent', true],
])('in a window of %i the name %s leaves room for the tag %s: %s', async (...theCase) => {
  const [width, title, label, fits] = theCase;
  await page.viewport(width, 700);
  // Both kinds of case have two actions on the right, search or work besides the details, so names
  // compete for the same room.
  const group = { ...agentChat, title, isAgent: false, isMyAgent: false, isGroup: true };
  const isAgent = label === 'Agent';
  const { screen } = await showHeader(isAgent ? agentChat : { ...group, projectName: label });
  const name = screen.getByRole('heading').element();
  const line = name.parentElement?.getBoundingClientRect();
  const tag = screen.getByText(label).element().getBoundingClientRect();
  // A tag whose top is at or below the bottom of the title's line has not fitted beside the name.
  expect(tag.top < (line?.bottom ?? 0)).toBe(fits);
  // The name may not shrink in favour of the tag: it is as wide as its text, or as the line when
  // the text is wider. With 0 digits the check allows less than half a pixel of difference.
  expect(name.clientWidth).toBeCloseTo(Math.min(name.scrollWidth, line?.width ?? 0), 0);
});
