import { type CSSProperties, memo, type ReactNode } from 'react';
import { CodeBlock } from './code_block';
import { inOrder } from './in_order';
import { InlineContent } from './inline_content';
import styles from './markdown_block.module.css';
import { holdsHeading, type MarkdownElement, type MarkdownNode, textOf } from './markdown_node';
import { MarkdownTable } from './table/markdown_table';

interface BlockProps {
  node: MarkdownElement;
  /** Stands behind the last character of a paragraph or a heading. */
  cursor?: ReactNode;
  /** A box kept free at the end of the last line, or below a block that has none. */
  gap?: ReactNode;
}

/** Made again only when its part of the text has changed. */
export const MarkdownBlock = memo(function MarkdownBlock({ node, cursor, gap }: BlockProps) {
  switch (node.tag) {
    case 'p':
    case 'h1':
    case 'h2':
    case 'h3':
    case 'h4':
    case 'h5':
    case 'h6':
      return (
        <node.tag className={styles.text} data-heading={holdsHeading(node) || undefined}>
          <InlineContent nodes={node.children} />
          {cursor}
          {gap}
        </node.tag>
      );
    case 'ul':
    case 'ol':
      return <List node={node} gap={gap} />;
    default:
      return (
        <>
          <Box node={node} />
          {gap}
        </>
      );
  }
});

/** Blocks with a frame or a surface of their own. */
function Box({ node }: { node: MarkdownElement }) {
  switch (node.tag) {
    case 'pre':
      return <CodeBlock code={textOf(node)} language={node.attributes.language} />;
    case 'table':
      return <MarkdownTable node={node} />;
    case 'hr':
      return <hr className={styles.rule} />;
    case 'blockquote':
      return (
        <blockquote className={styles.quote} data-heading={holdsHeading(node) || undefined}>
          <Blocks nodes={node.children} />
        </blockquote>
      );
    default:
      return (
        <section className={styles.footnotes}>
          <Blocks nodes={node.children} />
        </section>
      );
  }
}

function List({ node, gap }: { node: MarkdownElement; gap: ReactNode }) {
  const first = Number(node.attributes.start ?? 1);
  const last = node.children.length - 1;
  // All items leave as much room for their numbers as the last and longest one needs.
  const style = { '--digits': String(first + last).length } as CSSProperties;
  const items = inOrder(node.children, (item, index) => (
    <Item node={item} number={first + index} gap={index === last ? gap : undefined} />
  ));
  const heading = holdsHeading(node) || undefined;
  return node.tag === 'ol' ? (
    <ol className={styles.list} style={style} start={first} data-heading={heading}>
      {items}
    </ol>
  ) : (
    <ul className={styles.list} data-heading={heading}>
      {items}
    </ul>
  );
}

const Item = memo(function Item({
  node,
  number,
  gap,
}: {
  node: MarkdownNode;
  number: number;
  gap: ReactNode;
}) {
  if (typeof node === 'string') return node;
  const { checked } = node.attributes;
  return (
    <li data-task={checked} data-number={number}>
      {checked && (
        <input type="checkbox" className={styles.check} checked={checked === 'true'} disabled />
      )}
      <Blocks nodes={node.children} gap={gap} />
    </li>
  );
});

function Blocks({ nodes, gap }: { nodes: readonly MarkdownNode[]; gap?: ReactNode }) {
  const last = nodes.length - 1;
  // An item may be empty.
  if (last < 0) return gap;
  return inOrder(nodes, (node, index) =>
    typeof node === 'string' ? (
      node
    ) : (
      <MarkdownBlock node={node} gap={index === last ? gap : undefined} />
    ),
  );
}
