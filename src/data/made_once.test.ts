/*
 * Checks against a running server that a making whose answer got lost is neither repeated nor
 * mistaken for an older or foreign thing of the same name. `makings` wraps each kind in the same
 * few methods, so that one test runs over several kinds. Faults set on the server lose, cut or
 * hold single calls, and counts are taken from the server's own world. The server lives for the
 * whole file and keeps what tests made, which is why they use different names, while `stored` and
 * the faults start afresh.
 */
import {
  afterAll,
  afterEach,
  beforeAll,
  beforeEach,
  expect,
  onTestFinished,
  test,
  vi,
} from 'vitest';
import { newTask } from '../../server/projects/task_changes';
import { tellTask } from '../../server/projects/telling';
import { type RunningServer, startServer } from '../../server/start_server';
import { MemoryKeyValueStorage } from '../platform/key_value_storage';
import { ClientProjectChangedEnvelope } from '../protocol/server_envelopes';
import { NewAgents } from './agents/new_agents';
import { type KelvoRestClient, kelvoRestClient } from './api/kelvo_rest_client';
import { RestVerbs } from './api/rest_verbs';
import { SteadyReads } from './link/steady_reads';
import { OwnProviders } from './models/own_providers';
import { MyAgents } from './people/my_agents';
import * as MyAgentsLoader from './people/my_agents_loader';
import { ProjectNews } from './projects/project_news';
import { ProjectRepository } from './projects/project_repository';
import { testKeptEdits } from './testing/test_kept_edits';

/** One kind of thing that members make, each by its name. */
interface Making {
  /** The calls that make it, and that list what is there. */
  readonly calls: readonly [make: string, list: string];
  make(name: string): Promise<unknown>;
  /** On another device. */
  makeElsewhere(name: string): Promise<unknown>;
  /** Somebody else makes it, for this member to see. */
  colleagueMakes?(name: string): void;
  /** What this device knows of it. */
  read(): Promise<unknown>;
  names(): readonly string[];
}

const me = 'usr_demo';
const colleague = 'usr_demo2';
let server: RunningServer;
let client: KelvoRestClient;

beforeAll(async () => {
  server = await startServer({ port: 0, pace: 0, life: false });
  const { token } = server.signIn.open('demo', 'demo1234');
  client = kelvoRestClient(
    new RestVerbs({ server: server.url, readToken: () => token, onUnauthorized() {} }),
  );
});
// A fault that no call used up would otherwise hit the next test.
afterEach(() => server.faults.clear());
afterAll(() => server.close());

/** What the device keeps for its next page. */
let stored: Map<string, string>;
beforeEach(() => {
  stored = new Map();
});

/**
 * One page's worth of project code. Calling it twice in a test gives a second page with fresh
 * reads, news and storage, which shares `stored` and the server with the first.
 */
function projects() {
  const reads = new SteadyReads();
  const channels = { refreshBoundRow: vi.fn(), refreshRowsOfProject: vi.fn() };
  const news = new ProjectNews({ client, channels, reads });
  // Replaces the server's push, so `project.changed` reaches the news directly, without a live
  // link, and other kinds go nowhere. A second page takes the pushes over from the first.
  vi.spyOn(server.world, 'push').mockImplementation((_, kind, body) => {
    if (kind === 'project.changed') {
      news.applyProjectChanged(ClientProjectChangedEnvelope.fromJson(body));
    }
  });
  const storage = new MemoryKeyValueStorage();
  const kept = testKeptEdits(stored);
  const repository = new ProjectRepository({
    client,
    news,
    reads,
    storage,
    kept,
    memberId: () => me,
  });
  onTestFinished(() => {
    repository.dispose();
    news.clearOnLogout();
  });
  return repository;
}

/**
 * Functions rather than ready objects: the keys name the tests before `server` is set, and
 * `onTestFinished` works only inside a running test.
 */
