/*
 * Puts `grow` on the window, which shows the beginning of a prepared answer through one of two
 * Markdown renderers. All calls render into one root, so a longer piece updates what is already
 * there, as a streamed answer does.
 */
import type { ReactNode } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import Markdown from 'react-markdown';
import remarkGfm from 'remark-gfm';
import '../src/widgets/theme.css';
import { KelvoMarkdownView } from '../src/widgets/markdown/kelvo_markdown_view';
import { sampleAnswer } from '../src/widgets/markdown/sample_answer';

/* The page of markdown.bench.ts, which calls `grow`. */

const plugins = [remarkGfm];
const views: Record<string, (text: string) => ReactNode> = {
  'react-markdown': (text) => <Markdown remarkPlugins={plugins}>{text}</Markdown>,
  KelvoMarkdownView: (text) => <KelvoMarkdownView messageId="bench" text={text} streaming />,
};

/**
 * The body of the sample's first ts block. The code answer repeats it behind a fence that is never
 * closed, so it stays code at every length.
 */
const [, code = ''] = /```ts\n(.*?)```/s.exec(sampleAnswer) ?? [];
const answers: Record<string, string> = {
  text: sampleAnswer.repeat(20),
  code: `\`\`\`ts\n${code.repeat(80)}`,
};

const place = document.body.appendChild(document.createElement('main'));
const root = createRoot(place);

/** Shows one of the answers up to `length`, laid out. */
function grow(view: string, answer: string, length: number): void {
  // Without flushSync React could render after the call has returned, outside the caller's
  // measurement.
  flushSync(() => root.render(views[view]?.(answers[answer]?.slice(0, length) ?? '')));
  // Reading the box forces the layout to happen now.
  place.getBoundingClientRect();
}

Object.assign(window, { grow });
