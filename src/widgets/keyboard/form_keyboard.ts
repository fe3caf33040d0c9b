import type { KeyboardEvent } from 'react';

/**
 * Enter was pressed, and not for an input method to choose a word: that comes with the code 229. `isComposing` does not
 * tell: Android's keyboards keep a Latin word open until a space, also when their key says "next" or "send".
 */
export function isEnter({ key, keyCode }: { key: string; keyCode: number }): boolean {
  return key === 'Enter' && keyCode !== 229;
}

/**
 * For the `onKeyDown` of a form: Enter does what the key of a phone's keyboard says, and goes on to the next field. After
 * the last one the keyboard goes.
 */
export function enterGoesOn(event: KeyboardEvent<HTMLElement>): void {
  const field = event.target;
  if (!isEnter(event)) return;
  if (!(field instanceof HTMLInputElement) || field.enterKeyHint !== 'next') return;
  event.preventDefault();
  const fields = [...event.currentTarget.querySelectorAll<HTMLElement>('input, textarea')];
  const next = fields[fields.indexOf(field) + 1];
  if (next) next.focus();
  else field.blur();
}
