import { partsOf } from '../../core/marked_parts';

/** The text, in which every occurrence of the query is marked. */
export function MarkedText({ query, children: text }: { query: string; children: string }) {
  return partsOf(text, query).map((part) =>
    part.isMatch ? <mark key={part.at}>{part.text}</mark> : part.text,
  );
}
