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
  const coloured = code.startsWith(text) ? lines : [];

  return (
    <pre className={styles.block}>
      <code>
        {inOrder(code.split(/(?<=\n)/), (line, index) => (
          <Line text={line} coloured={coloured[index]} />
        ))}
      </code>
    </pre>
  );
}

/** Made again and laid out again only when it has changed: long code has thousands of parts. */
const Line = memo(function Line({ text, coloured = [] }: { text: string; coloured?: CodeLine }) {
  const length = coloured.reduce((sum, part) => sum + part.text.length, 0);
  return (
    <span className={styles.line}>
      {inOrder(coloured, ({ text, colour }) =>
        colour ? <span className={styles[colour]}>{text}</span> : text,
      )}
      {text.slice(length)}
    </span>
  );
});
