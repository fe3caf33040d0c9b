import { beforeEach, describe, expect, test, vi } from 'vitest';
import { KelvoApiError } from '../../core/kelvo_api_error';
import { LateAnswers } from '../../core/late_answers';
import { DeviceView } from '../../protocol/device';
import { FriendGroupCount, FriendsPage } from '../../protocol/friend';
import { GuideAgentLite, MyAgentsPage } from '../../protocol/guide_agent';
import { OrgNodesPage, OrgSummaryLite } from '../../protocol/organisation';
import { UserCard, UserCardsPage } from '../../protocol/user_card';
import { UserCardCache } from '../channels/user_card_cache';
import { type ContactsClient, ContactsRepository } from './contacts_repository';
import { MyAgents } from './my_agents';
import * as MyAgentsLoader from './my_agents_loader';

const org = (id: string, values: Partial<OrgSummaryLite> = {}) =>
  OrgSummaryLite.of({ id, ...values });
const agent = (id: string, values: Partial<GuideAgentLite> = {}) =>
  GuideAgentLite.of({ id, name: id, ...values });
const agents = (nextCursor: string | undefined, ...list: GuideAgentLite[]) =>
  MyAgentsPage.of({ agents: list, nextCursor });
const ann = UserCard.of({ id: 'ann', name: 'Ann', avatar: 'a' });

function standIn() {
  return {
    listMyOrgs: vi.fn<ContactsClient['listMyOrgs']>(async () => [
      org('o'),
      org('old', { status: 'dissolved' }),
    ]),
    fetchMyAgentsPage: vi.fn<ContactsClient['fetchMyAgentsPage']>(async () =>
      agents('next', agent('bot'), agent('gone', { status: 'deleted' })),
    ),
    openDm: vi.fn<ContactsClient['openDm']>(async (_, userId) => `dm-${userId}`),
    setFriendRemark: vi.fn<ContactsClient['setFriendRemark']>(async (_, remark) => remark),
    removeFriend: vi.fn<ContactsClient['removeFriend']>(async () => {}),
    fetchUserDetail: vi.fn(async () => ({ user: UserCard.of({}), isFriend: false })),
    fetchFriendIndex: vi.fn(async () => [FriendGroupCount.of({ letter: 'A', n: 1 })]),
    fetchFriendsPage: vi.fn(async () => FriendsPage.of({ friends: [ann] })),
    fetchOrgNodes: vi.fn(async () => OrgNodesPage.of({})),
  };
}

let client: ReturnType<typeof standIn>;
let contacts: ContactsRepository;
let memberId: string | undefined;
let knownAgents: MyAgentsPage | undefined;
let changes: number;
let remarks: string[];

const ids = (list: readonly { id: string }[]) => list.map(({ id }) => id);

beforeEach(() => {
  client = standIn();
  memberId = 'me';
  knownAgents = undefined;
  changes = 0;
  remarks = [];
  contacts = new ContactsRepository({
    client,
    cards: new UserCardCache(async () => UserCardsPage.of({})),
    currentMemberId: () => memberId,
    knownAgents: () => knownAgents,
    onRemark: (userId, remark) => remarks.push(`${userId} ${remark}`),
  });
  contacts.changes.listen(() => {
    changes += 1;
  });
});

