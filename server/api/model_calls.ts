/*
 * Tells a member which models there are to choose from and keeps their own providers, with models
 * and keys. Calls on a single provider go through `ownProvider`, and changes are made in the
 * shared `world.providers` map and the objects in it. Providers and their models are answered
 * through `providerView` and `modelView`, which replace stored keys with a masked form.
 */
import type { FastifyInstance } from 'fastify';
import { invalid, notFound } from '../core/api_error';
import { pageOf } from '../core/page';
import { type Body, type Call, textOf } from '../core/request_values';
import type { Provider, ProviderModel } from '../world/catalogue';
import type { ServerContext } from './context';

/**
 * Raise this whenever the vendors below change. The tag is built from it, and a client that sends
 * the old tag would otherwise keep getting 304 and go on using its old copy.
 */
const CATALOGUE_VERSION = '3';
const CATALOGUE_TAG = `"vendors-${CATALOGUE_VERSION}"`;

const icon = (shape: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24">${shape}</svg>`;

const VENDORS = [
  {
    id: 'qiyu',
    name: '启屿',
    mono: false,
    svg: icon(
      '<circle cx="12" cy="12" r="10" fill="#ffb020"/><path d="M4 15q8-9 16 0" fill="#ff5147"/>',
    ),
  },
  {
    id: 'tide',
    name: 'Tide',
    mono: true,
    svg: icon(
      '<path d="M2 9q5-6 10 0t10 0M2 16q5-6 10 0t10 0" fill="none" stroke="currentColor" stroke-width="2.4"/>',
    ),
  },
  {
    id: 'finch',
    name: 'Finch',
    mono: false,
    svg: icon('<path d="M3 18 12 4l9 14-9-4z" fill="#00bfa0"/>'),
    svgDark: icon('<path d="M3 18 12 4l9 14-9-4z" fill="#4fe3c8"/>'),
  },
];

/** Models to choose from, and the members' own providers of models. */
export function modelCalls(app: FastifyInstance, { world }: ServerContext): void {
  app.get('/api/model-vendors', async (request, reply) => {
    // Set before the comparison so that the 304 carries the tag as well as the full answer.
    reply.header('etag', CATALOGUE_TAG);
    if (request.headers['if-none-match'] === CATALOGUE_TAG) return reply.code(304).send();
    return { version: CATALOGUE_VERSION, vendors: VENDORS };
  });

  app.get<Call>('/api/platform-models', async ({ query }) => {
    const models = world.models.filter((model) => !model.orgId && !model.subscription);
    const page = pageOf(models, (model) => [model.id], query);
    return { models: page.items, nextCursor: page.nextCursor };
  });

  app.get<Call>('/api/shared-models', async ({ query, member }) => {
    // A model whose org isn't found yields undefined here, which the filter treats as no, so it is
    // left out like a model of an org the member doesn't belong to.
    const shared = world.models.filter((model) =>
      world.orgs.get(model.orgId ?? '')?.members.has(member.id),
    );
    const page = pageOf(shared, (model) => [model.id], query);
    return { models: page.items, nextCursor: page.nextCursor };
  });

  // The order of the fields matters. Those before the spread are defaults that the settings may
  // replace; those after it win over the settings, which are filled from request bodies, so a
  // stored `id` or `hasModelKey` can't displace the real value. An empty name falls back to
  // `modelId`, and `createdAt` is the provider's, as the model has none of its own here.
  const modelView = (provider: Provider, { id, settings, apiKey }: ProviderModel) => ({
    api: 'openai-completions',
    defaultThinkingLevelMap: { max: null },
    ...settings,
    name: settings.name || settings.modelId,
    id,
    hasModelKey: apiKey !== undefined,
    apiKeyMasked: apiKey && masked(apiKey),
    createdAt: provider.createdAt,
  });

  const providerView = (provider: Provider) => {
    // Key, owner and the model map are taken out before the rest is spread into the answer. A new
    // field on `Provider` reaches the client by itself, so a secret one must be taken out here
    // too.
    const { apiKey, ownerId, models, ...shown } = provider;
    return {
      ...shown,
      api: 'openai-completions',
      apiKeyMasked: masked(apiKey),
      models: [...models.values()].map((model) => modelView(provider, model)),
    };
  };

  // An unknown provider gives undefined, which differs from the member's id, so it ends in the
  // same error as somebody else's provider.
  function ownProvider(providerId: string, memberId: string): Provider {
    const provider = world.providers.get(providerId);
    if (provider?.ownerId !== memberId) throw notFound('厂商');
    return provider;
  }

  // Counts the agents that refer to one of these models. The deleting calls use the number to
  // report who is affected; the agents themselves aren't changed here.
  const agentsUsing = (refs: readonly string[]) =>
    [...world.agents.values()].filter((agent) => refs.includes(agent.modelRef)).length;

  app.get<Call>('/api/providers', async ({ query, member }) => {
    const own = [...world.providers.values()].filter((one) => one.ownerId === member.id);
    const page = pageOf(own, (provider) => [provider.createdAt, provider.id], query);
    return { providers: page.items.map(providerView), nextCursor: page.nextCursor };
  });

  app.post<Call>('/api/providers', async ({ body, member }) => {
    const now = Date.now();
    const provider: Provider = {
      id: world.ids.next('prov'),
      ownerId: member.id,
      name: '',
      baseUrl: '',
      apiKey: '',
      authHeader: false,
      models: new Map(),
      createdAt: now,
      updatedAt: now,
    };
    // The new provider is filled and checked before it enters the map, so a refused request leaves
    // nothing behind.
    changeProvider(provider, body);
    if (!provider.name || !provider.baseUrl) throw invalid('名称和地址不能为空');
    world.providers.set(provider.id, provider);
    return providerView(provider);
  });

  app.patch<Call<'providerId'>>('/api/providers/:providerId', async ({ params, body, member }) => {
    const provider = ownProvider(params.providerId, member.id);
    changeProvider(provider, body);
    return providerView(provider);
  });

  app.delete<Call<'providerId'>>('/api/providers/:providerId', async ({ params, member }) => {
    const provider = ownProvider(params.providerId, member.id);
    world.providers.delete(provider.id);
    // The provider is gone from the map by now, but the local object still holds its models, whose
    // ids are needed for the count.
    return { deleted: true, affectedAgents: agentsUsing([...provider.models.keys()]) };
  });

  const MODELS = '/api/providers/:providerId/models';

  app.post<Call<'providerId'>>(MODELS, async ({ params, body, member }) => {
    const provider = ownProvider(params.providerId, member.id);
    if (!textOf(body.modelId).trim()) throw invalid('模型标识不能为空');
    return saveModel(provider, { id: world.ids.next('upm'), settings: {} }, body);
  });

  app.patch<Call<'providerId' | 'modelId'>>(
    `${MODELS}/:modelId`,
    async ({ params, body, member }) => {
      const provider = ownProvider(params.providerId, member.id);
      const model = provider.models.get(params.modelId);
      if (!model) throw notFound('模型');
      return saveModel(provider, model, body);
    },
  );

  // Serves both creating and changing a model: the body is laid over the stored settings, so
  // fields that weren't sent keep their values, and a new object replaces the old one under the
  // same id. The key is split off first, since inside the settings it would reach the client
  // unmasked through `modelView`. `clearApiKey` wins even over a new key; without it, an empty key
  // keeps the stored one.
  function saveModel(provider: Provider, model: ProviderModel, body: Body) {
    const { apiKey, clearApiKey, ...changed } = body;
    const key = clearApiKey === true ? undefined : textOf(apiKey) || model.apiKey;
    const saved = { id: model.id, settings: { ...model.settings, ...changed }, apiKey: key };
    provider.models.set(model.id, saved);
    return modelView(provider, saved);
  }

  app.delete<Call<'providerId' | 'modelId'>>(`${MODELS}/:modelId`, async ({ params, member }) => {
    const provider = ownProvider(params.providerId, member.id);
    // An unknown model id is no error: `deleted` is then false.
    const deleted = provider.models.delete(params.modelId);
    return { deleted, affectedAgents: agentsUsing([params.modelId]) };
  });

  app.post<Call<'providerId' | 'modelId'>>(
    `${MODELS}/:modelId/test`,
    async ({ params, member }) => {
      const provider = ownProvider(params.providerId, member.id);
      // Takes the first of the member's own devices that is online. If there is none, both probe
      // fields are undefined and drop out of the JSON.
      const probe = [...world.devices.values()].find(
        (one) => one.ownerId === member.id && one.online,
      );
      const probeDevice = { probeDeviceId: probe?.deviceId, probeDeviceName: probe?.deviceName };
      if (!provider.models.has(params.modelId)) throw notFound('模型');
      return provider.baseUrl.startsWith('https://')
        ? { ok: true, latencyMs: 420, ...probeDevice }
        : { ok: false, error: '地址必须以 https:// 开头', ...probeDevice };
    },
  );
}

/**
 * Changes the given object in place, for new and existing providers alike. A text that is missing
 * or empty leaves the old value, so a partial body is a partial change and no text can be cleared
 * this way. On a new provider the old values are empty, which is why the creating call checks name
 * and address afterwards. `updatedAt` moves even if nothing else did.
 */
function changeProvider(provider: Provider, body: Body): void {
  provider.name = textOf(body.name).trim() || provider.name;
  provider.baseUrl = textOf(body.baseUrl).trim() || provider.baseUrl;
  provider.apiKey = textOf(body.apiKey) || provider.apiKey;
  if (typeof body.authHeader === 'boolean') provider.authHeader = body.authHeader;
  provider.updatedAt = Date.now();
}

/**
 * Keeps the first three and last four characters: `abcdefghijkl` becomes `abc••••ijkl`. An empty
 * key stays empty, without dots.
 */
const masked = (key: string) => (key ? `${key.slice(0, 3)}••••${key.slice(-4)}` : '');
