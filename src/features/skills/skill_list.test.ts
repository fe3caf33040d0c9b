/*
 * Drives the skill list against a mocked client whose answers are queued call by call. Skills are
 * written as single letters, and `names` turns the list's rows back into such a string, so order,
 * duplicates and archived state can be checked in one comparison. The cases cover failed reads,
 * paging, answers that arrive too late, a row's way out, and the size of a reload.
 */
import { expect, test, vi } from 'vitest';
import { KelvoApiError } from '../../core/kelvo_api_error';
import { SkillListResult } from '../../protocol/skill';
import { SkillList } from './skill_list';
import { keyOf } from './skill_text';

/** A capital letter is an archived skill. */
const pageOf = (names: string, nextCursor?: string) =>
  SkillListResult.fromJson({
    skills: [...names].map((name) => ({ dirName: name.toLowerCase(), archived: name < 'a' })),
    nextCursor,
  });
const refusal = (code: string) => new KelvoApiError({ status: 409, error: '', code });

/**
 * `names` reads the list's value at each call, so it can be used again after every step.
 */
function newList() {
  const pageSkills = vi.fn<(page: object) => Promise<SkillListResult>>();
  const list = new SkillList({ pageSkills });
  const names = () =>
    list.value.skills
      .map(({ dirName, archived }) => (archived ? dirName.toUpperCase() : dirName))
      .join('');
  return { pageSkills, list, names };
}

test.each([
  [refusal('CAPABILITY_UNSUPPORTED'), 'unsupported'],
  [refusal('AGENT_OFFLINE'), 'offline'],
  [KelvoApiError.noReply(), 'failed'],
])('after %s the list is %s, and can be read again', async (error, phase) => {
  const { pageSkills, list, names } = newList();
  // The first read fails and the second succeeds, which shows that a failed phase does not block
  // later reads.
  pageSkills.mockRejectedValueOnce(error).mockResolvedValueOnce(pageOf('a'));
  await list.load();
  expect(list.value.phase).toBe(phase);
  await list.load();
  expect([list.value.phase, names()]).toEqual(['ready', 'a']);
});

test('a next page adds what is not there yet; the same folder in use and archived are two skills', async () => {
  const { pageSkills, list, names } = newList();
  pageSkills.mockResolvedValueOnce(pageOf('ab', '2')).mockRejectedValueOnce(refusal(''));
  await list.load();
  // The failed page leaves the cursor in place; without it the next `more` would return true
  // without asking the client.
  expect(await list.more()).toBe(false);
  pageSkills.mockResolvedValueOnce(pageOf('bBc'));
  expect(await list.more()).toBe(true);
  // Of "bBc" the "b" is dropped as known, while "B" stays because its key differs from that of
  // "b".
  expect([names(), list.value.nextCursor]).toEqual(['abBc', undefined]);
});

test('a page that was asked for before the list was read again is dropped', async () => {
  const { pageSkills, list, names } = newList();
  // Replaced by the promise's resolver below, so the test decides when the second page arrives.
  let answer = (_: SkillListResult) => {};
  pageSkills
    .mockResolvedValueOnce(pageOf('a', '2'))
    .mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
    .mockResolvedValueOnce(pageOf('b', '3'));
  await list.load();
  const more = list.more();
  await list.load();
  // Arrives after the second load has raised the list's request number, so "x" must not appear.
  answer(pageOf('x'));
  // A dropped page is not a failure, hence true; false is kept for a page that did not come.
  expect(await more).toBe(true);
  expect([names(), list.value.loadingMore]).toEqual(['b', false]);
});

test('an uninstalled skill leaves its row and comes back as a new one in the archive', async () => {
  const { pageSkills, list, names } = newList();
  pageSkills.mockResolvedValueOnce(pageOf('ab')).mockResolvedValueOnce(pageOf('bA'));
  await list.load();
  const [a] = list.value.skills;
  if (!a) throw new Error('no skill');
  const left = list.leave(keyOf(a));
  // The row is only marked as leaving at this point. It is removed, and the promise resolved, by
  // `rowGone`.
  expect(names()).toBe('ab');
  list.rowGone();
  await left;
  expect(names()).toBe('b');
  await list.load({ landing: true });
  // "b" was known before the reload, so just the archived "a" counts as new.
  expect(list.value.born).toEqual([keyOf({ ...a, archived: true })]);
});

// A reload asks for as many as are shown, held between 50 and 200: 10 rises to 50, 120 stays, 500
// falls to 200. With nothing shown no limit is sent.
test.each([
  [0, undefined],
  [10, 50],
  [120, 120],
  [500, 200],
])('with %i skills shown, a reload asks for %s', async (count, limit) => {
  const { pageSkills, list } = newList();
  const skills = [...Array(count).keys()].map((index) => ({ dirName: `${index}` }));
  pageSkills.mockResolvedValue(SkillListResult.fromJson({ skills }));
  await list.load();
  // The first load starts from an empty list; the second one sees the rows and derives its limit
  // from them.
  await list.load();
  expect(pageSkills).toHaveBeenLastCalledWith({ limit });
});
