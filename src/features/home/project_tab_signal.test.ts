/*
 * Follows one signal through changes of its two sources, reading label and glow together after
 * each.
 */
import { expect, test } from 'vitest';
import { ValueNotifier } from '../../core/notifier';
import { ProjectTabSignal } from './project_tab_signal';

test('the projects tab speaks of waiting questions first, and glows only without them', () => {
  const projects = { running: new ValueNotifier(false), waitingMe: new ValueNotifier(0) };
  const tab = new ProjectTabSignal(projects);
  const says = () => [tab.value, tab.glow.value];
  expect(says()).toEqual(['项目', false]);
  projects.running.value = true;
  expect(says()).toEqual(['项目，有任务进行中', true]);
  // The task still runs here, so the count has to displace both its label and the glow.
  projects.waitingMe.value = 120;
  expect(says()).toEqual(['项目，120 件等你回答', false]);
  projects.waitingMe.value = 0;
  expect(says()).toEqual(['项目，有任务进行中', true]);
});
