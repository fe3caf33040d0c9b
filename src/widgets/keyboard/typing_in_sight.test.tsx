/*
 * Shows a scrolling page with a text area in the overlay test app, raises a keyboard through the
 * app's metrics, and checks where the text ends up on screen. `showPage` builds the page and
 * returns the handles that the tests use. Positions are mostly polled, because the page may take
 * several frames to arrive; where something must stay still, the tests wait for frames first and
 * then compare once.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { showOverlayApp } from '../overlays/overlay_test_app';

/**
 * Expected positions are counted from this, so it has to match the height of the window that the
 * tests run in.
 */
const windowHeight = 844;

/** A page with a field of `fieldStyle` in its midst, as high as the window less `above` and `below`. */
async function showPage({ above = 0, below = 0, before = 400, fieldStyle = {}, text = '' } = {}) {
  // The bottom padding follows `--keyboard-room`, which gives a field near the end of the page
  // room to scroll above the keyboard. The scroll padding of 50 comes back in the expected
  // position of the first line.
  const { screen, metrics } = await showOverlayApp(
    <div
      data-testid="page"
      style={{
        boxSizing: 'border-box',
        height: windowHeight - above - below,
        marginTop: above,
        paddingBottom: 'var(--keyboard-room)',
        overflow: 'auto',
        scrollPaddingTop: 50,
      }}
    >
      <div style={{ height: before }} />
      <textarea
        aria-label="文字"
        defaultValue={text}
        style={{
          display: 'block',
          boxSizing: 'border-box',
          width: 300,
          padding: 12,
          border: 0,
          font: '17px / 24px sans-serif',
          resize: 'none',
          ...fieldStyle,
        }}
      />
      <button type="button">发送</button>
    </div>,
  );
  const page = screen.getByTestId('page').element();
  const field = screen.getByLabelText('文字').element() as HTMLTextAreaElement;
  /** Of the last line, below which the field has 12 px more. */
  const endOfText = () => Math.round(field.getBoundingClientRect().bottom - 12);
  const setKeyboard = (keyboard: number) => {
    metrics.value = { ...metrics.value, keyboard };
  };
  return { page, field, endOfText, setKeyboard };
}

const untilPainted = () =>
  new Promise<void>((resolve) => {
    // A frame callback runs before its frame is painted; the timeout set within it resolves
    // afterwards.
    requestAnimationFrame(() => setTimeout(resolve));
  });

/** The page may be as good as there, and still be scrolling. */
async function untilAtRest(): Promise<void> {
  for (let frame = 0; frame < 4; frame += 1) await untilPainted();
}

/**
 * Lets the text area grow with its text instead of scrolling within itself.
 */
const grows = { fieldSizing: 'content' };

test('the line that is written stays above the keyboard while the text and the keyboard grow', async () => {
  const { page, field, endOfText, setKeyboard } = await showPage({ fieldStyle: grows });
  await userEvent.click(field);
  const before = page.scrollTop;
  setKeyboard(300);
  for (let line = 0; line < 12; line += 1) await userEvent.keyboard('一行{Enter}');
  // The keyboard starts at 844 - 300 = 544. The field ends 8 px above it and the text another 12
  // px higher, at 524.
  await expect.poll(endOfText).toBe(windowHeight - 300 - 20);
  setKeyboard(360);
  await expect.poll(endOfText).toBe(windowHeight - 360 - 20);

  // Higher than the free part of the page.
  await userEvent.keyboard('一行{Enter}'.repeat(12));
  // 25 lines of 24 px and 24 px of padding make 624 px, more than the 484 px above the keyboard,
  // so the line with the cursor decides what is seen.
  await expect.poll(endOfText).toBe(windowHeight - 360 - 20);
  await userEvent.keyboard('{Control>}{Home}{/Control}');
  // With the cursor on the first line the top counts: the field starts 8 px below the scroll
  // padding, its text 12 px further down.
  await expect.poll(() => Math.round(field.getBoundingClientRect().top + 12)).toBe(50 + 20);

  setKeyboard(0);
  await expect.poll(() => page.scrollTop).toBe(before);
  await expect.poll(() => getComputedStyle(page).paddingBottom).toBe('0px');
});

