import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { AgentPresenceStatus } from '../../protocol/presence';
import {
  ClientPresenceHumanEnvelope,
  ClientPresenceUpdateEnvelope,
} from '../../protocol/server_envelopes';
import { SteadyReads } from '../link/steady_reads';
import { PresenceRepository } from './presence_repository';

let presence: PresenceRepository;
/** Each request as its kind and ids. */
let asked: string[][];
let agents: Map<string, AgentPresenceStatus>;
let humans: Map<string, string>;
/** What each request waits for. */
let gate: (() => Promise<void>) | undefined;
let told: string[];

const status = (values: Partial<AgentPresenceStatus>) =>
  AgentPresenceStatus.of({ state: 'online', ...values });
const work = (channelId: string, count = 1) => ({ channelId, kind: 'bash', count, startedAt: 1 });
const live = (agentId: string, values: Partial<AgentPresenceStatus>) =>
  presence.applyAgent(ClientPresenceUpdateEnvelope.of({ agentId, ...status(values) }));
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const numbered = (count: number) => Array.from({ length: count }, (_, i) => `a${i}`);
/** Holds the requests from now on; returns what lets them go. */
function shut(): () => void {
  let open = () => {};
  const opened = new Promise<void>((resolve) => {
    open = resolve;
  });
  gate = () => opened;
  return open;
}
/** Follows an agent and has its state read. */
const follow = async (agentId: string) => {
  presence.agentStatusOf(agentId);
  await pass(50);
  told = [];
};

beforeEach(() => {
  vi.useFakeTimers();
  asked = [];
  told = [];
  agents = new Map();
  humans = new Map();
  gate = undefined;
  presence = new PresenceRepository(
    {
      fetchPresenceSnapshot: async (ids) => {
        asked.push(['agents', ...ids]);
        await gate?.();
        return agents;
      },
      fetchHumanPresence: async (ids) => {
        asked.push(['humans', ...ids]);
        await gate?.();
        return humans;
      },
    },
    new SteadyReads(),
  );
  presence.idChanges.listen((id) => told.push(`id ${id}`));
  presence.batchChanges.listen((ids) => told.push(`batch ${[...ids]}`));
  presence.busyChannelChanges.listen((ids) => told.push(`channels ${[...ids].sort()}`));
});
afterEach(() => {
  vi.useRealTimers();
});

describe('what is read', () => {
  test('asking about somebody reads their state, once for all questions of a moment', async () => {
    await presence.onConnected();
    humans.set('ann', 'online');
    expect(presence.humanStateOf('ann')).toBe('offline');
    presence.humanStateOf('ann');
    presence.agentStatusOf('bot');
    await pass(50);
    expect(presence.humanStateOf('ann')).toBe('online');
    await pass(50);
    expect(asked).toEqual([
      ['agents', 'bot'],
      ['humans', 'ann'],
    ]);
  });

  test('many ids go in batches, one after the other', async () => {
    await presence.onConnected();
    for (const id of numbered(450)) presence.agentStatusOf(id);
    const open = shut();
    await pass(50);
    expect(asked).toHaveLength(1);
    open();
    await pass(0);
    expect(asked.map((request) => request.length - 1)).toEqual([200, 200, 50]);
  });

  test('without a connection nothing is sent; the next one reads the last wanted first', async () => {
    for (const id of numbered(300)) presence.agentStatusOf(id);
    await pass(1000);
    expect(asked).toEqual([]);
    await presence.onConnected();
    expect(asked).toHaveLength(1);
    expect(asked[0]?.slice(0, 3)).toEqual(['agents', 'a299', 'a298']);
    expect(asked[0]).toHaveLength(201);
  });

  test('in the background the batch on its way is the last', async () => {
    await presence.onConnected();
    for (const id of numbered(250)) presence.agentStatusOf(id);
    agents = new Map([['a0', status({ detail: 'here' })]]);
    gate = () => Promise.resolve();
    vi.advanceTimersByTime(50);
    presence.setBackground(true);
    await pass(1000);
    expect(asked).toHaveLength(1);
    expect(presence.agentStatusOf('a0')?.detail).toBe('here');
  });

  test('a failed batch is read again by itself', async () => {
    presence.agentStatusOf('bot');
    gate = () => Promise.reject(new Error('offline'));
    await presence.onConnected();
    gate = undefined;
    agents.set('bot', status({ detail: 'here' }));
    // Nobody asks a second time for what is on its way.
    presence.agentStatusOf('bot');
    await pass(1000);
    expect(asked).toHaveLength(2);
    expect(presence.agentStatusOf('bot')?.detail).toBe('here');
  });

  test.each([
    ['a new connection', () => void presence.onConnected()],
    ['a sign-out', () => presence.clearOnLogout()],
  ])('an answer from before %s changes nothing', async (_, happen) => {
    await presence.onConnected();
    agents.set('bot', status({ busyChannelIds: ['c'] }));
    const open = shut();
    presence.agentStatusOf('bot');
    await pass(50);
    gate = () => new Promise(() => {});
    happen();
    open();
    await pass(0);
    expect(told).toEqual([]);
    expect(presence.busyHereAgentsOf('c')).toEqual([]);
  });

  test('a live change is newer than the answer on its way', async () => {
    await presence.onConnected();
    agents.set('bot', status({ state: 'executing' }));
    humans.set('ann', 'online');
    const open = shut();
    presence.agentStatusOf('bot');
    presence.humanStateOf('ann');
    await pass(50);
    live('bot', { state: 'online' });
    presence.applyHuman(ClientPresenceHumanEnvelope.of({ userId: 'ann', state: 'offline' }));
    open();
    await pass(0);
    expect(presence.agentStatusOf('bot')?.state).toBe('online');
    expect(presence.humanStateOf('ann')).toBe('offline');
  });

  test('of 2,001 that were looked at, the one longest ago is forgotten', async () => {
    await presence.onConnected();
    agents.set('a0', status({})).set('a1', status({}));
    for (const id of numbered(2000)) presence.agentStatusOf(id);
    await pass(50);
    presence.agentStatusOf('a0');
    presence.agentStatusOf('one more');
    expect(presence.agentStatusOf('a0')).toBeDefined();
    expect(presence.agentStatusOf('a1')).toBeUndefined();
  });
});

