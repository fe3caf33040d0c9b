/*
 * Mounts the real mission card in a browser page and checks what moves when its payload changes.
 * Each test starts from version 1 through showCard, pushes further payloads with update, and reads
 * the running animations of a row to tell a glide from another change. The counts store is real
 * too, but its loader is replaced by fixed numbers. A test has to play out the animations of one
 * step before it judges the next, or the old ones would be counted again.
 */
import { beforeEach, expect, test } from 'vitest';
import { ValueNotifier } from '../../../core/notifier';
import { override, ProviderContainer } from '../../../core/providers';
import { useValue } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import { MissionCardCounts } from '../../../data/projects/mission_card_counts';
import { playOut, stopTime } from '../../../motion/test_time';
import { ProjectTaskCounts } from '../../../protocol/project_task_counts';
import { showOverlayApp } from '../../../widgets/overlays/overlay_test_app';
import { messageVm } from '../rows/sample_rows';
import { ChatMissionCard } from './chat_mission_card';

beforeEach(stopTime);

type Task = Readonly<Record<string, unknown>>;

/**
 * Leaves the status out unless `more` gives one; being spread last, `more` can also replace the id
 * or the title.
 */
const task = (id: string, more: Task = {}): Task => ({ taskId: id, title: `任务${id}`, ...more });
const queued = { status: 'queued', queueReason: 'busy' };

async function showCard(tasks: readonly Task[], more: object = {}) {
  // Each call builds a new payload object, which useMissionChanges needs: it compares payloads by
  // identity.
  const payload = (version: number, tasks: readonly Task[]) =>
    messageVm({
      id: 'm',
      msgType: 'missionCard',
      cardPayload: { missionId: 'x', name: '清理', version, tasks, ...more },
    });
  const vm = new ValueNotifier(payload(1, tasks));
  const counts = new MissionCardCounts(async () => ProjectTaskCounts.of({ todo: 15, done: 5 }));
  const container = new ProviderContainer([
    override(DataProviders.authBootstrap, undefined),
    override(DataProviders.missionCardCounts, counts),
  ]);
  // Reads the notifier inside a component, so that a new value renders the mounted card again. A
  // fresh mount would forget the version seen before and show no changes.
  function Card() {
    return <ChatMissionCard vm={useValue(vm)} />;
  }
  const { screen } = await showOverlayApp(<Card />, container);
  const update = async (version: number, tasks: readonly Task[]) => {
    vm.value = payload(version, tasks);
    // Gives React a turn to render the new value before the test looks at the rows.
    await new Promise((resolve) => setTimeout(resolve));
  };
  const rowOf = (id: string) => screen.getByTestId(`mission-card-row-${id}`).element();
  return { screen, update, rowOf };
}

const moves = (row: Element) =>
  row.getAnimations({ subtree: true }).flatMap((animation) => {
    // The cast is needed because `effect` is typed as a plain AnimationEffect, which has no
    // getKeyframes.
    const frames = (animation.effect as KeyframeEffect).getKeyframes();
    return frames[0]?.translate && frames[0].translate !== 'none' ? 'glides' : 'changes';
  });

test('a newer version moves what it changed, and only that', async () => {
  const { update, rowOf } = await showCard([task('a'), task('b', { status: 'in_progress' })]);
  expect(moves(rowOf('b'))).not.toContain('glides');
  await update(2, [task('a'), task('b', { status: 'done' })]);
  expect(moves(rowOf('a'))).toEqual([]);
  // One for the flash over the row and one for the pop of its status pill.
  expect(moves(rowOf('b'))).toEqual(['changes', 'changes']);
  playOut(rowOf('b'));
  // Still version 2, so the change to task a is drawn but not announced: the remembered changes go
  // on naming b alone.
  await update(2, [task('a', { status: 'done' }), task('b', { status: 'done' })]);
  expect(moves(rowOf('a'))).toEqual([]);
});

test('a note that comes or has left lets the tasks below it glide', async () => {
  const { screen, update, rowOf } = await showCard([task('a'), task('b')]);
  // A locator searches when it is used, so it can be made before the note exists.
  const note = screen.getByText('等手上的单做完');
  const top = rowOf('b').getBoundingClientRect().top;
  // The note adds an entry between a and b in the order of the list, and that is what makes b
  // glide.
  await update(2, [task('a', queued), task('b')]);
  expect(moves(rowOf('b'))).toEqual(['glides']);
  playOut(rowOf('b'));
  expect(rowOf('b').getBoundingClientRect().top).toBeGreaterThan(top);
  await update(3, [task('a'), task('b')]);
  // The reason is gone, but the note keeps its place until it has left, so b must not move yet.
  expect(moves(rowOf('b'))).toEqual([]);
  playOut(rowOf('a'));
  await expect.poll(() => note.elements()).toEqual([]);
  expect(moves(rowOf('b'))).toEqual(['glides']);
});

test('a card without all tasks asks for the numbers, and says how many are missing', async () => {
  // One task of 20 makes the card partial. The bar then takes 5 of 15 + 5 from the store, and 20 -
  // 1 = 19 tasks are reported as not shown.
  const { screen } = await showCard([task('a', { status: 'done' })], { taskTotal: 20 });
  await expect.element(screen.getByText('5/20 完成')).toBeVisible();
  await expect
    .element(screen.getByTestId('mission-card-view-all'))
    .toHaveTextContent('还有 19 项 · 查看全部');
});
