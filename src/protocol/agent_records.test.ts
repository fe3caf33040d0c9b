/*
 * Checks how the records read loose JSON and how changes become request bodies. In the large
 * table, each row names a reader in `read`, and the result is compared only in the fields that the
 * row lists. The smaller tests cover the current model, the owner, and a vendor catalogue that is
 * written and read back; the last table compares whole bodies.
 */
import { expect, test } from 'vitest';
import { AgentCronJobView, AgentSkillPage } from './agent_admin';
import { AgentArchiveView, agentPatchBody, isOwnedBy } from './agent_archive';
import { AgentModelView, currentRef, PlatformModelPublicView, UserProviderView } from './model';
import { catalogToJson, ModelVendorCatalog } from './model_vendor';
import { ProviderConfigView, providerBody, providerModelBody } from './provider_config';
import { SkillDetailView, SkillListResult } from './skill';

/**
 * The readers are called as members of this object, so they have to work without their record as
 * `this`.
 */
const read = {
  agent: AgentModelView.fromJson,
  archive: AgentArchiveView.fromJson,
  cronJob: AgentCronJobView.fromJson,
  agentSkills: AgentSkillPage.fromJson,
  model: PlatformModelPublicView.fromJson,
  ownProviders: UserProviderView.listFromJson,
  providers: ProviderConfigView.listFromJson,
  skills: SkillListResult.fromJson,
  skill: SkillDetailView.fromJson,
};

/**
 * `reasoning` is set because the first `model` row shows that caps are left out when the JSON does
 * not tell it.
 */
const ownModel = (model: object) => [{ models: [{ reasoning: true, ...model }] }];
const ownCaps = (levelMap: unknown) => [{ models: [{ thinkingCaps: { levelMap } }] }];
const levels = { thinkingLevelMap: { max: 'm' } };

// Entries of a list that cannot be used fall out: of the four skills, the one with an empty
// `dirName` and the 4 go, and as the JSON gives no `total`, the two left are counted. Level maps
// keep texts and null but drop numbers. A model's own map goes over the default one: `high` turns
// from "h" to null, `medium` stays, and `low: 1` is gone.
test.each<[keyof typeof read, unknown, unknown]>([
  ['agent', { owner: { id: 'o', name: 4 } }, { ownerId: 'o', ownerName: undefined }],
  [
    'archive',
    {
      id: 'a',
      thinkingLevel: 'ultra',
      toolPolicy: { allowedTools: ['x', 1, 'y'] },
      modelThinkingLevelMap: { high: 'h', max: null, low: 2 },
      modelState: 'ok',
    },
    {
      thinkingLevel: 'off',
      allowedTools: ['x', 'y'],
      modelThinkingLevelMap: { high: 'h', max: null },
      hostingEnabled: true,
      owner: { id: '' },
      model: { id: 'a', modelState: 'ok' },
    },
  ],
  ['archive', { toolPolicy: {} }, { allowedTools: undefined, modelThinkingLevelMap: undefined }],
  ['cronJob', {}, { kind: 'delay', notify: true, enabled: true }],
  [
    'agentSkills',
    { skills: [{ dirName: 'a', usage: { readCount: 3 } }, { dirName: '' }, 4, { dirName: 'b' }] },
    { total: 2, skills: [{ skill: { name: 'a' }, readCount: 3 }, { readCount: 0 }] },
  ],
  ['agentSkills', 'x', { total: 0, skills: [] }],

  ['model', { thinkingLevelMap: { low: 'l' } }, { thinkingCaps: undefined }],
  ['model', { reasoning: false }, { thinkingCaps: { reasoning: false, levelMap: undefined } }],
  [
    'model',
    {
      reasoning: true,
      defaultThinkingLevelMap: { high: 'h', low: 1, medium: 'm' },
      thinkingLevelMap: { high: null },
    },
    { thinkingCaps: { levelMap: { high: null, medium: 'm' } } },
  ],
  // Only a model that thinks on a budget loses the highest levels.
  [
    'ownProviders',
    ownModel({ api: ' anthropic-messages ', compat: {}, ...levels }),
    ownCaps({ xhigh: null, max: null }),
  ],
  ['ownProviders', ownModel({ api: 'anthropic-messages', ...levels }), ownCaps({ max: 'm' })],
  [
    'ownProviders',
    ownModel({ api: 'anthropic-messages', compat: {}, adaptiveRequired: true, ...levels }),
    ownCaps({ max: 'm' }),
  ],
  [
    'ownProviders',
    ownModel({
      api: 'anthropic-messages',
      compat: { forceAdaptiveThinking: true },
      ...levels,
    }),
    ownCaps({ max: 'm' }),
  ],
  ['ownProviders', ownModel({ api: 'anthropic-messages', compat: {} }), ownCaps(undefined)],

  [
    'providers',
    [
      { id: '' },
      { id: 'p', models: [{ id: '' }, { id: 'm', modelId: 'x' }, { id: 'n', name: '' }] },
    ],
    [
      {
        id: 'p',
        api: 'openai-completions',
        models: [
          { id: 'm', name: 'x', input: ['text'], contextWindow: 131_072, compat: {} },
          { id: 'n', name: '' },
        ],
      },
    ],
  ],
  [
    'skills',
    { skills: [{ dirName: '' }, {}, { dirName: 'd', usage: 4 }], nextCursor: 4 },
    { skills: [{ name: 'd', level: 'machine', usage: undefined }], nextCursor: undefined },
  ],
  ['skill', { dirName: 'd', content: 'x' }, { item: { dirName: 'd' }, content: 'x' }],
])('%s from %j', (name, json, expected) => {
  // Fields that a row does not list go unchecked, but a list has to have the same length, which is
  // how dropped entries show.
  expect(read[name](json)).toMatchObject(expected as object);
});