test('what comes and goes above a field leaves it where it is, and does not call back who reads elsewhere', async () => {
  const { page, field, endOfText, setKeyboard } = await showPage({ before: 700 });
  const above = page.firstElementChild as HTMLElement;
  const setAbove = async (height: number) => {
    above.style.height = `${height}px`;
    await untilPainted();
  };
  await userEvent.click(field);
  setKeyboard(300);
  await expect.poll(endOfText).toBe(windowHeight - 300 - 20);
  // The position taken next is compared exactly, so the page must have stopped scrolling.
  await untilAtRest();
  const { top } = field.getBoundingClientRect();
  // Small and large steps, growing and shrinking; each must be made up for by the time one frame
  // is painted.
  for (const height of [720, 1200, 1190, 760]) {
    await setAbove(height);
    expect(field.getBoundingClientRect().top).toBe(top);
  }

  await untilPainted();
  page.scrollTop = 0;
  // Scroll events come with the next frame, so the scrolling away is known before the height
  // changes.
  await untilPainted();
  await setAbove(1000);
  expect(page.scrollTop).toBe(0);
});

test('what comes under a field and is scrolled into sight stays there', async () => {
  // The page is 844 - 380 - 310 = 154 px high and ends at 534, 10 px above the keyboard, so the
  // keyboard covers none of it.
  const { page, field, setKeyboard } = await showPage({ above: 380, below: 310 });
  const { bottom } = page.getBoundingClientRect();
  await userEvent.click(field);
  setKeyboard(300);
  await untilPainted();
  const trouble = page.lastElementChild as HTMLElement;
  Object.assign(trouble.style, { display: 'block', height: '60px' });
  trouble.scrollIntoView({ block: 'end' });
  const endOfTrouble = () => trouble.getBoundingClientRect().bottom;
  await untilAtRest();
  expect(endOfTrouble()).toBe(bottom);
});

test('a tap into the field that still has the cursor brings it above the keyboard again', async () => {
  const { page, field, endOfText, setKeyboard } = await showPage({ before: 700 });
  // Clicked once only: in the second round the keyboard comes up while the field still has its
  // focus, so no new focus event announces it.
  await userEvent.click(field);
  for (const _time of ['first', 'second']) {
    setKeyboard(300);
    await expect.poll(endOfText).toBe(windowHeight - 300 - 20);
    setKeyboard(0);
    // Waits until the room is given back, so that the second round starts from a page without a
    // keyboard.
    await expect.poll(() => page.style.getPropertyValue('--keyboard-room')).toBe('');
  }
});

test('a field that scrolls by itself shows the cursor, and is seen as a whole with what stands beside it', async () => {
  const { field, endOfText, setKeyboard } = await showPage({
    before: 700,
    fieldStyle: { height: 120 },
    text: '一行\n'.repeat(20),
  });
  // Keeps the browser from scrolling the page itself, so that it moves only once the keyboard
  // comes.
  field.focus({ preventScroll: true });
  field.setSelectionRange(field.value.length, field.value.length);
  // Puts the line with the cursor out of sight: 21 lines, the last one empty, take 504 px in a
  // field 120 px high.
  field.scrollTop = 0;
  setKeyboard(300);
  await expect.poll(endOfText).toBe(windowHeight - 300 - 20);
  await expect.poll(() => field.scrollTop).toBe(field.scrollHeight - field.clientHeight);
});

test('a field of a single line shows all of the one with the cursor', async () => {
  // The borders take 24 of the 48 px, which leaves room for exactly one line of 24 px.
  const fieldStyle = { height: 48, padding: 0, border: 'solid transparent', borderWidth: '12px 0' };
  const { field, setKeyboard } = await showPage({ fieldStyle, text: '一行\n'.repeat(20) });
  field.focus({ preventScroll: true });
  // Each line has 3 characters with its break, so index 9 is the start of the fourth line, 72 px
  // down.
  const fourthLine = 3 * '一行\n'.length;
  field.setSelectionRange(fourthLine, fourthLine);
  setKeyboard(300);
  await expect.poll(() => field.scrollTop).toBe(3 * 24);
});

test('a sheet that stands above the keyboard scrolls within itself, and stays there afterwards', async () => {
  const { page, field, endOfText, setKeyboard } = await showPage({
    above: 300,
    below: 310,
    before: 500,
  });
  field.focus({ preventScroll: true });
  setKeyboard(300);
  // The page ends at 844 - 310 = 534, above the keyboard at 544, so its own lower edge is the
  // limit here.
  await expect.poll(endOfText).toBe(windowHeight - 310 - 20);
  const { scrollTop } = page;
  setKeyboard(0);
  // The offset should not change, so a fixed time is given in which a wrong return would show.
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(page.scrollTop).toBe(scrollTop);
});
