import type { ChangeEvent, CompositionEvent } from 'react';

type Field = HTMLInputElement | HTMLTextAreaElement;

/**
 * The handlers of a field that takes no more than `cut` leaves of its text. What an input method is at work on stays
 * whole: it would be torn apart.
 */
export function limitedText(
  cut: (text: string) => string,
  onText: (text: string, field: Field) => void,
) {
  return {
    onChange: ({ target, nativeEvent }: ChangeEvent<Field>) => {
      const { isComposing } = nativeEvent as InputEvent;
      onText(isComposing ? target.value : cut(target.value), target);
    },
    onCompositionEnd: ({ currentTarget }: CompositionEvent<Field>) =>
      onText(cut(currentTarget.value), currentTarget),
  };
}
