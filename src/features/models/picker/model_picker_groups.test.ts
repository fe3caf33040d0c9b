/*
 * Checks how models from the three sources and from a subscription become titled groups, and how
 * those are searched. One set of groups is built up front and shared by the tests on grouping and
 * search, so a change to it affects both. The rest covers price wording and the form of refs that
 * organisations share.
 */
import { expect, test } from 'vitest';
import {
  OrgSharedModelView,
  PlatformModelPublicView,
  SubscriptionModelsView,
  UserProviderView,
} from '../../../protocol/model';
import type { ModelPickerGroupVm } from './model_picker_groups';
import * as ModelPickerGroups from './model_picker_groups';

/**
 * Flattens each group to what a reader sees. An empty subtitle leaves a bar at the end, as in
 * 'om_1|Tide|'.
 */
const outline = (groups: readonly ModelPickerGroupVm[]) =>
  groups.map(({ kind, title, badge, rows }) => [
    kind,
    title,
    badge,
    rows.map(({ ref, name, subtitle }) => `${ref}|${name}|${subtitle}`).join(),
  ]);

const groups = ModelPickerGroups.build(
  PlatformModelPublicView.listFromJson([
    { id: 'p1', name: 'Pro', sellInputPointsPer1M: 2 },
    { id: 'p2', name: 'Mini', kind: 'token', remark: '免费' },
    { id: 'p3', name: 'Painter', kind: 'image' },
    { id: 'p4', name: 'Lite', remark: '' },
  ]),
  UserProviderView.listFromJson([
    { name: '空', models: [] },
    {
      name: '网关',
      models: [
        { id: 'u1', name: 'Finch', api: 'x' },
        { id: 'u2', name: 'Tide' },
      ],
    },
  ]),
  OrgSharedModelView.listFromJson([
    { id: 'om_1', name: 'Tide', orgId: 'a' },
    { id: 'om_2', name: 'Pro', orgName: '云杉', remark: '客服' },
    { id: 'om_3', name: 'Finch', orgId: 'a', orgName: '海湾' },
    { id: 'om_4', name: 'Lite', orgName: '云杉', kind: 'credit' },
  ]),
);

test('models are grouped by where they come from', () => {
  // The painter, the 'credit' model and the provider without models are gone. 'om_1' and 'om_3'
  // meet by `orgId`; their badge is taken from the first, which has no `orgName`. 'om_2' has no id
  // and is grouped by its name.
  expect(outline(groups)).toEqual([
    [
      'official',
      '启屿官方',
      undefined,
      'p1|Pro|输入 2 分 / 1M · 输出 0 分 / 1M,p2|Mini|免费,p4|Lite|按量计费',
    ],
    ['corp', '企业共享', undefined, 'om_1|Tide|,om_3|Finch|'],
    ['corp', '企业共享', '云杉', 'om_2|Pro|客服'],
    ['mine', '个人 · 网关', undefined, 'u1|Finch|我的密钥 · x,u2|Tide|我的密钥 · 网关'],
  ]);
  expect(ModelPickerGroups.ownSourcesEmpty(groups)).toBe(false);
  expect(ModelPickerGroups.ownSourcesEmpty(groups.slice(0, 1))).toBe(true);
});

test('a search looks at names alone, and drops what is empty then', () => {
  // A blank search hands back the very same array, not a copy.
  expect(ModelPickerGroups.filter(groups, '  ')).toBe(groups);
  const found = ModelPickerGroups.filter(groups, ' FIN ');
  expect(found.map(({ rows }) => rows.map(({ ref }) => ref))).toEqual([['om_3'], ['u1']]);
});

test('the models of a subscription stand by family', () => {
  // The empty ref is dropped, and the empty name is replaced by its ref. Both models with key 'k'
  // share a group, titled by the family name met first.
  const models = [
    { modelRef: 'sub:a', name: 'A', familyKey: 'k', familyName: '一家' },
    { modelRef: 'b', name: '' },
    { modelRef: '', name: '无' },
    { modelRef: 'sub:c', name: 'C', familyKey: 'k', familyName: '改名了' },
  ];
  const read = (state: string) =>
    outline(ModelPickerGroups.subscriptions(SubscriptionModelsView.fromJson({ state, models })));
  expect(read('ok')).toEqual([
    ['sub', '订阅 · 一家', undefined, 'sub:a|A|,sub:c|C|'],
    ['sub', '订阅', undefined, 'b|b|OpenAI Codex'],
  ]);
  expect(read('empty')).toEqual([]);
});

// For 0.0000004, six decimals would round to zero (0.4), so a seventh is added and gives 4.
// Negative amounts skip that search but still get their thousands separated.
test.each([
  [0.5, '0.5'],
  [2, '2'],
  [1234567.25, '1,234,567.25'],
  [0.0000004, '0.0000004'],
  [0, '0'],
  [-1234, '-1,234'],
])('the price %f reads %s', (points, text) =>
  expect(ModelPickerGroups.formatPrice(points)).toBe(text),
);

// The 'p' is optional, but the underscore is needed and the match is tied to the start, which
// rules out 'omx' and 'upm_1'.
test.each([
  ['om_1', true],
  ['opm_1', true],
  ['omx', false],
  ['upm_1', false],
  [undefined, false],
])('%s is shared by an organisation: %s', (ref, expected) =>
  expect(ModelPickerGroups.isCorpRef(ref)).toBe(expected),
);
