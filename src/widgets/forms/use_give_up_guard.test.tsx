import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { ValueNotifier } from '../../core/notifier';
import { useValue } from '../../core/use_value';
import * as MotionRoutes from '../../motion/pages/motion_routes';
import type { PageEntry } from '../../motion/pages/page_stack';
import { showOverlayApp, touch } from '../overlays/overlay_test_app';
import { FormSheet } from './form_sheet';
import { MeSheetFrame } from './sheet_frame';

const idle = { busy: false, atStake: true, chooses: false };
const onSubmit = () => {};

interface FormProps {
  page: PageEntry;
  state: ValueNotifier<typeof idle>;
  onGiveUp: () => void;
}

function Small({ page, state, onGiveUp }: FormProps) {
  const { busy, atStake } = useValue(state);
  const guarded = { busy, atStake, onGiveUp };
  return (
    <MeSheetFrame page={page} title="编辑" actionLabel="保存" onAction={onSubmit} {...guarded}>
      <div style={{ height: 200 }} />
    </MeSheetFrame>
  );
}

function Large({ state, onGiveUp }: FormProps) {
  const { busy, atStake, chooses } = useValue(state);
  return (
    <FormSheet
      title="编辑"
      submitLabel="保存"
      choice={null}
      choiceTitle={chooses ? '选择' : undefined}
      testIds={{}}
      onSubmit={onSubmit}
      onLeaveChoice={() => {
        state.value = { ...state.value, chooses: false };
      }}
      {...{ busy, atStake, onGiveUp }}
    >
      <div style={{ height: 200 }} />
    </FormSheet>
  );
}

async function openForm(kind: 'small' | 'large') {
  const app = await showOverlayApp();
  const { screen, stack, overlays } = app;
  const state = new ValueNotifier(idle);
  const onGiveUp = vi.fn();
  if (kind === 'small') {
    void overlays.showSheet((page) => (
      <Small page={page as PageEntry} state={state} onGiveUp={onGiveUp} />
    ));
  } else {
    stack.open(
      MotionRoutes.sheet((page) => <Large page={page} state={state} onGiveUp={onGiveUp} />, {
        barrierLabel: 'sheet',
        barrierColor: 'grey',
      }),
    );
  }
  const heading = await screen.getByRole('heading', { name: '编辑' }).findElement();
  const stands = () => stack.layers.value.every(({ phase }) => phase === 'standing');
  await expect.poll(stands).toBe(true);
  const question = screen.getByRole('alertdialog');
  return { ...app, state, onGiveUp, heading, stands, question };
}

test.each(['small', 'large'] as const)(
  'whichever way a %s form is left, it asks once before a change is given up, and else stays in its place',
  async (kind) => {
    const { screen, browser, stack, onGiveUp, heading, stands, question } = await openForm(kind);
    const { top } = heading.getBoundingClientRect();
    const ways = [
      () => screen.getByRole('button', { name: '关闭' }).click(),
      () => screen.getByRole('button', { name: 'sheet' }).click({ position: { x: 20, y: 20 } }),
      () => userEvent.keyboard('{Escape}'),
      () => browser.back(),
      () => touch(heading, [{ y: 180, ms: 100 }]),
    ];
    for (const [way, leave] of ways.entries()) {
      await leave();
      await expect.element(question).toBeVisible();
      await expect.poll(stands).toBe(true);
      expect(stack.entries.value).toHaveLength(2);
      // They close the question alone.
      await (way % 2 ? browser.back() : userEvent.keyboard('{Escape}'));
      await expect.element(question).not.toBeInTheDocument();
      expect(stack.entries.value).toHaveLength(1);
      // A key would mean what lies beside the form.
      await expect.element(screen.getByRole('button', { name: 'sheet' })).not.toHaveFocus();
      await expect.poll(() => heading.getBoundingClientRect().top).toBeCloseTo(top, 0);
    }
    expect(onGiveUp).not.toHaveBeenCalled();
    await browser.back();
    await screen.getByRole('button', { name: '放弃修改' }).click();
    expect(onGiveUp).toHaveBeenCalledOnce();
    expect(stack.entries.value).toEqual([]);
  },
);

test('the question goes once the form is on its way, and nothing leads out of it until that ends', async () => {
  const { browser, stack, state, question } = await openForm('small');
  await browser.back();
  await expect.element(question).toBeVisible();
  state.value = { ...idle, busy: true };
  await expect.element(question).not.toBeInTheDocument();
  await browser.back();
  await userEvent.keyboard('{Escape}');
  expect(stack.entries.value).toHaveLength(1);
  state.value = { ...idle, atStake: false };
  await browser.back();
  expect(stack.entries.value).toEqual([]);
});

test('the way back leads from a list to its form before anything is asked', async () => {
  const { browser, stack, state } = await openForm('large');
  state.value = { ...idle, chooses: true };
  await browser.back();
  expect(state.value.chooses).toBe(false);
  expect(stack.entries.value).toHaveLength(1);
});
