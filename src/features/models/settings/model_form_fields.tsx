/*
 * Draws the text-field cards for a model's names and sizes, and defines the props that such cards
 * share. A card gets the value and handler of a row by passing the field's name to `fieldOf`, and
 * attaches `refs` so that the owner can reach the inputs. The size card puts a filter of its own
 * before the handler, so its two fields pass on digits only.
 */
import type { ComponentProps, RefObject } from 'react';
import { MeFormRow } from '../../../widgets/forms/form_row';
import { MeSheetGroup } from '../../../widgets/forms/sheet_frame';
import { type ModelField, standardContext, standardOutput } from './model_form';

/** Ties a row to its value in the form. */
export type FieldProps = (
  field: ModelField | 'name' | 'key',
) => Pick<
  ComponentProps<typeof MeFormRow>,
  'flagged' | 'readOnly' | 'value' | 'onValue' | 'autoComplete'
>;

/**
 * `Field` lists the inputs that need a ref: `FieldCardProps<'id'>` demands `refs.id`, while the
 * display name goes without one.
 */
export interface FieldCardProps<Field extends ModelField> {
  refs: Readonly<Record<Field, RefObject<HTMLInputElement | null>>>;
  fieldOf: FieldProps;
  error: string | undefined;
  /** The return key of the last field was pressed. */
  onDone: () => void;
}

export function ModelNameCard({ refs, fieldOf, error, onDone }: FieldCardProps<'id'>) {
  return (
    <MeSheetGroup
      rows={[
        <MeFormRow
          key="id"
          {...fieldOf('id')}
          ref={refs.id}
          label="模型 ID"
          placeholder="厂商侧模型 ID"
          mono
          maxLength={128}
          enterKeyHint="done"
          onDone={onDone}
          data-testid="model-id"
        />,
        <MeFormRow
          key="name"
          {...fieldOf('name')}
          label="展示名"
          placeholder="缺省＝模型 ID"
          maxLength={128}
          enterKeyHint="done"
          onDone={onDone}
          data-testid="model-name"
        />,
      ]}
      error={error}
    />
  );
}

/** How much the model reads and writes. */
export function ModelSizeCard({
  refs,
  fieldOf,
  error,
  onDone,
}: FieldCardProps<'contextWindow' | 'maxTokens'>) {
  const countOf = (field: 'contextWindow' | 'maxTokens') => {
    const { onValue, ...props } = fieldOf(field);
    return {
      ...props,
      // `inputMode` only suggests a keyboard, so pasted text still has to be filtered: `128,000`
      // becomes `128000`, but `32k` becomes `32`. Text without digits arrives as an empty string.
      onValue: (text: string) => onValue(text.replace(/\D/g, '')),
      ref: refs[field],
      inputMode: 'numeric',
      unit: 'token',
      enterKeyHint: 'done',
      onDone,
    } as const;
  };
  return (
    <MeSheetGroup
      rows={[
        <MeFormRow
          key="contextWindow"
          {...countOf('contextWindow')}
          label="上下文窗口"
          placeholder={`${standardContext}`}
          data-testid="model-ctx"
        />,
        <MeFormRow
          key="maxTokens"
          {...countOf('maxTokens')}
          label="最大输出"
          placeholder={`${standardOutput}`}
          data-testid="model-max"
        />,
      ]}
      error={error}
    />
  );
}
