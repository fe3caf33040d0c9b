import type { ChangeEvent, CompositionEvent } from 'react';

type Field = HTMLInputElement | HTMLTextAreaElement;

/**
 * The handlers of a field that takes no more than `cut` leaves of a text. What does not fit of newly written text is
 * refused; what stands there already stays, also when it is too long. What an input method is at work on stays whole:
 * it would be torn apart.
 */
export function limitedText(
  cut: (text: string) => string,
  onText: (text: string, field: Field) => void,
) {
  const take = (field: Field) => {
    refuseSurplus(field, cut);
    onText(field.value, field);
  };
  return {
    onChange: ({ target, nativeEvent }: ChangeEvent<Field>) => {
      const { isComposing, inputType = '' } = nativeEvent as InputEvent;
      const step = { historyUndo: 'undo', historyRedo: 'redo' }[inputType];
      if (!isComposing && !step && !inputType.startsWith('delete')) return take(target);
      onText(target.value, target);
      if (step) takeWhole(step, () => cut(target.value) !== target.value);
    },
    onCompositionEnd: ({ currentTarget }: CompositionEvent<Field>) => take(currentTarget),
  };
}

/** What was written and what was refused of it are undone together. The browser takes no step within another. */
function takeWhole(step: string, isHalf: () => boolean): void {
  queueMicrotask(() => {
    while (isHalf() && document.execCommand(step));
  });
}

/** What is new ends at the cursor. */
function refuseSurplus(field: Field, cut: (text: string) => string): void {
  const { value } = field;
  if (cut(value) === value) return;
  const cursor = field.selectionStart ?? value.length;
  const after = value.slice(cursor);
  const fitting = cut(after + value.slice(0, cursor)).slice(after.length);
  field.setSelectionRange(fitting.length, cursor);
  // As if the member did it: a new value could not be undone.
  if (field === document.activeElement && document.execCommand('delete')) return;
  field.value = fitting + after;
  field.setSelectionRange(fitting.length, fitting.length);
}
