import { expect, test } from 'vitest';
import { ProjectTimeLedger } from '../../../../protocol/project_task_clock';
import { shareOf, taskRows } from './time_rows';

const basic = ['排队', '在干活', '等人回答', '卡住'];

test.each<[string, object, { inMission: boolean }, readonly string[]]>([
  ['nothing special', { rows: { coordinator: 0 } }, { inMission: false }, basic],
  [
    'a mission',
    { rows: {} },
    { inMission: true },
    ['排队', '在干活', '等人回答', '等总管', '卡住'],
  ],
  [
    'the coordinator is waited for',
    { rows: {}, live: 'coordinator' },
    { inMission: false },
    ['排队', '在干活', '等人回答', '等总管', '卡住'],
  ],
  [
    'what was measured, if only as nothing',
    { rows: { release: 5, resource: 0 } },
    { inMission: false },
    [...basic, '等资源', '等放行'],
  ],
])('times of a task: %s', (_, ledger, where, names) => {
  const rows = taskRows(ProjectTimeLedger.fromJson(ledger), '总管', where);
  expect(rows.map(({ name }) => name)).toEqual(names);
});

test('a short time can still be seen', () => {
  expect([shareOf(1000, 36_000_000), shareOf(0, 9), shareOf(9, 0), shareOf(9, 5)]).toEqual([
    0.02, 0, 0, 1,
  ]);
});
