import { parse } from './markdown_parser';

/** All markup begins with ASCII punctuation or an indentation. */
const possibleMarkup = /[!-/:-@[-`{-~\t]| {4}/;

/**
 * Whether a person's message holds markup at all. Without any it is shown as plain text, which is what most
 * messages are.
 */
export function needsMarkdown(text: string): boolean {
  if (text.trim() === '' || !possibleMarkup.test(text)) return false;
  let shown = '';
  for (const block of parse(text, { human: true })) {
    if (block.tag !== 'p') return true;
    for (const node of block.children) {
      if (typeof node !== 'string') return true;
      shown += node;
    }
  }
  return withoutSpace(shown) !== withoutSpace(text);
}

function withoutSpace(text: string): string {
  return text.replace(/\s/g, '');
}
