import type { ReactNode } from 'react';
import { Fragment, jsxs } from 'react/jsx-runtime';

/**
 * A view for each item, told apart by place alone, like children that are written out one by one. That is right
 * for a text that grows at its end; such views need no keys.
 */
export function inOrder<T>(items: readonly T[], view: (item: T, index: number) => ReactNode) {
  return jsxs(Fragment, { children: items.map(view) });
}