const makings: Readonly<Record<string, () => Making>> = {
  task() {
    const { world } = server;
    const projectId = [...world.projects.values()].find((one) => one.members.has(me))?.id ?? '';
    const repository = projects();
    const draftOf = (title: string) => ({ title, content: '照旧' });
    return {
      calls: ['POST /api/projects/:projectId/tasks', 'GET /api/projects/:projectId/events'],
      make: (name) => repository.createProjectTask(projectId, draftOf(name)),
      makeElsewhere: (name) => client.createProjectTask(projectId, draftOf(name)),
      colleagueMakes: (name) => {
        const task = newTask(world, { projectId, creatorId: colleague, ...draftOf(name) });
        tellTask(world, task, colleague, 'created');
      },
      read: () => new Promise((onValue) => repository.watchHome(projectId, { onValue })),
      names: () => [...world.tasks.values()].map(({ title }) => title),
    };
  },
  project() {
    const repository = projects();
    const draftOf = (name: string) => ({ name, background: '照旧' });
    return {
      calls: ['POST /api/projects', 'GET /api/projects'],
      make: (name) => repository.createProject(draftOf(name)),
      makeElsewhere: (name) => client.createProject(draftOf(name)),
      colleagueMakes: (name) => {
        const { projects } = server.world;
        const [old] = [...projects.values()].filter(({ members }) => members.has(me));
        // The member belongs to it as a plain `member`, and it is created now, so its age does not
        // set it apart from what the member makes.
        const members = new Map([[me, { role: 'member' as const, joinedAt: 0 }]]);
        const own = { ...draftOf(name), orgId: undefined, createdAt: Date.now() };
        if (old) projects.set('other', { ...old, ...own, id: 'other', members });
      },
      read: () => repository.projectList.refresh(),
      names: () => [...server.world.projects.values()].map(({ name }) => name),
    };
  },
  agent() {
    const myAgents = new MyAgents();
    const agents = new NewAgents({ client, myAgents, kept: testKeptEdits(stored) });
    const draftOf = (name: string) => ({
      name,
      prompt: '照旧',
      modelRef: 'm',
      thinkingLevel: 'off',
    });
    return {
      calls: ['POST /api/agents', 'GET /api/agents/mine'],
      make: (name) => agents.make(draftOf(name)),
      makeElsewhere: (name) => client.createAgent(draftOf(name)),
      read: () => MyAgentsLoader.refresh({ client, myAgents, isStale: () => false }),
      names: () => [...server.world.agents.keys()].map((id) => server.world.user(id).name),
    };
  },
  provider() {
    const own = new OwnProviders(client, new SteadyReads(), testKeptEdits(stored));
    const draftOf = (name: string) => ({
      name,
      baseUrl: 'https://a.example',
      apiKey: 'sk-secret-4321',
    });
    return {
      calls: ['POST /api/providers', 'GET /api/providers'],
      make: (name) => own.save(draftOf(name)),
      makeElsewhere: (name) => client.createProvider(draftOf(name)),
      read: () => own.list.refresh(),
      names: () => [...server.world.providers.values()].map(({ name }) => name),
    };
  },
  model() {
    const own = new OwnProviders(client, new SteadyReads(), testKeptEdits(stored));
    const provider = [...server.world.providers.values()].find(({ ownerId }) => ownerId === me);
    const id = provider?.id ?? '';
    return {
      calls: ['POST /api/providers/:providerId/models', 'GET /api/providers'],
      make: (modelId) => own.saveModel(id, { modelId, apiKey: 'sk-own-4321' }),
      makeElsewhere: (modelId) => client.createProviderModel(id, { modelId }),
      read: () => own.list.refresh(),
      names: () => [...(provider?.models.values() ?? [])].map((one) => `${one.settings.modelId}`),
    };
  },
};