test('only a usable model is the current one', () => {
  expect(currentRef(AgentModelView.fromJson({ modelRef: 'm' }))).toBeUndefined();
  expect(currentRef(AgentModelView.fromJson({ modelRef: 'm', modelState: 'ok' }))).toBe('m');
});

test('an agent without an owner belongs to nobody', () => {
  // The missing owner is read with an empty id, which equals the empty user id; only the check for
  // an empty `userId` in `isOwnedBy` makes this false.
  expect(isOwnedBy(AgentArchiveView.fromJson({}), '')).toBe(false);
  expect(isOwnedBy(AgentArchiveView.fromJson({ owner: { id: 'u' } }), 'u')).toBe(true);
});

test('the vendor catalogue is written so that it reads back the same', () => {
  // `none` has no picture and is left out. `a` comes twice, and the later one wins.
  const catalog = ModelVendorCatalog.fromJson({
    version: '7',
    vendors: [
      { id: 'b', svg: '<svg/>', svgDark: '' },
      { id: 'a', svg: 'old' },
      { id: 'none' },
      { id: 'a', svg: 'new', mono: true, svgDark: 'dark' },
    ],
  });
  expect([...catalog.vendors.values()]).toMatchObject([
    { id: 'b', svgDark: undefined },
    { id: 'a', svg: 'new', mono: true },
  ]);
  // Goes through real JSON text, so that only what survives storing is read back.
  const stored = JSON.parse(JSON.stringify(catalogToJson(catalog)));
  expect(stored.vendors[0]).not.toHaveProperty('svgDark');
  expect(ModelVendorCatalog.fromJson(stored)).toEqual(catalog);
});

// Empty is not the same as absent: an empty name, list or `baseUrl` is sent, `undefined` is not. A
// key differs: empty, it is left out, and null becomes `clearApiKey: true`. A null level map is
// sent as null.
test.each([
  [agentPatchBody({ name: '', allowedTools: [] }), { name: '', toolPolicy: { allowedTools: [] } }],
  [agentPatchBody({ name: undefined }), {}],
  [providerBody({ authHeader: false, apiKey: '' }), { authHeader: false }],
  [providerModelBody({ apiKey: '', baseUrl: '' }), { baseUrl: '' }],
  [
    providerModelBody({ apiKey: 'k', thinkingLevelMap: { max: null } }),
    { apiKey: 'k', thinkingLevelMap: { max: null } },
  ],
  [
    providerModelBody({ apiKey: null, thinkingLevelMap: null }),
    { clearApiKey: true, thinkingLevelMap: null },
  ],
])('changes are sent as %j', (body, expected) => {
  // Strict, because `toEqual` would let a key that holds `undefined` pass for a missing one.
  expect(body).toStrictEqual(expected);
});
