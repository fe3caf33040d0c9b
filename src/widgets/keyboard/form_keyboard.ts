import type { KeyboardEvent } from 'react';

/**
 * For the `onKeyDown` of a form: Enter does what the key of a phone's keyboard says, and goes on to the next field. After
 * the last one the keyboard goes.
 */
export function enterGoesOn(event: KeyboardEvent<HTMLElement>): void {
  const field = event.target;
  if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
  if (!(field instanceof HTMLInputElement) || field.enterKeyHint !== 'next') return;
  event.preventDefault();
  const fields = [...event.currentTarget.querySelectorAll<HTMLElement>('input, textarea')];
  const next = fields[fields.indexOf(field) + 1];
  if (next) next.focus();
  else field.blur();
}
