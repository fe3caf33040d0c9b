/*
 * Checks the sentence that a row speaks and the initial on a tile, with tables of inputs and
 * expected texts.
 */
import { expect, test } from 'vitest';
import { ProjectView } from '../../../protocol/project';
import { initialOf } from '../marks/project_initial';
import { countsOf, spokenRow } from './project_row_texts';

const sub = '个人项目 · 3 成员';

// In the second case the total is 1 + 2 + 4 + 1 = 8, without the 9 cancelled. In the third the 7
// queued are not spoken but still count, and 12.5% rounds to 13.
test.each<[string, Record<string, unknown>, string]>([
  ['no counts', { waitingMe: 3 }, '发布，个人项目 · 3 成员'],
  [
    'a queue',
    { taskCounts: { inProgress: 1, queued: 2, done: 4, todo: 1, cancelled: 9 } },
    '发布，个人项目 · 3 成员，进行中 1，排队 2，已完成 4 / 8（50%）',
  ],
  [
    'a question, which hides the queue',
    { waitingMe: 2, taskCounts: { queued: 7, done: 1, alert: 1 } },
    '发布，个人项目 · 3 成员，等你回答 2，异常 1，已完成 1 / 8（13%）',
  ],
])('a row with %s in one sentence', (_, fields, sentence) => {
  const project = ProjectView.fromJson({ projectId: 'p', name: '发布', ...fields });
  expect(spokenRow(project.name, sub, countsOf(project))).toBe(sentence);
});

// Only a to z become capitals, so é stays as it is.
test.each([
  ['  alpha', 'A'],
  ['「项目」', '项'],
  ['3D 打印', '3'],
  ['émile', 'é'],
  ['𠮷野', '𠮷'],
  ['——', ''],
])('the tile of "%s" shows "%s"', (name, initial) => {
  expect(initialOf(name)).toBe(initial);
});
