import { afterEach, expect, test, vi } from 'vitest';
import { KelvoApiError } from '../../core/kelvo_api_error';
import { json, standInServer } from '../testing/stand_in_server';
import { type KelvoRestClient, kelvoRestClient } from './kelvo_rest_client';
import { retryAfterOf } from './mission_api';

// Removes global stubs after each test, so none carries over into the next.
afterEach(() => vi.unstubAllGlobals());

type Call = (client: KelvoRestClient) => Promise<unknown>;

/**
 * Runs one call against a server that gives the same reply to every request. A rejection is
 * returned as the outcome instead of thrown, so a test can look at the error and at the requests
 * sent before it.
 */
async function exchange(call: Call, reply: unknown = {}) {
  const { verbs, sent } = standInServer(() => json(reply));
  const outcome = await call(kelvoRestClient(verbs)).catch((error: Error) => error);
  return { sent, outcome };
}

// Each row gives the expected method and url, the call, and the expected body; a row without a
// third item expects no body. The urls also fix the encoding: `a/1` becomes `a%2F1`, a space in a
// query becomes `+`, and of five `expand` ids three are sent, joined by an escaped comma.
test.each<[string, Call, unknown?]>([
  [
    'POST /api/agents',
    (client) => client.createAgent({ name: 'n', prompt: '', modelRef: 'm', thinkingLevel: 'off' }),
    { name: 'n', prompt: '', modelRef: 'm', thinkingLevel: 'off' },
  ],
  [
    'PATCH /api/agents/a%2F1',
    (client) => client.updateAgent('a/1', { allowedTools: [] }),
    { toolPolicy: { allowedTools: [] } },
  ],
  [
    'GET /api/skills/detail?dirName=a+b&level=machine',
    (client) => client.getSkillDetail({ dirName: 'a b', level: 'machine', agentId: '' }),
  ],
  [
    'POST /api/skills/uninstall',
    (client) => client.uninstallSkill({ dirName: 'd', level: 'agent', agentId: 'a' }),
    { dirName: 'd', level: 'agent', agentId: 'a' },
  ],
  ['GET /api/projects/p/home?dayStart=5', (client) => client.getProjectHome('p', 5)],
  [
    'GET /api/projects/p/coord-answers?since=5&forMe=1',
    (client) => client.getCoordAnswers('p', { since: 5, forMe: true }),
  ],
  [
    'GET /api/projects/p/coord-answers?missionId=m&cursor=c',
    (client) => client.getCoordAnswers('p', { forMe: false, missionId: 'm', cursor: 'c' }),
  ],
  ['GET /api/projects/p/events', (client) => client.pageProjectEvents('p', '')],
  [
    'GET /api/projects/p/task-lanes?view=list&alert=1&groupCursor=c',
    (client) => client.getTaskLanes('p', { view: 'list', alert: true, groupCursor: 'c' }),
  ],
  [
    'GET /api/projects/p/task-lanes?view=board&by=mission&expand=1%2C2%2C3',
    (client) =>
      client.getMissionBoard('p', {
        view: 'board',
        by: 'mission',
        expand: ['1', '2', '3', '4', '5'],
      }),
  ],
  [
    'GET /api/projects/p/task-lanes?view=board&by=mission',
    (client) => client.getMissionBoard('p', { view: 'board', by: 'mission', expand: [] }),
  ],
  [
    'POST /api/projects/p/tasks',
    (client) =>
      client.createProjectTask('p', {
        title: 't',
        content: '',
        blockedBy: [],
        holdAfterDone: false,
      }),
    { title: 't', content: '', blockedBy: [] },
  ],
  ['GET /api/tasks/t', (client) => client.getProjectTask('t')],
  ['GET /api/tasks/t?view=detail', (client) => client.getProjectTask('t', { detail: true })],
  [
    'PATCH /api/tasks/t',
    (client) => client.updateProjectTask('t', { parallel: null, limitMinutes: undefined }),
    { parallel: null },
  ],
  [
    'POST /api/tasks/t/reply-input',
    (client) => client.replyTaskInputWith('t', { optionIndex: 0, text: '  ' }),
    { optionIndex: 0 },
  ],
  [
    'POST /api/tasks/t/reply-input',
    (client) => client.replyTaskInputWith('t', { text: ' 好 ' }),
    { text: ' 好 ' },
  ],
  [
    'GET /api/projects/p/missions?view=page&section=closed',
    (client) => client.pageMissions('p', { closed: true }),
  ],
  ['GET /api/missions/m?view=lite&limit=100', (client) => client.getMissionPage('m')],
])('%s', async (line, call, body) => {
  // The outcome is ignored on purpose: the default reply `{}` lacks what many of these methods
  // need, so they may reject after the request has gone out.
  const { sent } = await exchange(call);
  // Comparing the whole list also proves that the call made exactly one request.
  expect(sent.map(({ method, url }) => `${method} ${url}`)).toEqual([line]);
  expect(sent[0]?.body).toEqual(body);
});

