import { isOther } from '../../../data/kept_edits';
import type { ProviderConfigView, ProviderDraft } from '../../../protocol/provider_config';
import type { FieldProblem } from '../../../widgets/forms/use_submit';
import { isWebAddress } from './model_form';

export type ProviderField = 'name' | 'baseUrl' | 'apiKey';

/** What the form holds. */
export type ProviderFormValues = Required<ProviderDraft>;

/** The form as it opens, for a stored provider or a new one. */
export function valuesOf(provider?: ProviderConfigView): ProviderFormValues {
  return {
    name: provider?.name ?? '',
    baseUrl: provider?.baseUrl ?? '',
    apiKey: '',
    authHeader: provider?.authHeader ?? false,
  };
}

/** The first thing that keeps the form from being sent. A stored provider may keep its key. */
export function problemOf(
  { name, baseUrl, apiKey }: ProviderFormValues,
  stored: ProviderConfigView | undefined,
): FieldProblem<ProviderField> | undefined {
  if (!name) return { field: 'name', text: '请填写厂商名称' };
  if (!baseUrl) return { field: 'baseUrl', text: '请填写 Base URL' };
  if (!isWebAddress(baseUrl)) {
    return { field: 'baseUrl', text: 'Base URL 必须是 http(s) 地址' };
  }
  if (!stored && !apiKey) return { field: 'apiKey', text: '请填写 API Key' };
  return undefined;
}

/** What the member has changed. */
export function patchOf(values: ProviderFormValues, stored: ProviderConfigView): ProviderDraft {
  const changed = (now: string, before: string) => (isOther(now, before) ? now : undefined);
  return {
    name: changed(values.name, stored.name),
    baseUrl: changed(values.baseUrl, stored.baseUrl),
    apiKey: values.apiKey,
    authHeader: values.authHeader === stored.authHeader ? undefined : values.authHeader,
  };
}
