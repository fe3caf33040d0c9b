/** What came of the sheet for a provider or a model. Deleting is left to whoever opened it. */
export type ModelsSheetResult<T> =
  { readonly action: 'saved'; readonly value: T } | { readonly action: 'delete' };

export const modelsSheetIds = { close: 'models-sheet-close', action: 'models-sheet-action' };
