/*
 * Renders whole Markdown texts in a real browser and checks what only layout, selection and live
 * elements can show. Expected sizes are pixels, so they depend on the imported theme. Several
 * tests render the same view again with a longer text, as happens while an answer is being
 * written, and check what was kept. Only the tests with pictures need a provider container,
 * because pictures of the own server read the attachment cache.
 */
import { StrictMode } from 'react';
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import '../theme.css';
import { override, ProviderContainer } from '../../core/providers';
import { ContainerContext } from '../../core/use_provider';
import * as DataProviders from '../../data/data_providers';
import { MotionReduceScope } from '../../motion/motion_scope';
import { KelvoMarkdownMention } from './kelvo_markdown_mention';
import { KelvoMarkdownView } from './kelvo_markdown_view';

/**
 * Positions are relative to the window, so the tests compare them only with one another.
 */
const boxesOf = (parts: Iterable<Element>) =>
  [...parts].map((part) => part.getBoundingClientRect());

test('gaps and lines have the sizes of the design', async () => {
  // Seven blocks in a row, hence six gaps. The two list items count as one block.
  const text = '# a\n\nb\n\nc\n\n## d\n\n### e\n\n> f\n\n9. g\n10. h';
  const { container } = await render(<KelvoMarkdownView messageId="m" text={text} />);
  const boxes = boxesOf(container.querySelector('div > div')?.children ?? []);
  // `slice(1)` shifts the places by one, so `boxes[index]` is the block above `box`.
  const gaps = boxes.slice(1).map((box, index) => box.top - (boxes[index]?.bottom ?? 0));
  expect(gaps.map(Math.round)).toEqual([4, 8, 12, 12, 4, 8]);
  // One line of text is 21 high; the list's 46 is two such lines and 4 more.
  expect(boxes.map((box) => Math.round(box.height))).toEqual([24, 21, 21, 21, 21, 32, 46]);
});

test('a link opens outside the app, and only where it may', async () => {
  const text =
    '[web](https://a.com) [mail](mailto:a@b.com) [bad](javascript:alert(1)) [own](/me) [x](https:me)';
  const screen = await render(<KelvoMarkdownView messageId="m" text={text} />);
  const links = [...screen.container.querySelectorAll('a')];
  // The attribute tells a missing address (null) from an empty one, which the `href` property
  // would not. The script and the relative address lose theirs, and `https:me` is completed to a
  // full address.
  expect(links.map((link) => link.getAttribute('href'))).toEqual([
    'https://a.com/',
    'mailto:a@b.com',
    null,
    null,
    'https://me/',
  ]);
  for (const link of links) expect([link.target, link.rel]).toEqual(['_blank', 'noopener']);
});

function renderWithPictures(text: string) {
  // `OwnPicture` takes its cache from this container.
  const container = new ProviderContainer([override(DataProviders.authBootstrap, undefined)]);
  return render(
    <ContainerContext value={container}>
      <KelvoMarkdownView messageId="m" text={text} />
    </ContainerContext>,
  );
}

test('a picture that does not come is told in words', async () => {
  // The page's own origin stands for the app's server here, so this picture is tried and fails.
  // Its description then joins the sentence, without the host that a foreign picture would name.
  const text = `见 ![架构图](${location.origin}/none.png)`;
  const screen = await renderWithPictures(text);
  await expect.element(screen.getByText('见 架构图')).toBeVisible();
});

test('only pictures of the own server load by themselves', async () => {
  const other = 'https://other.example/a.png?what=secret';
  // One picture of the own server, then three foreign ones: with a description, without one, and
  // inside a link.
  const text = `![图](${location.origin}/a.png) ![表](${other}) ![](${other}) [![标](${other})](https://b.example)`;
  const { container } = await renderWithPictures(text);
  expect([...container.querySelectorAll('img')].map(({ alt }) => alt)).toEqual(['图']);
  const links = [...container.querySelectorAll('a')];
  // Three links and not four: the picture inside a link gives only its words, and the outer
  // address stays.
  expect(links.map(({ textContent, href }) => [textContent, href])).toEqual([
    ['表（other.example）', other],
    ['图片（other.example）', other],
    ['标（other.example）', 'https://b.example/'],
  ]);
});

test('finished parts keep their elements while the answer grows and when it ends', async () => {
  // The fence is still open, so the code block is the last part and goes on growing.
  const begun = '## 标题\n\n1. 一\n2. 二\n\n```js\nlet a = 1;\n';
  // StrictMode sets effects up, takes them down and sets them up again in development, so the view
  // must also work after such a round.
  const view = (text: string, streaming: boolean) => (
    <StrictMode>
      <KelvoMarkdownView
        messageId="m"
        text={text}
        streaming={streaming}
        trailInline={<i data-testid="cursor">|</i>}
        trailInlineCollapsed={!streaming}
        trailGap={!streaming && <time>18:02</time>}
      />
    </StrictMode>
  );
  const screen = await render(view(begun, true));
  const parts = [...screen.container.querySelectorAll('h2, ol, li, pre')];
  await expect.element(screen.getByText('let')).toHaveAttribute('class');
  const keyword = screen.getByText('let').element();

  await screen.rerender(view(`${begun}let b;\n\`\`\`\n\n完成。**好`, true));
  // The bold text has no end yet, but its asterisks are already hidden and the cursor follows
  // directly.
  expect(screen.getByTestId('cursor').element().closest('p')?.textContent).toBe('完成。好|');
  await screen.rerender(view(`${begun}let b;\n\`\`\`\n\n完成。**好**`, false));
  // `parts` was read before the code grew. A `pre` that had been replaced meanwhile would still
  // hold the shorter code there and differ.
  expect([...screen.container.querySelectorAll('h2, ol, li, pre')]).toEqual(parts);
  // The longer code begins with the text already coloured, so the first line keeps its colours
  // until the new ones come.
  expect(keyword.isConnected).toBe(true);
  // The time sits inside the last paragraph, not below it.
  expect(screen.container.querySelector('p:last-child time')).not.toBeNull();
});