// The replies are wrong in different ways: an array, null or a string where an object is needed,
// or an object that lacks the required part, such as a note without its other fields.
test.each<[string, Call, unknown]>([
  ['档案响应格式异常', (client) => client.getAgentArchive('a'), []],
  ['模型档案响应格式异常', (client) => client.getAgent('a'), null],
  ['厂商响应格式异常', (client) => client.createProvider({ name: 'n' }), 'x'],
  ['厂商目录响应格式异常', (client) => client.fetchModelVendors(), []],
  [
    '技能详情响应格式异常',
    (client) => client.getSkillDetail({ dirName: 'd', level: 'machine' }),
    { detail: null },
  ],
  ['项目首屏响应格式异常', (client) => client.getProjectHome('p', 0), { me: {} }],
  ['项目响应格式异常', (client) => client.getProjectCard('p'), { projectId: 'p' }],
  ['任务响应格式异常', (client) => client.releaseHeldTask('t'), { releasedDownstream: [] }],
  [
    '补的话响应格式异常',
    (client) => client.addTaskNote({ taskId: 't', text: 'x', clientNoteId: 'c' }),
    { note: { text: 'x' } },
  ],
  ['Mission 详情响应格式异常', (client) => client.getMissionPage('m'), { tasks: [] }],
  ['Mission 响应格式异常', (client) => client.nudgeMissionWrapup('m'), { delivered: true }],
])('a reply without its main part fails: %s', async (error, call, reply) => {
  const { outcome } = await exchange(call, reply);
  expect(outcome).toBeInstanceOf(KelvoApiError);
  // Status 0 marks a failure found while reading the reply, although the server did answer.
  expect(outcome).toMatchObject({ status: 0, error });
});

// The last row is one byte over the limit: 5 × 1024 × 1024 is 5,242,880, and the package has
// 5,242,881.
test.each<[string, Call, unknown]>([
  [
    'an agent without changes',
    (client) => client.updateAgent('a', { name: undefined }),
    new RangeError('updateAgent 不发空 patch'),
  ],
  [
    'an answer that says nothing',
    (client) => client.replyTaskInputWith('t', { text: ' \n' }),
    new RangeError('回答要选一项或写一句'),
  ],
  ['no model', (client) => client.countAgentsUsingModels(new Set()), 0],
  [
    'a skill package above 5 MiB',
    (client) =>
      client.installSkill({ level: 'machine', zip: new Blob([new Uint8Array(5_242_881)]) }),
    new KelvoApiError({ status: 0, error: '技能包超过 5 MB，无法安装' }),
  ],
])('nothing is sent for %s', async (_, call, expected) => {
  const { sent, outcome } = await exchange(call);
  // Three rows expect an error, which `exchange` hands back as a value; the empty set of models
  // resolves to 0.
  expect(outcome).toEqual(expected);
  expect(sent).toEqual([]);
});

// Fallbacks for thin replies: the cancelled job's id comes from the argument, and `removed: 1` is
// not a boolean and so gives false. In the counting row two agents use `m`; the one without a
// model name does not match the empty string in the set.
test.each<[string, Call, unknown, unknown]>([
  ['cancelAgentCronJob', (client) => client.cancelAgentCronJob('a', 'j'), {}, 'j'],
  [
    'countAgentsUsingModels',
    (client) => client.countAgentsUsingModels(new Set(['m', ''])),
    { agents: [{ modelName: 'm' }, { modelName: 'n' }, {}, 4, { modelName: 'm' }] },
    2,
  ],
  ['removeProjectMember', (client) => client.removeProjectMember('p', 'm'), { removed: 1 }, false],
  ['fetchMissionCounts', (client) => client.fetchMissionCounts('m'), {}, undefined],
])('%s reads its reply', async (_, call, reply, expected) => {
  expect((await exchange(call, reply)).outcome).toBe(expected);
});

test('the vendor catalogue is read anew only when it has changed', async () => {
  // Answers 304 without a body when the client sends the etag `e1`, and a full catalogue with a
  // new etag otherwise.
  const { verbs, sent } = standInServer(({ headers }) =>
    headers.get('If-None-Match') === 'e1'
      ? new Response(null, { status: 304 })
      : json({ version: '2', vendors: [] }, 200, { etag: 'e2' }),
  );
  const client = kelvoRestClient(verbs);
  // Undefined tells the caller to keep the catalogue it already has.
  expect(await client.fetchModelVendors('e1')).toBeUndefined();
  expect(await client.fetchModelVendors('e0')).toMatchObject({
    catalog: { version: '2' },
    etag: 'e2',
  });
  expect(sent).toHaveLength(2);
});

const tooSoon = (details?: object) =>
  new KelvoApiError({
    status: 429,
    error: 'x',
    code: 'MISSION_NUDGE_TOO_SOON',
    details: { ...details },
  });

// A given wait loses its fraction, so 5000.7 becomes 5000, and a missing one becomes a minute.
// Without the code, even a 429 with `retryAfterMs` gives undefined.
test.each([
  [tooSoon({ retryAfterMs: 5000.7 }), 5000],
  [tooSoon(), 60_000],
  [new KelvoApiError({ status: 429, error: 'x', details: { retryAfterMs: 5 } }), undefined],
  [new Error('x'), undefined],
])('after %s the next reminder waits %s ms', (error, ms) => {
  expect(retryAfterOf(error)).toBe(ms);
});
