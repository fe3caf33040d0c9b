import { type KeyboardEvent, type RefObject, useEffect } from 'react';

/** For a form's `onKeyDown`: Enter does what the key of a phone's keyboard says, and goes on to the next field. */
export function enterGoesOn(event: KeyboardEvent<HTMLFormElement>): void {
  const field = event.target;
  if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
  if (!(field instanceof HTMLInputElement) || field.enterKeyHint !== 'next') return;
  event.preventDefault();
  const fields = [...event.currentTarget.querySelectorAll('input')];
  fields[fields.indexOf(field) + 1]?.focus();
}

/** Scrolls the focused field of `content` into sight when the on-screen keyboard comes up over it. */
export function useFocusInSight(content: RefObject<HTMLElement | null>, keyboard: number): void {
  useEffect(() => {
    const field = document.activeElement;
    if (keyboard === 0 || !content.current?.contains(field)) return;
    let waiting = true;
    // The content may be on its way up already.
    const moves = content.current.getAnimations().map((move) => move.finished);
    void Promise.allSettled(moves).then(() => {
      if (waiting) field?.scrollIntoView({ block: 'nearest', behavior: 'smooth' });
    });
    return () => {
      waiting = false;
    };
  }, [content, keyboard]);
}
