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

const place = document.body.appendChild(document.createElement('main'));
const root = createRoot(place);
const answer = sampleAnswer.repeat(20);

/** Shows the answer up to `length`, laid out. */
function grow(view: string, length: number): void {
  flushSync(() => root.render(views[view]?.(answer.slice(0, length))));
  place.getBoundingClientRect();
}

Object.assign(window, { grow });
