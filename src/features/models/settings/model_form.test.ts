/*
 * Checks the model form without rendering it: which values a stored model gives, what is sent
 * after a change, and what stops the form from being sent. Most tests start from one stored model,
 * turn it into form values with valuesOf and lay a few changes over them. The body that
 * providerModelBody makes is compared rather than the draft, so the tests pin down what goes over
 * the wire. The last three cover the thinking levels and the option lists.
 */
import { expect, test } from 'vitest';
import { ProviderModelConfigView, providerModelBody } from '../../../protocol/provider_config';
import * as ModelForm from './model_form';
import * as ModelOptions from './model_options';
import * as ModelThinking from './model_thinking';

/**
 * The name differs from the modelId only in case, which is enough for the form to keep it. The
 * switch called other is unknown to the form and has to survive each change of compat. No sizes
 * are given, so those of the view apply.
 */
const stored = {
  id: 'upm_1',
  modelId: 'finch',
  name: 'Finch',
  api: 'openai-completions',
  reasoning: true,
  compat: { supportsDeveloperRole: true, thinkingFormat: 'qwen', other: 1 },
  thinkingLevelMap: { high: 'medium', max: null },
};
/**
 * The changes replace whole top-level entries: a compat given here takes the place of the stored
 * one and is not merged with it.
 */
const modelOf = (changes: object = {}) =>
  ProviderModelConfigView.fromJson({ ...stored, ...changes });

/** What is sent when the member changes only this. */
function patch(changes: Partial<ModelForm.ModelFormValues>, model = modelOf()) {
  // Trimmed before the draft is made, as patchDraft compares texts exactly: " finch " would
  // otherwise count as a new id.
  const values = ModelForm.trimmed({ ...ModelForm.valuesOf(model), ...changes });
  return providerModelBody(ModelForm.patchDraft(values, model));
}

// Each row gives the change and the exact body. An emptied name is sent as "", because the id
// "finch" that would stand in for it is not the stored "Finch". Clearing the key wins over a key
// typed as well. compat goes out whole even if one switch changed, so other: 1 comes along, and
// levels count as equal in any order.
test.each<[string, Partial<ModelForm.ModelFormValues>, object]>([
  ['nothing', {}, {}],
  ['white space', { id: ' finch ', name: 'Finch ' }, {}],
  ['no name any more', { name: '' }, { name: '' }],
  ['the standard size again', { contextWindow: '' }, {}],
  ['images', { image: true }, { input: ['text', 'image'] }],
  ['an address', { baseUrl: 'https://a' }, { baseUrl: 'https://a' }],
  ['a key', { key: ' sk ' }, { apiKey: 'sk' }],
  ['no key any more', { key: 'sk', clearKey: true }, { clearApiKey: true }],
  ['no levels any more', { levels: {} }, { thinkingLevelMap: null }],
  ['another level', { levels: { low: 'low' } }, { thinkingLevelMap: { low: 'low' } }],
  ['the same levels, turned round', { levels: { max: null, high: 'medium' } }, {}],
  ['no thinking, which keeps the levels', { reasoning: false, levels: {} }, { reasoning: false }],
  [
    'the format found by itself',
    { thinkingFormat: '' },
    { compat: { supportsDeveloperRole: true, other: 1 } },
  ],
  [
    'no developer role',
    { developer: false },
    { compat: { ...stored.compat, supportsDeveloperRole: false } },
  ],
])('%s: only that is sent', (_, changes, body) => {
  expect(patch(changes)).toEqual(body);
  const entered = { ...ModelForm.valuesOf(modelOf()), ...changes };
  // Ties the two together: for this model, the form counts as changed exactly when the body has
  // something in it.
  expect(ModelForm.isChanged(entered, modelOf())).toBe(Object.keys(body).length > 0);
});

