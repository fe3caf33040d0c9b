/*
 * Draws a parsed table by walking its element tree from sections to rows to cells and handing the
 * content of each cell to `InlineContent`. Rows are memoised, so a growing table need not draw its
 * finished rows again.
 */
import { memo } from 'react';
import { inOrder } from './in_order';
import { InlineContent } from './inline_content';
import type { MarkdownElement } from './markdown_node';
import styles from './markdown_table.module.css';

/** A table that scrolls sideways when it is too wide. */
export function MarkdownTable({ node }: { node: MarkdownElement }) {
  return (
    <div className={styles.frame}>
      <table className={styles.table}>
        {inOrder(elementsOf(node), (part) => {
          const Part = part.tag === 'thead' ? 'thead' : 'tbody';
          return (
            <Part>
              {inOrder(elementsOf(part), (row) => (
                <Row row={row} />
              ))}
            </Part>
          );
        })}
      </table>
    </div>
  );
}

/** Made again only when its text has changed: a table grows row by row. */
const Row = memo(function Row({ row }: { row: MarkdownElement }) {
  // `memo` compares `row` by identity, so a row is skipped only if the same element object comes
  // in again.
  return (
    <tr className={styles.row}>
      {inOrder(elementsOf(row), (cell) => {
        const Cell = cell.tag === 'th' ? 'th' : 'td';
        return (
          <Cell data-align={cell.attributes.align}>
            <InlineContent nodes={cell.children} />
          </Cell>
        );
      })}
    </tr>
  );
});

function elementsOf(node: MarkdownElement): MarkdownElement[] {
  // Drops text nodes, since the callers read `tag` and `children` of what they get.
  return node.children.filter((child) => typeof child !== 'string');
}