describe('a load', () => {
  test('brings what is alive, once for all who ask', async () => {
    const load = contacts.ensureLoaded();
    expect(contacts.ensureLoaded({ force: true })).toBe(load);
    await load;
    await contacts.ensureLoaded();
    expect(client.listMyOrgs).toHaveBeenCalledOnce();
    expect([ids(contacts.orgs), ids(contacts.myAgents)]).toEqual([['o'], ['bot']]);
    expect(contacts.nameOf('ann')).toBe('Ann');
    expect(changes).toBe(1);
  });

  test('uses what others have read, unless it is forced', async () => {
    knownAgents = agents(undefined, agent('known'));
    contacts.primeOrgs([org('primed')]);
    await contacts.ensureLoaded();
    expect([ids(contacts.orgs), ids(contacts.myAgents)]).toEqual([['primed'], ['known']]);
    await contacts.ensureLoaded({ force: true });
    expect([ids(contacts.orgs), ids(contacts.myAgents)]).toEqual([['o'], ['bot']]);
  });

  test.each(['before', 'during'])('knows of a change of members %s it', async (when) => {
    contacts.primeOrgs([org('o', { memberCount: 1 })]);
    client.listMyOrgs.mockResolvedValueOnce([org('o', { memberCount: 2 })]);
    const change = () => contacts.refreshOrgs();
    if (when === 'before') await change();
    const load = contacts.ensureLoaded();
    if (when === 'during') await change();
    await load;
    expect(contacts.orgs[0]?.memberCount).toBe(2);
  });

  test('does without agents, but not without organisations', async () => {
    client.fetchMyAgentsPage.mockRejectedValue(KelvoApiError.noReply());
    client.listMyOrgs.mockRejectedValueOnce(KelvoApiError.noReply());
    await expect(contacts.ensureLoaded()).rejects.toThrow(KelvoApiError);
    expect(contacts.loaded).toBe(false);
    await contacts.ensureLoaded();
    expect([ids(contacts.orgs), ids(contacts.myAgents)]).toEqual([['o'], []]);
  });

  test('goes on with agents page by page, and keeps its place when one fails', async () => {
    await contacts.ensureLoaded();
    client.fetchMyAgentsPage.mockRejectedValueOnce(KelvoApiError.noReply());
    await contacts.loadMoreAgents();
    expect([contacts.moreAgentsFailed, contacts.hasMoreAgents]).toEqual([true, true]);
    client.fetchMyAgentsPage.mockResolvedValueOnce(agents(undefined, agent('two')));
    await contacts.loadMoreAgents();
    expect(client.fetchMyAgentsPage).toHaveBeenLastCalledWith({ cursor: 'next' });
    expect(ids(contacts.myAgents)).toEqual(['bot', 'two']);
    expect([contacts.moreAgentsFailed, contacts.hasMoreAgents]).toEqual([false, false]);
  });
});

test('what others read anew shows here, and a deleted agent stays away', async () => {
  await contacts.ensureLoaded();
  knownAgents = agents(undefined, agent('bot'), agent('made elsewhere'));
  contacts.refreshAgents();
  contacts.primeOrgs([org('o'), org('joined')]);
  expect(ids(contacts.myAgents)).toEqual(['bot', 'made elsewhere']);
  expect(ids(contacts.orgs)).toEqual(['o', 'joined']);

  contacts.forgetAgent('bot');
  expect(ids(contacts.myAgents)).toEqual(['made elsewhere']);
  // This reading began before the deletion.
  contacts.refreshAgents();
  expect(ids(contacts.myAgents)).toEqual(['made elsewhere']);
});

describe('a direct chat', () => {
  test('is opened once, however often it is tapped', async () => {
    await Promise.all([contacts.openDm('ann'), contacts.openDm('ann')]);
    expect(await contacts.openDm('ann')).toBe('dm-ann');
    expect(contacts.dmChannelOf('ann')).toBe('dm-ann');
    expect(client.openDm).toHaveBeenCalledOnce();
  });

  test('that could not be opened is asked for again', async () => {
    client.openDm.mockRejectedValueOnce(KelvoApiError.noReply());
    await expect(contacts.openDm('ann')).rejects.toThrow(KelvoApiError);
    expect(await contacts.openDm('ann')).toBe('dm-ann');
    memberId = undefined;
    await expect(contacts.openDm('bob')).rejects.toThrow('未登录');
  });
});