test('what the form itself adds to a model is no change of the member', () => {
  // With an empty compat, the form adds supportsDeveloperRole: true, so even untouched values give
  // a patch. isChanged compares with the patch of the untouched values, and the addition cancels
  // out.
  const model = modelOf({ compat: {}, thinkingLevelMap: { high: '' } });
  expect(patch({}, model)).not.toEqual({});
  expect(ModelForm.isChanged(ModelForm.valuesOf(model), model)).toBe(false);
});

test('a new model is sent whole, its empty fields as the defaults', () => {
  // Empty sizes become 131072 and 32768, while the empty name, key, address and levels are left
  // out of the body.
  const values = { ...ModelForm.valuesOf(undefined), id: 'm' };
  expect(providerModelBody(ModelForm.createDraft(values))).toEqual({
    modelId: 'm',
    api: 'openai-completions',
    reasoning: false,
    input: ['text'],
    contextWindow: 131072,
    maxTokens: 32768,
    compat: { supportsDeveloperRole: true },
  });
});

// The order of the checks shows in the second row, where both id and window are wrong and id is
// reported. 400 nines are all digits, but as a number they are Infinity and so no safe integer.
// The scheme of an address may be in capitals.
test.each<[Partial<ModelForm.ModelFormValues>, ModelForm.ModelField | undefined]>([
  [{}, undefined],
  [{ id: '', contextWindow: '0' }, 'id'],
  [{ contextWindow: '0' }, 'contextWindow'],
  [{ contextWindow: '1.5' }, 'contextWindow'],
  [{ maxTokens: '9'.repeat(400) }, 'maxTokens'],
  [{ baseUrl: 'HTTPS://a' }, undefined],
  [{ baseUrl: 'ftp://a' }, 'baseUrl'],
])('the first field to correct in %o', (changes, field) => {
  const values = { ...ModelForm.valuesOf(modelOf()), ...changes };
  expect(ModelForm.problemOf(values)?.field).toBe(field);
});

test('adaptive thinking is forced for as long as the form means the model that needs it', () => {
  const model = modelOf({ api: 'anthropic-messages', adaptiveRequired: true });
  const values = ModelForm.valuesOf(model);
  expect(ModelThinking.adaptiveLocked(values, model)).toBe(true);
  expect(ModelThinking.isGated('max', values, model)).toBe(false);
  // Either change alone is enough to lift the lock, since a different id or address may mean
  // another model. After that "max" is gated, but "high" is not.
  for (const change of [{ id: 'other' }, { baseUrl: 'https://a' }]) {
    const changed = { ...values, ...change };
    expect(ModelThinking.adaptiveLocked(changed, model)).toBe(false);
    expect(ModelThinking.isGated('max', changed, model)).toBe(true);
    expect(ModelThinking.isGated('high', changed, model)).toBe(false);
  }
});

test('what is stored but no longer offered is still listed', () => {
  // The value "old" is expected last, after the formats on offer; a stored level of "9000" also
  // comes last, with a label that marks it as historical.
  const valuesOf = (options: readonly { value: string }[]) => options.map(({ value }) => value);
  expect(valuesOf(ModelOptions.formatOptions('old')).at(-1)).toBe('old');
  expect(ModelOptions.formatOptions('qwen')).toHaveLength(11);
  expect(ModelOptions.levelOptions('9000', undefined, 'max').at(-1)?.label).toBe('(历史值) 9000');
  expect(ModelOptions.levelOptions(null, { off: null }, 'off')).toHaveLength(9);
});

test('a level reads as what it stands for', () => {
  expect(ModelThinking.levelSummary({})).toBe('不配置');
  // A level set to null counts as configured, so off and max make two.
  expect(ModelThinking.levelSummary({ off: null, max: 'high' })).toBe('已配置 2 档');
  expect(ModelThinking.notSetName({ off: null, low: 'low' }, 'off')).toBe('不配置（默认不可用）');
  expect(ModelThinking.notSetName({ off: null, low: 'low' }, 'low')).toBe('不配置（默认 low）');
});
