import { expect, test, vi } from 'vitest';
import { OrgSharedModelView, UserProviderView } from '../../protocol/model';
import { hasAlternative, ModelSwitchCandidateRule } from './model_switch_candidate_rule';

function makeRule() {
  const clock = { now: 0 };
  const provider = UserProviderView.fromJson({ models: [{ id: 'a' }, { id: 'b' }] });
  const shared = [{ id: 's1', kind: 'token' }, { id: 's2', kind: 'credit' }, { id: 's3' }];
  const client = {
    listProviders: vi.fn(async () => [provider]),
    listMySharedModels: vi.fn(async () => OrgSharedModelView.listFromJson(shared)),
  };
  return { rule: new ModelSwitchCandidateRule({ client, now: () => clock.now }), client, clock };
}

test('candidates are the models of the member and of their organisations, for 30 s', async () => {
  const { rule, client, clock } = makeRule();
  expect(await rule.candidateRefs()).toEqual(['a', 'b', 's1', 's3']);
  clock.now = 29_999;
  await rule.candidateRefs();
  expect(client.listProviders).toHaveBeenCalledOnce();
  clock.now = 30_000;
  client.listMySharedModels.mockRejectedValue(new Error('offline'));
  expect(await rule.candidateRefs()).toEqual(['a', 'b']);
  clock.now = 60_000;
  client.listProviders.mockRejectedValue(new Error('offline'));
  await expect(rule.candidateRefs()).rejects.toThrow('offline');
});

test('what one member was answered is not kept for the next', async () => {
  const { rule, client } = makeRule();
  const asked = rule.candidateRefs();
  rule.clearOnLogout();
  await asked;
  await rule.candidateRefs();
  expect(client.listProviders).toHaveBeenCalledTimes(2);
});

test('one switch at a time, also after one that failed', async () => {
  const { rule } = makeRule();
  let end = () => {};
  const first = rule.runGuarded(() => new Promise((resolve) => (end = resolve)));
  const second = vi.fn(async () => {});
  expect(await rule.runGuarded(second)).toBe(false);
  expect(second).not.toHaveBeenCalled();
  end();
  expect(await first).toBe(true);
  await expect(rule.runGuarded(() => Promise.reject(new Error('no')))).rejects.toThrow('no');
  expect(await rule.runGuarded(second)).toBe(true);
});

test.each([
  [['a'], 'a', false],
  [['a'], undefined, true],
  [[], undefined, false],
  [['a', 'b'], 'a', true],
])('of %j there is another one than %s: %s', (refs, current, expected) =>
  expect(hasAlternative(refs, current)).toBe(expected),
);