test('what is stored counts, even when the list can not be read again, or the answer is lost', async () => {
  await contacts.ensureLoaded();
  client.fetchFriendIndex.mockRejectedValue(KelvoApiError.noReply());
  expect(await contacts.setFriendRemark('ann', 'Sis')).toBe('Sis');
  expect(contacts.friendWindow.groups[0]?.rows[0]?.remark).toBe('Sis');
  expect(remarks).toEqual(['ann Sis']);
  client.removeFriend.mockRejectedValueOnce(KelvoApiError.noReply());
  await expect(contacts.removeFriend('ann')).resolves.toBeUndefined();
  expect(remarks.at(-1)).toBe('ann undefined');
});

test('a new name and picture reach every list, told once', async () => {
  client.fetchMyAgentsPage.mockResolvedValueOnce(agents(undefined, agent('ann', { avatar: 'a' })));
  await contacts.ensureLoaded();
  changes = 0;
  contacts.applyUserUpdated({ id: 'ann', displayName: undefined, avatar: 'new' });
  await Promise.resolve();
  expect(changes).toBe(1);
  expect(contacts.avatarOf('ann')).toBe('new');
  expect(contacts.myAgents[0]).toMatchObject({ name: 'ann', avatar: 'new' });
  expect(contacts.friendWindow.groups[0]?.rows[0]).toMatchObject({ name: 'Ann', avatar: 'new' });
});

test('what began under one sign-in never touches the next', async () => {
  const begun = [
    contacts.ensureLoaded(),
    contacts.openDm('ann'),
    contacts.setFriendRemark('ann', 'Sis'),
  ];
  contacts.clearOnLogout();
  const load = contacts.ensureLoaded();
  await Promise.all([...begun, load]);
  expect(client.listMyOrgs).toHaveBeenCalledTimes(2);
  expect(contacts.dmChannelOf('ann')).toBeUndefined();
  expect(contacts.friendWindow.groups[0]?.rows[0]?.remark).toBeUndefined();
});

describe('the loader of own agents', () => {
  const set = vi.fn();
  const load = (guides: GuideAgentLite[], isStale = () => false) => {
    const listDevices = vi.fn(async () => [
      DeviceView.of({ deviceId: 'd', deviceName: 'Mac', online: true }),
    ]);
    const loaded = MyAgentsLoader.refresh({
      client: {
        fetchMyAgentsPage: async ({ role }) =>
          role === 'guide'
            ? agents(undefined, ...guides)
            : agents('next', agent('bot', { hostDeviceId: 'd' }), agent('off', { status: 'off' })),
        listDevices,
      },
      myAgents: { set, late: new LateAnswers() },
      isStale,
    });
    return loaded.then(() => listDevices.mock.calls.length);
  };
  beforeEach(() => set.mockClear());

  test('names the devices that host them', async () => {
    expect(await load([agent('guide', { hostDeviceId: 'other' })])).toBe(1);
    const bot = agent('bot', { hostDeviceId: 'd', hostDeviceName: 'Mac', hostDeviceOnline: true });
    const guide = agent('guide', { hostDeviceId: 'other' });
    expect(set).toHaveBeenCalledExactlyOnceWith({ agents: [bot], nextCursor: 'next' }, [guide]);
  });

  test('keeps a name that came while they were read, and one that came later', async () => {
    const myAgents = new MyAgents();
    const rename = (displayName: string) =>
      myAgents.applyUserUpdated({ id: 'bot', displayName, avatar: undefined });
    const loading = MyAgentsLoader.refresh({
      client: {
        fetchMyAgentsPage: async () => agents(undefined, agent('bot')),
        listDevices: async () => {
          rename('new');
          return [];
        },
      },
      myAgents,
      isStale: () => false,
    });
    await loading;
    expect([myAgents.get('bot')?.name, myAgents.guides[0]?.name]).toEqual(['new', 'new']);
    rename('newest');
    expect(myAgents.page?.agents[0]?.name).toBe('newest');
  });

  test('asks for no devices without guides, and drops what comes too late', async () => {
    expect(await load([])).toBe(0);
    expect(set).toHaveBeenCalledOnce();
    await load([], () => true);
    expect(set).toHaveBeenCalledOnce();
  });
});
