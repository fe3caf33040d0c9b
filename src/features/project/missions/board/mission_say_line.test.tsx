/*
 * Renders the line in a browser at a fixed width and measures where its parts end up, because
 * wrapping and clipping come from the styles and do not show in the elements alone.
 */
import type { CSSProperties } from 'react';
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import '../../../../widgets/theme.css';
import { ProjectMissionSayLine } from './mission_say_line';

// Chinese characters alone are equally wide in all fonts.
const segments = ['预计今晚做完', '最晚明天', '还差三张', '等了你两次'].map((text) => ({
  text,
  tone: 'plain' as const,
}));

test.each([
  // There is room for three parts on a line.
  [0, 1, 3],
  [1, 2, 4],
])(
  'with large text %i, %i lines show %i whole parts, none of which begins with a dot',
  async (large, lines, parts) => {
    const style = { width: 270, '--large-text': large } as CSSProperties;
    const screen = await render(
      <div style={style}>
        <ProjectMissionSayLine segments={segments} />
      </div>,
    );
    const line = screen.getByTestId('lane-say').element();
    const box = line.getBoundingClientRect();
    expect(box.height).toBe(20 * lines);
    const texts = [...line.children].map((part) => {
      const range = document.createRange();
      range.selectNodeContents(part);
      return range.getBoundingClientRect();
    });
    // Parts that wrapped out of sight are still in the document. One counts as shown if its
    // vertical middle lies above the bottom of the box.
    const shown = texts.filter(({ top, bottom }) => (top + bottom) / 2 < box.bottom);
    expect(shown).toHaveLength(parts);
    for (const text of shown) expect(text.right).toBeLessThanOrEqual(box.right);
    // Each visible line must have one text that starts within a pixel of the left edge; a dot in
    // front would push it inwards.
    const first = shown.filter((text) => Math.abs(text.left - box.left) < 1);
    expect(first).toHaveLength(lines);
  },
);
