/*
 * Runs the seeded world against a fake clock and checks what the timed lives do to it minute by
 * minute. The begin helper builds a fresh world, seeds it and starts the coordinator on it, and
 * tests then advance the clock and look at the same task and mission records, which change in
 * place. Waiting times count from stamps in the seed, so a step can fall due sooner after the
 * start than its full delay. The last test adds a computer that switches itself on and off.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { Task } from '../projects/records';
import { blockersOf } from '../projects/task_rules';
import { seedWorld } from '../seed/seed_world';
import { World } from '../world/world';
import { CoordinatorLife } from './coordinator_life';
import { HostLife } from './host_life';

const MINUTE = 60_000;

// The fake clock has to be in place before begin() runs, because the constructors start their
// intervals at once and the seeded times are compared with Date.now().
beforeEach(() => void vi.useFakeTimers({ now: 1_760_000_000_000 }));
afterEach(() => void vi.useRealTimers());

function begin() {
  const world = new World(() => {});
  seedWorld(world);
  new CoordinatorLife(world);
  const find = (title: string): Task => {
    const task = [...world.tasks.values()].find((one) => one.title === title);
    if (!task) throw new Error(`no ${title}`);
    return task;
  };
  const waiting = [...world.missions.values()].find(({ name }) => name === '到期提醒换通道');
  if (!waiting) throw new Error('no mission waits for its end');
  return { world, find, waiting };
}

it('answers one question, passes the next on and misses the third, all within ten minutes', () => {
  const { find } = begin();
  // Which question meets which fate depends on the order of the tasks in world.tasks, not on this
  // list. The third is passed on after more than five minutes, yet four suffice here, so its
  // seeded wait must already exceed one.
  const [answered, passedOn, missed] = [
    '核对续费页的价格',
    '补上续费协议的更新日期',
    '整理海外会员的续费规则',
  ].map(find);
  expect(answered?.question?.targetId).toBe('agent_paidan');
  vi.advanceTimersByTime(4 * MINUTE);
  expect(answered?.question).toBeUndefined();
  expect(answered?.coordinatorNote).toMatchObject({ kind: 'answered', text: '按页面上的日期设' });
  expect(answered?.events.at(-1)).toMatchObject({ routeKind: 'coordinator', targetId: 'usr_demo' });
  expect(passedOn?.question).toMatchObject({
    targetId: 'usr_demo',
    escalation: { by: 'coordinator', suggestion: 0 },
  });
  expect(missed?.question).toMatchObject({ targetId: 'usr_demo', escalation: { by: 'timeout' } });
});

it('looks at a task over its limit, and lets go on what it held back', () => {
  const { world, find } = begin();
  const late = find('压测续费接口');
  const held = find('权益文案定稿');
  const next = find('把新文案放上权益页');
  vi.advanceTimersByTime(MINUTE / 6);
  expect(late.coordinatorNote).toMatchObject({ kind: 'called' });
  vi.advanceTimersByTime(4 * MINUTE);
  // The base limit of 30 stays as it was, and the review adds 60, which gives 90.
  expect(late).toMatchObject({ limitMinutes: 90, limitBaseMinutes: 30 });
  expect(late.coordinatorNote).toMatchObject({ kind: 'reviewed', extendMinutes: 60 });
  expect(held.holdRelease).toMatchObject({ byId: 'agent_paidan' });
  expect(blockersOf(world, next)).toEqual([]);
});

it('wraps a mission up soon after the member asked for it, else in its own time', () => {
  const patient = begin();
  vi.advanceTimersByTime(3 * MINUTE);
  expect(patient.waiting.nudges).toMatchObject([{ byId: undefined }]);
  expect(patient.waiting.status).toBe('active');
  vi.advanceTimersByTime(4 * MINUTE);
  const { status, summary, name } = patient.waiting;
  expect([status, summary?.includes('迁移提醒模板')]).toEqual(['completed', true]);
  const report = patient.world.channels.get('ch_product')?.lastMessage;
  expect(report).toMatchObject({ senderId: 'agent_paidan', text: expect.stringContaining(name) });

  const hasty = begin();
  // A nudge with a byId counts as a member's wish. It has to be more than 20 seconds old, so with
  // a tick every 5 seconds the mission ends at 25, within the half minute.
  hasty.waiting.nudges.push({ at: Date.now(), byId: 'usr_demo' });
  vi.advanceTimersByTime(MINUTE / 2);
  expect(hasty.waiting.status).toBe('completed');
});

it("a computer comes back and goes away again, and its agent's task with it", () => {
  const { world, find } = begin();
  new HostLife(world, 'dev_laptop');
  const task = find('巡检夜间任务');
  const works = () => task.workingSince !== undefined;
  expect(works()).toBe(false);
  vi.advanceTimersByTime(3 * MINUTE);
  expect(works()).toBe(true);
  // The computer switches every 2.5 minutes: on at 2:30, off again at 5:00. This step ends at
  // 5:30, after the second switch.
  vi.advanceTimersByTime(2.5 * MINUTE);
  expect(works()).toBe(false);
  expect(task.workedMs).toBeGreaterThan(7 * MINUTE);
});
