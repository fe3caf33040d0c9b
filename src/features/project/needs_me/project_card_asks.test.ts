/*
 * Checks what cardAskOf returns for a waiting task, and who gets its take-over action. Small
 * builders make a task that waits and a viewer without special rights, and a case overrides just
 * the fields it is about. The table covers questions to people; the last test covers a question
 * that the coordinator holds.
 */
import { expect, test, vi } from 'vitest';
import { ProjectTaskInputRouteLite } from '../../../protocol/project_task_input';
import { sampleNameOf, sampleTask } from '../cards/sample_tasks';
import { type CardAskFacts, cardAskOf } from './project_card_asks';

const asking = (task: Parameters<typeof sampleTask>[0] = {}) =>
  sampleTask({
    status: 'in_progress',
    waitingInput: true,
    waitingSince: 5,
    questionPreview: '用哪种\n蓝色？',
    clock: { workedMs: 7 },
    ...task,
  });
const facts = (more: Partial<CardAskFacts> = {}): CardAskFacts => ({
  myId: 'usr_me',
  govern: false,
  isMyAgent: () => false,
  nameOf: sampleNameOf,
  onTakeOver: () => {},
  ...more,
});
/**
 * The line break in the preview comes out as one space; askedSince is the waitingSince of 5, as no
 * route with an escalation time is set.
 */
const told = { highlight: false, question: '用哪种 蓝色？', askedSince: 5, workedMs: 7 };

test.each([
  ['the member', { waitingTargetId: 'usr_me' }, { word: '等你回答', highlight: true }],
  ['anybody', {}, { word: '等人回答', highlight: true }],
  ['somebody else', { waitingTargetId: 'usr_lin' }, { word: '等林见回答', ...told }],
  [
    'somebody else, in words that nobody knows',
    { waitingTargetId: 'usr_lin', questionPreview: undefined },
    { word: '等林见回答', highlight: false },
  ],
])('a card with a question to %s', (_, task, ask) => {
  // toEqual passes over keys that are undefined, so an onTakeOver of undefined doesn't fail a
  // case.
  expect(cardAskOf(asking(task), facts())).toEqual(ask);
});

test('who may answer for the people that a question is for may answer for the coordinator', () => {
  const task = { inputStage: 'coordinator', waitingTargetId: 'agent_che' };
  const lite = ProjectTaskInputRouteLite.of({ humanTargetId: 'usr_me' });
  const mayTakeOver = (more: Parameters<typeof sampleTask>[0], who?: Partial<CardAskFacts>) =>
    cardAskOf(asking({ ...task, ...more }), facts(who))?.onTakeOver !== undefined;
  expect(mayTakeOver({})).toBe(false);
  expect(mayTakeOver({}, { govern: true })).toBe(true);
  // This has to be the assignee of the sample task, as canTakeOver asks isMyAgent about nobody
  // else.
  expect(mayTakeOver({}, { isMyAgent: (id) => id === 'agent_aqi' })).toBe(true);
  expect(mayTakeOver({ creatorId: 'usr_me' })).toBe(true);
  expect(mayTakeOver({ inputRouteLite: lite })).toBe(true);
  // The route knows better than who created the task.
  const others = ProjectTaskInputRouteLite.of({ humanTargetId: 'usr_lin' });
  expect(mayTakeOver({ creatorId: 'usr_me', inputRouteLite: others })).toBe(false);

  const onTakeOver = vi.fn();
  cardAskOf(asking(task), facts({ govern: true, onTakeOver }))?.onTakeOver?.();
  // The id is the one that sampleTask gives by default, since asking sets none.
  expect(onTakeOver).toHaveBeenCalledWith('t');
});
