import type { MarkdownNode } from './markdown_node';

/** Writes parsed text short and readable, for expectations. */
export function markup(nodes: readonly MarkdownNode[]): string {
  return nodes
    .map((node) => {
      if (typeof node === 'string') return node;
      const attributes = Object.entries(node.attributes).map(
        ([name, value]) => ` ${name}=${value}`,
      );
      return `<${node.tag}${attributes.join('')}>${markup(node.children)}</${node.tag}>`;
    })
    .join('');
}

/** The same for a text of one paragraph, without its tags. */
export function inlineMarkup(nodes: readonly MarkdownNode[]): string {
  return markup(nodes).replace(/^<p>|<\/p>$/g, '');
}
