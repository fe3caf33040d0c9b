/*
 * Checks how groups are offered, bound, paged and retried, with stub functions in place of the
 * server. `formOf` returns a form whose first load has already ended, and `offered` flattens its
 * candidates to an id plus the reason it is blocked, so order and state are compared in one go.
 * After a conflict the form looks the group up again without `submit` waiting for it, which is why
 * those tests poll with `vi.waitFor`.
 */
import { expect, test, vi } from 'vitest';
import { KelvoApiError } from '../../../../core/kelvo_api_error';
import { ChannelBatch, ChannelPage } from '../../../../protocol/channel';
import { BoundGroups } from './bound_groups';
import { ProjectBindForm, type ProjectBindSetup } from './project_bind_form';

/**
 * `fields` is spread last, so a test can override the channel type as well as add to it.
 */
const group = (id: string, fields: object = {}) => ({
  id,
  name: `群${id}`,
  channelType: 'group',
  ...fields,
});
const taken = { projectId: 'other', projectName: '官网' };

/**
 * `setup` replaces the stubs one by one. Because `load` has run once here, a test that calls it
 * again asks for the second page.
 */
async function formOf(channels: object[], setup: Partial<ProjectBindSetup> = {}) {
  const form = new ProjectBindForm({
    projectId: 'p',
    bound: ['here'],
    groupPage: async () => ChannelPage.fromJson({ channels }),
    channelBatch: async () => ChannelBatch.fromJson({}),
    bind: async () => {},
    ...setup,
  });
  await form.load();
  return form;
}
const offered = (form: ProjectBindForm) =>
  form.candidates.map(({ channel, blocked }) => channel.id + (blocked ? ` ${blocked}` : ''));

test('free groups come first; those of this project, dissolved ones and direct chats are not offered', async () => {
  const form = await formOf([
    group('a', taken),
    group('here'),
    group('b'),
    group('mine', { projectId: 'p' }),
    group('gone', { status: 'dissolved' }),
    group('dm', { channelType: 'dm' }),
  ]);
  // 'a' arrives first but ends up last, since blocked groups are moved behind the free ones.
  // 'here' is dropped through `bound`, and 'mine' through its own project id.
  expect(offered(form)).toEqual(['b', 'a 已绑定至「官网」']);
});

test('a group that another project has ends it, and tells what was bound before', async () => {
  const bind = vi.fn(async (id: string) => {
    if (id === 'b') throw new KelvoApiError({ status: 409, error: '冲突' });
  });
  const fresh = { channels: [group('b', taken)] };
  const channelBatch = vi.fn(async () => ChannelBatch.fromJson(fresh));
  const form = await formOf([group('a'), group('b'), group('c')], { bind, channelBatch });
  for (const id of ['a', 'b', 'c']) form.toggle(id);
  expect(await form.submit()).toBeUndefined();
  // 'c' is never tried, as the refusal of 'b' ends the run.
  expect(bind.mock.calls.flat()).toEqual(['a', 'b']);
  // One group, 'a', was bound before the refusal, hence the 1 at the end of the text.
  expect(form.error).toBe('「群b」已被别的项目绑定，没有绑上；另 1 个群已绑定');
  expect([form.selected, form.busy]).toEqual([[], false]);
  // Until the lookup answers, 'b' is blocked with the general words for another project; the fresh
  // summary then supplies the name.
  await vi.waitFor(() => expect(offered(form)).toEqual(['c', 'b 已绑定至「官网」']));

  form.toggle('c');
  expect(form.error).toBeUndefined();
  // The count starts again with each submit, so 'a' from the earlier run is not in it.
  expect(await form.submit()).toBe(1);
});

test('a group that turns out to be bound to this project is no failure', async () => {
  const form = await formOf([group('a')], {
    bind: async () => {
      throw new KelvoApiError({ status: 409, error: '冲突' });
    },
    channelBatch: async () => ChannelBatch.fromJson({ channels: [group('a', { projectId: 'p' })] }),
  });
  form.toggle('a');
  await form.submit();
  // The text first blames another project, then is replaced once the lookup shows that the group
  // belongs to 'p'.
  await vi.waitFor(() => expect(form.error).toBe('「群a」已经绑定到这个项目'));
  expect(offered(form)).toEqual([]);
});

test('a page of groups that fails can be tried again, the first one tells why', async () => {
  const groupPage = vi.fn(async (cursor?: string) => {
    if (cursor) throw new Error();
    return ChannelPage.fromJson({ channels: [group('a')], nextCursor: '2' });
  });
  const form = await formOf([], { groupPage });
  // Asks with cursor '2' and fails. The cursor is kept, so the next call asks for the same page.
  await form.load();
  expect([form.moreFailed, offered(form)]).toEqual([true, ['a']]);
  groupPage.mockResolvedValue(ChannelPage.fromJson({ channels: [group('a'), group('b')] }));
  await form.load();
  // Returns without asking, because the page before it brought no cursor. The three calls are the
  // first page, the failed one and its repeat.
  await form.load();
  expect([form.hasMore, offered(form)]).toEqual([false, ['a', 'b']]);
  expect(groupPage).toHaveBeenCalledTimes(3);

  groupPage.mockRejectedValueOnce(new Error());
  // With no page loaded yet, a failure sets `loadError` instead of `moreFailed`, and the next load
  // asks for the first page again.
  const broken = await formOf([], { groupPage });
  expect([broken.isLoaded, broken.loadError]).toEqual([false, '没能加载群聊，请检查网络后重试']);
  await broken.load();
  expect([broken.loadError, offered(broken)]).toEqual([undefined, ['a', 'b']]);
});

test('groups of the project are read once; one that could not be is asked for again', async () => {
  const fetch = vi.fn(async (ids: readonly string[]) =>
    ChannelBatch.fromJson({ channels: [group('a')], missing: ids.filter((id) => id === 'b') }),
  );
  const groups = new BoundGroups(fetch);
  fetch.mockRejectedValueOnce(new Error());
  await groups.want(['a', 'b']);
  expect([...groups.value.values()]).toEqual(['failed', 'failed']);
  await groups.want(['a', 'b']);
  expect(groups.value.get('a')).toMatchObject({ name: '群a' });
  expect(groups.value.get('b')).toBe('hidden');
  await groups.want(['a', 'b']);
  // The third `want` asks for nothing: 'hidden' counts as an answer, unlike 'failed'.
  expect(fetch).toHaveBeenCalledTimes(2);
});