test('the cursor stands below a block that does not end with text', async () => {
  const cursor = <i data-testid="cursor" style={{ display: 'block', height: 18 }} />;
  const screen = await render(
    <KelvoMarkdownView messageId="m" text={'a\n\n- b'} streaming trailInline={cursor} />,
  );
  const list = screen.container.querySelector('ul')?.getBoundingClientRect();
  const box = screen.getByTestId('cursor').element().getBoundingClientRect();
  // Measured from the bottom of the whole list, so the cursor is neither in the last item nor
  // beside it.
  expect(box.top - (list?.bottom ?? 0)).toBe(3);
});

test('the time takes room only below a full last line, and then its own height', async () => {
  const time = <time style={{ fontSize: 11, lineHeight: '13px' }}>18:02</time>;
  const heightOf = async (text: string) => {
    const { container } = await render(
      <div style={{ width: 170 }}>
        <KelvoMarkdownView messageId="m" text={text} trailGap={time} />
      </div>,
    );
    return container.getBoundingClientRect().height;
  };
  // The time fits beside the short text, so the height is that of one line.
  expect(await heightOf('中文')).toBe(21);
  // Ten characters leave no room in 170 pixels: 21 for the line and 13 for the time make 34.
  expect(await heightOf('中文中文中文中文中文')).toBe(34);
  // A rule has no line of text to share, so the time's 13 are added to its 1.
  expect(await heightOf('---')).toBe(14);
});

test('the numbers of a list share one column and are not selected with its text', async () => {
  // From 9 to 10 the numbers grow by a digit, which would move the text if each item made room
  // only for its own.
  const screen = await render(<KelvoMarkdownView messageId="m" text={'9. a\n10. b\n11. c'} />);
  const items = [...screen.container.querySelectorAll('li')];
  // The numbers are kept in an attribute and not in the text, which is why the selection below
  // gives only the letters.
  expect(items.map((item) => item.dataset.number)).toEqual(['9', '10', '11']);
  const lefts = boxesOf(screen.container.querySelectorAll('li p')).map((box) => box.left);
  expect(new Set(lefts).size).toBe(1);
  expect(lefts[0]).toBeGreaterThanOrEqual(16);
  getSelection()?.selectAllChildren(screen.container);
  expect(getSelection()?.toString().replace(/\s+/g, ' ').trim()).toBe('a b c');
});

test('a mention that has a tap can be tapped', async () => {
  const tap = vi.fn();
  // Both names are found in the text, but only the first has a tap, so the second must come out as
  // a plain span.
  const mention = new KelvoMarkdownMention(
    ['小林', '所有人'],
    new Map([['@小林', tap]]),
    'mention',
  );
  const screen = await render(
    <KelvoMarkdownView
      messageId="m"
      text="**@小林** @所有人 看这里"
      kind="message"
      mention={mention}
    />,
  );
  await screen.getByRole('button', { name: '@小林' }).click();
  expect(tap).toHaveBeenCalledOnce();
  expect(screen.getByText('@所有人').element().tagName).toBe('SPAN');
});

test('blocks of a claimed text fade in one after another, unless motion is reduced', async () => {
  const claim = vi.fn(() => true);
  const text = 'a\n\n- b\n- c\n\nd';
  const screen = await render(<KelvoMarkdownView messageId="m" text={text} claimBlocks={claim} />);
  const delays = screen.container
    .getAnimations({ subtree: true })
    .map((animation) => animation.effect?.getTiming().delay ?? 0);
  // Four steps for three top blocks, because each list item fades in by itself. The steps are a
  // third of 100 milliseconds, rounded here.
  expect(delays.map(Math.round)).toEqual([0, 33, 67, 100]);
  await screen.rerender(<KelvoMarkdownView messageId="m" text={`${text}e`} claimBlocks={claim} />);
  // The text has grown, but the same message is not claimed a second time.
  expect(claim).toHaveBeenCalledOnce();

  // Another message id, so that this view starts afresh; under reduced motion it has no animation
  // at all, not merely a shorter one.
  const still = await render(
    <MotionReduceScope reduce>
      <KelvoMarkdownView messageId="n" text={text} claimBlocks={claim} />
    </MotionReduceScope>,
  );
  expect(still.container.getAnimations({ subtree: true })).toEqual([]);
});
