/*
 * Offers the models a member can choose from and manages the member's own providers with their
 * models. The lists for choosing are read in one request with the shared query `all`, while the
 * provider settings are paged with a cursor. Create and update share their body builders and their
 * readers, so a draft is sent and a reply checked the same way in both. The vendor catalogue is
 * fetched conditionally, by an etag that the caller keeps.
 */
import { asMap } from '../../core/wire_json';
import {
  OrgSharedModelView,
  PlatformModelPublicView,
  UserProviderView,
} from '../../protocol/model';
import { ModelVendorCatalog } from '../../protocol/model_vendor';
import { readPage } from '../../protocol/page';
import {
  DeleteAffectResult,
  ModelTestResult,
  ProviderConfigView,
  type ProviderDraft,
  ProviderModelConfigView,
  type ProviderModelDraft,
  providerBody,
  providerModelBody,
} from '../../protocol/provider_config';
import { path } from './path';
import { mapOrFail, type RestVerbs } from './rest_verbs';

/**
 * The caller holds on to both fields: the `etag` goes into the next `fetchModelVendors`, and the
 * `catalog` stays in use when that call returns nothing.
 */
export interface ModelVendorFetchResult {
  readonly catalog: ModelVendorCatalog;
  /** Names this state of the catalogue. */
  readonly etag: string | undefined;
}

/** Models to choose from are read as one page, long enough for all of them. */
const all = { view: 'page', limit: 200 };

/**
 * Both readers check that the reply is an object before building a view, so a malformed reply
 * becomes an error with a message.
 */
const readProvider = (reply: unknown) =>
  ProviderConfigView.fromJson(mapOrFail(reply, '厂商响应格式异常'));
const readModel = (reply: unknown) =>
  ProviderModelConfigView.fromJson(mapOrFail(reply, '模型响应格式异常'));

/** Models to choose from, and the member's own providers of models. */
export const modelApi = (verbs: RestVerbs) => ({
  /** Nothing when the catalogue is still the one that `etag` names. */
  async fetchModelVendors(etag?: string): Promise<ModelVendorFetchResult | undefined> {
    // On a first call `etag` is undefined, as there is no earlier catalogue to compare with.
    const reply = await verbs.getIfChanged('/api/model-vendors', etag);
    // Has to come before the reader: an unchanged catalogue has no value to read, and would
    // otherwise be reported as malformed.
    if (!reply) return undefined;
    const catalog = ModelVendorCatalog.fromJson(mapOrFail(reply.value, '厂商目录响应格式异常'));
    return { catalog, etag: reply.etag };
  },

  async listPlatformModels() {
    // No cursor is followed, so at most the 200 entries asked for by `all` can be expected.
    const reply = await verbs.get('/api/platform-models', { query: all });
    return PlatformModelPublicView.listFromJson(asMap(reply)?.models);
  },

  async listMySharedModels() {
    const reply = await verbs.get('/api/shared-models', { query: all });
    return OrgSharedModelView.listFromJson(asMap(reply)?.models);
  },

  async listProviders() {
    const reply = await verbs.get('/api/providers', { query: all });
    return UserProviderView.listFromJson(asMap(reply)?.providers);
  },

  async pageProviderConfigs(page: { cursor?: string; limit?: number } = {}) {
    const { cursor, limit } = page;
    // Same address as `listProviders`, but read page by page and into the fuller configuration
    // view.
    const reply = await verbs.get('/api/providers', { query: { view: 'page', cursor, limit } });
    return readPage(reply, 'providers', ProviderConfigView);
  },

  async createProvider(draft: ProviderDraft) {
    return readProvider(await verbs.post('/api/providers', providerBody(draft)));
  },

  async updateProvider(providerId: string, draft: ProviderDraft) {
    // The body is built from the whole draft, just as on creation, although the request is a
    // PATCH.
    return readProvider(await verbs.patch(path`/api/providers/${providerId}`, providerBody(draft)));
  },

  async deleteProvider(providerId: string) {
    // Deleting returns a result to show, not just success, so the reply is read and handed on.
    return DeleteAffectResult.fromJson(await verbs.delete(path`/api/providers/${providerId}`));
  },

  async createProviderModel(providerId: string, draft: ProviderModelDraft) {
    return readModel(
      await verbs.post(path`/api/providers/${providerId}/models`, providerModelBody(draft)),
    );
  },

  async updateProviderModel(model: {
    providerId: string;
    modelId: string;
    draft: ProviderModelDraft;
  }) {
    const { providerId, modelId, draft } = model;
    // Both ids are needed in the path, as a model is addressed beneath its provider.
    return readModel(
      await verbs.patch(
        path`/api/providers/${providerId}/models/${modelId}`,
        providerModelBody(draft),
      ),
    );
  },

  async deleteProviderModel(providerId: string, modelId: string) {
    return DeleteAffectResult.fromJson(
      await verbs.delete(path`/api/providers/${providerId}/models/${modelId}`),
    );
  },

  async testProviderModel(providerId: string, modelId: string) {
    // The test sends an empty body: it works on the model as stored under these ids, so a changed
    // draft has to be saved first.
    return ModelTestResult.fromJson(
      await verbs.post(path`/api/providers/${providerId}/models/${modelId}/test`, {}),
    );
  },
});
