/*
 * Renders a parsed table as a `table` element with one `col` per column and memoized rows. The
 * flags in `columns` set the classes of the `col` elements and the `--share` property, while each
 * cell asks `wraps` for itself. `TableSheet` relies on the `col` elements and on `data-wraps` when
 * it sizes and measures columns.
 */
import { type CSSProperties, memo } from 'react';
import { inOrder } from '../in_order';
import { InlineContent } from '../inline_content';
import type { MarkdownElement } from '../markdown_node';
import { withBreakableWords } from './breakable_words';
import styles from './table_sheet.module.css';
import { elementsOf, wraps } from './table_text';

/** The table itself, for an element of the class `sheet`. `columns` tells which of them may break into lines. */
export function TableRows({
  node,
  columns,
}: {
  node: MarkdownElement;
  columns: readonly boolean[];
}) {
  const wrapping = columns.filter(Boolean).length;
  // Two wrapping columns give a share of 50%. With none the divisor is held at 1, so the value is
  // 100% and not Infinity.
  const style = { '--share': `${100 / Math.max(1, wrapping)}%` } as CSSProperties;
  return (
    <table className={`${styles.table} ${wrapping > 0 ? styles.fills : ''}`} style={style}>
      <colgroup>
        {inOrder(columns, (isWrapping) => (
          <col className={isWrapping ? styles.wrapColumn : undefined} />
        ))}
      </colgroup>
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
  );
}

/** Made again only when its text has changed: a table grows row by row. */
const Row = memo(function Row({ row }: { row: MarkdownElement }) {
  return (
    <tr>
      {inOrder(elementsOf(row), (cell, index) => {
        const Cell = cell.tag === 'th' ? 'th' : 'td';
        // `|| undefined` leaves the attribute out for short cells: `TableSheet` tests only that
        // `data-wraps` exists, so a written `false` would count as wrapping.
        return (
          <Cell
            className={`${styles.cell} ${index === 0 ? styles.first : index === 1 ? styles.second : ''}`}
            data-align={cell.attributes.align}
            data-wraps={wraps(cell) || undefined}
          >
            <InlineContent nodes={withBreakableWords(cell.children)} />
          </Cell>
        );
      })}
    </tr>
  );
});
