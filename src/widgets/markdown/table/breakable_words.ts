import { element, type MarkdownNode } from '../markdown_node';

const joint = /(?<=[_/\-.=])(?=[A-Za-z0-9])/;
/** Shorter ones fit into any column. */
const shortest = 9;

/**
 * Sets apart the long words that are made of several, such as paths and identifiers: where a column is too narrow for
 * one, it breaks between its parts.
 */
export function withBreakableWords(nodes: readonly MarkdownNode[]): readonly MarkdownNode[] {
  return nodes.flatMap((node) => {
    if (typeof node !== 'string') return { ...node, children: withBreakableWords(node.children) };
    if (node.length < shortest || !joint.test(node)) return node;
    return node.split(/(\S+)/).map((word) => {
      const parts = word.length < shortest ? [] : word.split(joint);
      return parts.length > 1 ? element('word', parts) : word;
    });
  });
}