describe('who works where', () => {
  test('is known of agents that nobody follows, without telling of their state', () => {
    live('zoe', { busyChannelIds: ['c', 'd'] });
    live('bot', { busyChannelIds: ['c'], backgroundWork: [work('e'), work('e')] });
    expect(presence.busyHereAgentsOf('c')).toEqual(['bot', 'zoe']);
    expect(presence.bgHereAgentsOf('e')).toEqual(['bot']);
    live('zoe', { busyChannelIds: ['d'] });
    live('bot', {});
    expect(presence.busyHereAgentsOf('c')).toEqual([]);
    expect(presence.bgHereAgentsOf('e')).toEqual([]);
    expect(told).toEqual(['channels c,d', 'channels c,e', 'channels c,d', 'channels c,e']);
  });

  test.each(['offline', 'disabled'])('an agent that is %s works nowhere', (state) => {
    live('bot', { state, busyChannelIds: ['c'], backgroundWork: [work('c')] });
    expect([presence.busyHereAgentsOf('c'), presence.bgHereAgentsOf('c')]).toEqual([[], []]);
  });

  test.each<[string, Partial<AgentPresenceStatus>, string[]]>([
    ['the same work', { backgroundWork: [work('c')] }, ['id bot']],
    ['more of it', { backgroundWork: [work('c', 2)] }, ['channels c', 'id bot']],
    ['other work', { backgroundWork: [work('d')] }, ['channels c,d', 'id bot']],
    [
      'the same of one gone offline',
      { state: 'offline', backgroundWork: [work('c')] },
      ['channels c', 'id bot'],
    ],
  ])('%s in the background', async (_, values, expected) => {
    await presence.onConnected();
    agents.set('bot', status({ backgroundWork: [work('c')] }));
    await follow('bot');
    live('bot', values);
    expect(told).toEqual(expected);
  });

  test('a snapshot that leaves an agent out ends its work', async () => {
    await presence.onConnected();
    agents.set('bot', status({ busyChannelIds: ['c'] }));
    await follow('bot');
    agents.clear();
    await presence.onConnected();
    expect(presence.agentStatusOf('bot')).toBeUndefined();
    expect(told).toEqual(['channels c', 'batch bot']);
  });

  test('a new connection forgets the work of those whom nobody follows', async () => {
    await presence.onConnected();
    agents.set('bot', status({ busyChannelIds: ['c'] }));
    await follow('bot');
    live('zoe', { busyChannelIds: ['c', 'd'] });
    void presence.onConnected();
    expect(presence.busyHereAgentsOf('c')).toEqual(['bot']);
    expect(told.at(-1)).toBe('channels c,d');
  });
});

test('live states of people count only for those who are followed', () => {
  const apply = (userId: string) =>
    presence.applyHuman(ClientPresenceHumanEnvelope.of({ userId, state: 'online' }));
  apply('ann');
  presence.humanStateOf('ann');
  expect(presence.humanStateOf('ann')).toBe('offline');
  apply('ann');
  expect(presence.humanStateOf('ann')).toBe('online');
  expect(told).toEqual(['id ann']);
});
