import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { seededRandom } from '../../../core/testing/seeded_random';
import type { ProjectLaneQuery } from '../../../protocol/project_lane';
import type { ProjectTaskView } from '../../../protocol/project_task';
import { SimulatedProject } from '../../testing/simulated_project';
import { compareRows } from './lane_order';
import { type ProjectLaneRows, taskLanes } from './lane_state';

/** Another first seed, or more runs, look where the usual ones do not; a failure names its seed. */
const firstSeed = Number(process.env.LANES_SEED ?? 1);
const runs = Number(process.env.LANES_RUNS ?? 30);
const stepsOfRun = Number(process.env.LANES_STEPS ?? 200);

const looks: readonly ProjectLaneQuery[] = [
  { view: 'board', by: 'mission' },
  { view: 'board' },
  { view: 'board', status: 'done' },
  { view: 'list' },
  { view: 'group' },
  { view: 'group', status: 'done' },
];
const statuses = ['todo', 'queued', 'in_progress', 'done', 'cancelled'];

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

class Run {
  readonly project = new SimulatedProject();
  readonly log: string[] = [];
  readonly #random: () => number;
  #stop: (() => void) | undefined;

  constructor(seed: number) {
    this.#random = seededRandom(seed);
    for (let i = 0; i < 60; i++) this.#add();
    this.project.events = [];
    this.#open();
  }

  get lanes() {
    return this.project.projects.lanesOf(this.project.id);
  }

