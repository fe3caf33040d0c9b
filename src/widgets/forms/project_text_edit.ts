import type { ReactNode } from 'react';
import type { Unsubscribe } from '../../core/notifier';

/** What the page that edits a text of a project is told. */
export interface ProjectTextEdit {
  /** Under which it is kept while it is not saved. */
  readonly id: string;
  readonly title: string;
  readonly initial: string;
  /** Tells what is saved by now, also on another device: perhaps at once, and whenever that changes. */
  readonly follow: (onSaved: (text: string) => void) => Unsubscribe;
  /** Stands in the empty field. */
  readonly hint: string;
  /** In UTF-16 units. */
  readonly maxLength?: number;
  /** The line under the field; `saved` is the text that is saved by now. */
  readonly note?: (dirty: boolean, saved: string) => string;
  readonly discardTitle?: string;
  readonly monospace?: boolean;
  /** Above the field. */
  readonly header?: ReactNode;
  /** Offers to empty the text at once. */
  readonly clearLabel?: string;
  /** Fails with the server's error. */
  readonly save: (text: string) => Promise<unknown>;
  /** Told where the server gave no words of its own. */
  readonly failText: string;
}
