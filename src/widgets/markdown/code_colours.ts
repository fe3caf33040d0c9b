import { ValueNotifier } from '../../core/notifier';
import { loadGrammars } from './code_grammars';
import { type CodeLine, type CodeNode, linesOf } from './code_parts';

export interface ColouredCode {
  /** The text of the lines, which the code may have outgrown. */
  readonly text: string;
  readonly lines: readonly CodeLine[];
}

/** Longer code would hold up the screen for a moment that is felt. */
const longest = 30_000;

/**
 * Colours one piece of code, also while it grows. The text never waits for it: grammars are fetched on demand,
 * and the work is done when the browser has time.
 */
export class CodeColours {
  readonly coloured = new ValueNotifier<ColouredCode>({ text: '', lines: [] });
  #wanted = { code: '', language: '' };
  #timer: ReturnType<typeof setTimeout> | undefined;
  #rest = 0;

  want(code: string, language: string): void {
    this.#wanted = { code, language };
    this.#timer ??= setTimeout(() => void this.#work(), this.#rest);
  }

  dispose(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
  }

  async #work(): Promise<void> {
    const round = this.#timer;
    const { language } = this.#wanted;
    const colour = await loadHighlighter(language).catch((error: unknown) => {
      console.warn('[markdown] no colours for', language, error);
    });
    if (round !== this.#timer) return;
    this.#timer = undefined;
    const { code } = this.#wanted;
    if (!colour || code.length > longest || code === this.coloured.value.text) return;
    const begin = performance.now();
    const lines = colour(code);
    // A growing text is coloured again and again; that may take a twentieth of the time.
    this.#rest = (performance.now() - begin) * 20;
    this.coloured.value = { text: code, lines: keepLines(this.coloured.value.lines, lines) };
  }
}

async function loadHighlighter(language: string) {
  const grammars = await loadGrammars(language);
  const [own] = grammars;
  if (!own) return undefined;
  const { default: highlighter } = await import('highlight.js/lib/core');
  for (const [name, grammar] of grammars) {
    if (!highlighter.getLanguage(name)) highlighter.registerLanguage(name, grammar);
  }
  return (code: string): CodeLine[] => {
    const result = highlighter.highlight(code, { language: own[0], ignoreIllegals: true });
    // Its result in public is markup; the tree that it was written from is data.
    return linesOf((result._emitter as unknown as { root: CodeNode }).root);
  };
}

/** Lines that are equal stay the same objects, so that their views are not made again. */
function keepLines(old: readonly CodeLine[], next: readonly CodeLine[]): readonly CodeLine[] {
  return next.map((line, index) => {
    const before = old[index];
    return before && isSame(before, line) ? before : line;
  });
}

function isSame(a: CodeLine, b: CodeLine): boolean {
  return (
    a.length === b.length &&
    a.every((part, index) => part.text === b[index]?.text && part.colour === b[index]?.colour)
  );
}
