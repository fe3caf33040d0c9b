/*
 * Checks which project stands beside the list, and when its serial moves, on a real
 * `ProjectBeside` without rendering. Each test drives one instance through a sequence, so every
 * expectation rests on the calls before it.
 */
import { expect, test, vi } from 'vitest';
import { ProjectBeside } from './project_beside';

const project = (projectId: string) => ({ projectId, name: projectId });
const some = [project('a'), project('b')];

test('one of the listed projects always stands beside the list', () => {
  const beside = new ProjectBeside();
  const shown = () => beside.selected.value?.projectId;
  beside.keepAmong(some, { hasMore: false });
  expect(shown()).toBe('a');
  beside.select(project('b'));
  beside.keepAmong(some, { hasMore: false });
  expect(shown()).toBe('b');
  // It may be on a page that is yet to come.
  beside.keepAmong([project('a')], { hasMore: true });
  expect(shown()).toBe('b');
  beside.keepAmong([project('a')], { hasMore: false });
  expect(shown()).toBe('a');
  beside.keepAmong([], { hasMore: false });
  expect(shown()).toBeUndefined();
});

test('a project that is called for opens anew, a selected one stays as it is', () => {
  const beside = new ProjectBeside();
  const called = vi.fn();
  beside.called.listen(called);
  beside.select(project('a'));
  const first = beside.selected.value;
  beside.select(project('a'));
  expect(beside.selected.value).toBe(first);
  beside.call({ projectId: 'a', taskId: 't' });
  beside.call({ projectId: 'a', taskId: 't' });
  expect(called).toHaveBeenCalledTimes(2);
  // Serial 3 counts one effective `select` and two `call`s; the repeated `select` took no number.
  expect(beside.selected.value).toEqual({ projectId: 'a', taskId: 't', serial: 3 });
  beside.leavePlace();
  // The serial must survive, since another one would stand for a fresh page. `toEqual` disregards
  // the `name` that `leavePlace` writes as undefined.
  expect(beside.selected.value).toEqual({ projectId: 'a', serial: 3 });
});
