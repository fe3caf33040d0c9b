import { useState } from 'react';
import { ValueNotifier } from '../../../core/notifier';

/** What `ProjectSwipeRow`s share: which of them is open, and at which the action is at work. */
export function useSwipeRows() {
  const [rows] = useState(() => new SwipeRows());
  return rows;
}

class SwipeRows {
  readonly openRow = new ValueNotifier<string | undefined>(undefined);
  readonly busyRows = new ValueNotifier<ReadonlySet<string>>(new Set());

  begin(id: string): void {
    this.busyRows.value = new Set(this.busyRows.value).add(id);
  }

  /** The row closes. */
  end(id: string): void {
    this.busyRows.value = new Set([...this.busyRows.value].filter((other) => other !== id));
    if (this.openRow.value === id) this.openRow.value = undefined;
  }
}
