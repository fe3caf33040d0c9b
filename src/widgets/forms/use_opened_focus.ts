import { type RefObject, useLayoutEffect, useRef } from 'react';

/** What slides over the rest of its sheet has the focus while it is open, and then whatever opened it has it back. */
export function useOpenedFocus(view: RefObject<HTMLElement | null>, open: boolean): void {
  const opener = useRef<Element>(null);
  useLayoutEffect(() => {
    const { activeElement: focused } = document;
    if (open && !view.current?.contains(focused)) {
      opener.current = focused;
      view.current?.focus({ preventScroll: true });
    } else if (!open && opener.current instanceof HTMLElement) {
      opener.current.focus({ preventScroll: true });
      opener.current = null;
    }
  }, [view, open]);
}
