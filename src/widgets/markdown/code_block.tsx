import { memo, useEffect } from 'react';
import { useOwned } from '../../core/use_owned';
import { useValue } from '../../core/use_value';
import styles from './code_block.module.css';
import { CodeColours } from './code_colours';
import type { CodeLine } from './code_parts';
import { inOrder } from './in_order';

/** Code that scrolls sideways. It is plain at first and takes its colours when they are known. */
export function CodeBlock({ code, language }: { code: string; language: string | undefined }) {
  const colours = useOwned(() => new CodeColours());
  useEffect(() => {
    if (language && code) colours.want(code, language);
  }, [colours, code, language]);
  const { text, lines } = useValue(colours.coloured);
  const isColoured = code.startsWith(text);

  return (
    <pre className={styles.block}>
      <code>
        {isColoured && inOrder(lines, (line) => <ColouredLine line={line} />)}
        {isColoured ? code.slice(text.length) : code}
      </code>
    </pre>
  );
}

/** Made again only when its line has changed: long code has thousands of parts. */
const ColouredLine = memo(function ColouredLine({ line }: { line: CodeLine }) {
  return inOrder(line, ({ text, colour }) =>
    colour ? <span className={styles[colour]}>{text}</span> : text,
  );
});
