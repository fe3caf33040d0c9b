import type { ChangeEvent, CompositionEvent } from 'react';
import { firstUnits } from '../../core/first_units';

type Field = HTMLInputElement | HTMLTextAreaElement;

/** What stood in the field before the input method began: there is one at a time. */
let uncomposed = '';

/**
 * The handlers of a field that takes no more than `cut` leaves of a text. What does not fit of newly written text is
 * refused; what stands there already stays, also when it is too long. What an input method is at work on stays whole:
 * it would be torn apart.
 */
export function limitedText(
  cut: (text: string) => string,
  onText: (text: string, field: Field) => void,
) {
  const take = (field: Field, old: string) => {
    refuseSurplus(field, cut, old);
    onText(field.value, field);
  };
  return {
    onChange: ({ target, nativeEvent }: ChangeEvent<Field>) => {
      const { isComposing, inputType = '' } = nativeEvent as InputEvent;
      const step = { historyUndo: 'undo', historyRedo: 'redo' }[inputType];
      // React keeps there what it showed last.
      const { defaultValue: old } = target;
      if (!isComposing && !step && !inputType.startsWith('delete')) return take(target, old);
      onText(target.value, target);
      if (step) takeWhole(step, () => cut(target.value) !== target.value);
    },
    onCompositionStart: ({ currentTarget }: CompositionEvent<Field>) => {
      uncomposed = currentTarget.value;
    },
    onCompositionEnd: ({ currentTarget }: CompositionEvent<Field>) =>
      take(currentTarget, uncomposed),
  };
}

/** What was written and what was refused of it are undone together. The browser takes no step within another. */
function takeWhole(step: string, isHalf: () => boolean): void {
  queueMicrotask(() => {
    while (isHalf() && document.execCommand(step));
  });
}

/** What is new ends at the cursor. A text that was too long before may become no longer. */
function refuseSurplus(field: Field, cut: (text: string) => string, old: string): void {
  const { value } = field;
  if (cut(value) === value) return;
  const cursor = field.selectionEnd ?? value.length;
  const after = value.slice(cursor);
  const written = value.slice(0, cursor);
  const fitting =
    cut(old) === old
      ? cut(after + written).slice(after.length)
      : firstUnits(written, old.length - after.length);
  if (fitting === written) return;
  field.setSelectionRange(fitting.length, cursor);
  // As if the member did it: a new value could not be undone.
  if (field === document.activeElement && document.execCommand('delete')) return;
  field.value = fitting + after;
  field.setSelectionRange(fitting.length, fitting.length);
}
