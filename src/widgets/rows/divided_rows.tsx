import { Children, type ReactNode } from 'react';
import { KelvoGroupDivided } from './group_divided';

/** Rows with a line between each and the next. */
export function DividedRows({ inset, children }: { inset?: number; children: ReactNode }) {
  return Children.map(children, (row, i) =>
    i === 0 ? row : <KelvoGroupDivided inset={inset}>{row}</KelvoGroupDivided>,
  );
}