test.each(Object.keys(makings))(
  'a %s is made once, though the answer is lost, and is no older twin',
  async (kind) => {
    const { faults } = server;
    const making = makings[kind]?.() ?? expect.fail();
    const [make, list] = making.calls;
    const countOf = (name: string) => making.names().filter((one) => one === name).length;

    // An older twin that this device knows. The cut call makes nothing, so taking the twin for its
    // result would be wrong: the first try has to fail and the second has to make a thing, 1 + 1 =
    // 2.
    await making.makeElsewhere('周报');
    await making.read();
    faults.cut(make, 1);
    await expect(making.make('周报')).rejects.toMatchObject({ status: 0 });
    await making.make('周报');
    expect(countOf('周报')).toBe(2);

    // Here the thing is made but its answer is lost, and the look that follows fails with the 503.
    // The doubt stays kept, so the next `make` looks first, finds the thing and sends nothing: the
    // count stays 1.
    faults.lose(make, 1);
    faults.fail(list, 503, {}, 1);
    await expect(making.make('月报')).rejects.toMatchObject({ status: 0 });
    await making.make('月报');
    expect(countOf('月报')).toBe(1);
    // Another one is wanted.
    faults.lose(make, 1);
    // The doubt was settled above, so this is a new wish. Its answer is lost too, but the list
    // works now, and the look passes over the id already handed out and finds the second one.
    await making.make('月报');
    expect(countOf('月报')).toBe(2);
  },
);

test.each(Object.keys(makings))(
  'a %s whose answer was lost with the page is not made again by the next one',
  async (kind) => {
    const making = makings[kind]?.() ?? expect.fail();
    const [make] = making.calls;
    // Without a read there may be nothing to tell old from new, and then no doubt would be kept.
    await making.read();
    // The page goes while the answer is on its way.
    server.faults.hold(make, 1);
    void making.make('季报');
    await expect.poll(() => making.names()).toContain('季报');
    // Both keys used above end in 4321; neither the names nor the values kept for the next page
    // may contain them.
    expect(JSON.stringify([...stored])).not.toContain('4321');

    // The next page: a fresh instance remembers no ids and has just the doubt in `stored` to go
    // by.
    const next = makings[kind]?.() ?? expect.fail();
    await next.read();
    await next.make('季报');
    expect(next.names().filter((one) => one === '季报')).toHaveLength(1);
    expect(stored.size).toBe(0);
  },
);

test('a task that was cancelled or vanished meanwhile is made anew', async () => {
  const making = makings.task?.() ?? expect.fail();
  const [make, list] = making.calls;
  const { tasks } = server.world;
  const made = () => [...tasks.values()].filter(({ title }) => title === '简报');
  await making.read();
  for (const end of ['cancel', 'delete']) {
    server.faults.lose(make, 1);
    // Cuts the look as well, so the first `make` fails and the doubt lives on to the second.
    server.faults.cut(list, 1);
    await expect(making.make('简报')).rejects.toMatchObject({ status: 0 });
    // The tasks of the round before are all cancelled, so the one left is the task whose answer
    // was lost.
    const [task] = made().filter(({ status }) => status !== 'cancelled');
    if (end === 'delete') tasks.delete(task?.taskId ?? '');
    else if (task) task.status = 'cancelled';
    // Counted after the task ended. In the first round the cancelled one still counts, so 1
    // becomes 2; in the second the deleted one is gone, so 2 becomes 3.
    const before = made().length;
    await making.make('简报');
    expect(made()).toHaveLength(before + 1);
    for (const one of made()) one.status = 'cancelled';
  }
});

test.each(['task', 'project'])(
  'a %s that a colleague makes meanwhile is another one',
  async (kind) => {
    const making = makings[kind]?.() ?? expect.fail();
    await making.read();
    server.faults.cut(making.calls[0], 1);
    // Not awaited, so the colleague's twin is made while the member's own call is failing. Handing
    // back that twin would resolve the promise; the failure shows that it was told apart.
    const made = making.make('年报');
    making.colleagueMakes?.('年报');
    await expect(made).rejects.toMatchObject({ status: 0 });
  },
);