  /** Each with its weight. */
  readonly #steps: readonly [string, number, () => void][] = [
    ['change', 6, () => this.#withTask((id) => this.project.change(id, this.#fields()))],
    ['add', 1, () => this.#add()],
    ['remove', 0.5, () => this.#withTask((id) => this.project.remove(id))],
    ['host', 0.7, () => this.project.toggleHost(this.#pick(this.project.hosts))],
    ['write', 3, () => this.#write()],
    ['deliver', 12, () => this.project.events.shift()?.()],
    ['serve', 10, () => this.#withRequest((request) => this.project.serve(request))],
    ['reply', 10, () => this.#withRequest((request) => this.project.reply(request))],
    ['fail', 0.7, () => this.#withRequest((request) => this.project.fail(request))],
    ['show', 1.5, () => this.lanes.show(this.#pick(looks))],
    ['more', 3, () => this.#more()],
    ['mission', 2, () => this.#foldMission()],
    [
      'link',
      0.7,
      () => (this.project.online ? this.project.disconnect() : this.project.reconnect()),
    ],
    ['sign out', 0.2, () => this.#signOut()],
    ['wait', 2, () => void vi.advanceTimersByTime(this.#random() * 1000)],
  ];

  step(): void {
    const total = this.#steps.reduce((sum, [, weight]) => sum + weight, 0);
    let at = this.#random() * total;
    for (const [name, weight, step] of this.#steps) {
      at -= weight;
      if (at >= 0) continue;
      this.log.push(name);
      step();
      return;
    }
  }

  /** What must hold at any moment. */
  check(): void {
    const ids = this.#visible.flatMap(({ rows }) => rows.map(({ taskId }) => taskId));
    expect(ids.filter((id, i) => ids.indexOf(id) !== i)).toEqual([]);
  }

  /** Once all is delivered and read, the project shows what the server has, as far as it was loaded. */
  async checkAtRest(): Promise<void> {
    const { project, lanes } = this;
    if (!project.online) project.reconnect();
    await this.#calm();
    const { shown } = lanes;
    if (!shown) throw new Error('nothing is shown');
    expect([shown.loaded, shown.error]).toEqual([true, undefined]);
    const isAway = (state: Pick<typeof shown, 'stalledHosts'>) =>
      project.hosts.map((host) =>
        state.stalledHosts.some(({ agentIds }) => agentIds.some((id) => host.includes(id))),
      );
    expect(isAway(shown)).toEqual(isAway(project));

    for (const lane of this.#visible) {
      expect([lane.id, facts(lane.rows)]).toEqual([lane.id, facts(this.#loadedOf(lane))]);
    }
    for (const { assigneeId, counts } of shown.groups) {
      const own = project.tasks.filter((task) => task.assigneeId === assigneeId);
      expect(counts).toMatchObject(project.countsOf(own));
    }
    for (const { head, lanes: open } of shown.missionLanes) {
      const own = project.tasks.filter(({ missionId }) => missionId === head.missionId);
      expect(head.counts).toMatchObject(project.countsOf(own));
      if (lanes.folds.isOpen(head.missionId)) expect(open.length).toBe(4);
    }
    const { rows } = lanes.needsMe;
    if (rows) expect(facts(rows.rows)).toEqual(facts(this.#loadedOf(rows)));
    const home = project.projects.cachedHome(project.id);
    expect(home?.counts).toMatchObject(project.countsOf(project.tasks));
    expect(project.projects.people.profileOf('a1')?.name).toBe(`a1 for ${project.member}`);
  }

  dispose(): void {
    this.project.projects.dispose();
    this.project.news.clearOnLogout();
  }

  get #visible(): readonly ProjectLaneRows[] {
    const { shown, folds } = this.lanes;
    const isFolded = (id = 'none') => id !== 'none' && !folds.isOpen(id);
    return shown ? taskLanes(shown).filter(({ missionId }) => !isFolded(missionId)) : [];
  }

  /** What the member has made or moved may stand ahead of its page. */
  #loadedOf({ key, assignee, missionId, cursor, end, opened, rows }: ProjectLaneRows) {
    if (!opened) return [];
    const all = this.project.laneOf(key, { assignee, missionId });
    const shown = new Set(rows.map(({ taskId }) => taskId));
    const isLoaded = (task: ProjectTaskView) => !cursor || !end || compareRows(key, task, end) <= 0;
    return all.filter((task) => isLoaded(task) || shown.has(task.taskId));
  }

  async #calm(): Promise<void> {
    for (let quiet = 0; quiet < 12; quiet++) {
      while (this.project.events.length > 0) this.project.events.shift()?.();
      for (const request of [...this.project.requests]) {
        quiet = 0;
        this.project.serve(request);
        this.project.reply(request);
      }
      await vi.advanceTimersByTimeAsync(500);
    }
  }

  #open(): void {
    const { project, lanes } = this;
    this.#stop = project.projects.watchHome(project.id, { onValue: () => {} });
    lanes.attach();
    lanes.show(this.#pick(looks));
  }

  #signOut(): void {
    this.#stop?.();
    this.project.signOut();
    this.#open();
  }

  #pick<T>(list: readonly T[]): T {
    return list[Math.floor(this.#random() * list.length)] as T;
  }

  #fields(): Partial<ProjectTaskView> {
    const { missions, assignees } = this.project;
    const status = this.#pick(statuses);
    return {
      status,
      waitingInput: status === 'in_progress' && this.#random() < 0.4,
      ...(this.#random() < 0.1 && { assigneeId: this.#pick(assignees) }),
      ...(this.#random() < 0.05 && { missionId: this.#pick([...missions, undefined]) }),
    };
  }

  #add(): void {
    const { missions, assignees } = this.project;
    const missionId = this.#pick([...missions, undefined, undefined]);
    this.project.add({ ...this.#fields(), missionId, assigneeId: this.#pick(assignees) });
  }

  #withTask(change: (taskId: string) => void): void {
    const task = this.#pick(this.project.tasks);
    if (task) change(task.taskId);
  }

  #withRequest(work: (request: SimulatedProject['requests'][number]) => void): void {
    const request = this.#pick(this.project.requests);
    if (request) work(request);
  }

  #write(): void {
    const { shown } = this.lanes;
    const task = this.#pick(shown ? taskLanes(shown).flatMap(({ rows }) => rows) : []);
    if (!task) return;
    const change = this.#fields() as Parameters<
      SimulatedProject['projects']['updateProjectTask']
    >[1];
    this.project.projects.updateProjectTask(task.taskId, change).catch(() => {});
  }

  #more(): void {
    const { shown, pages, needsMe } = this.lanes;
    const lane = this.#pick(shown ? taskLanes(shown) : []);
    const loads = [
      () => lane && pages.more(lane),
      () => lane && pages.more(lane),
      () => pages.moreGroups(),
      () => pages.moreMissionHeads(),
      () => needsMe.more(),
    ];
    void this.#pick(loads)();
  }

  #foldMission(): void {
    const { folds } = this.lanes;
    const id = this.#pick(this.project.missions);
    folds.put(id, !folds.isOpen(id));
  }
}

const facts = (rows: readonly ProjectTaskView[]) =>
  rows.map(({ taskId, title, status }) => `${taskId} ${status} ${title}`);

test('whatever comes in whatever order, a board shows what the server has', async () => {
  for (let seed = firstSeed; seed < firstSeed + runs; seed++) {
    const run = new Run(seed);
    let step = 0;
    try {
      for (; step < stepsOfRun; step++) {
        run.step();
        await vi.advanceTimersByTimeAsync(0);
        run.check();
        if (step % 50 === 49) await run.checkAtRest();
      }
    } catch (error) {
      console.error(
        `LANES_SEED=${seed} fails at step ${step} on ${JSON.stringify(run.lanes.shown?.query)}: ${run.log.slice(-25).join(', ')}`,
      );
      throw error;
    } finally {
      run.dispose();
    }
  }
}, 600_000);
