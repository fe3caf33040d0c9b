/*
 * Checks how eventsOf joins a newest-first page to the oldest-first events already known, and
 * whose cursor it returns.
 */
import { expect, test } from 'vitest';
import { eventsOf, ProjectTaskEventView } from './project_task_event';

const events = (...ids: string[]) => ids.map((eventId) => ProjectTaskEventView.of({ eventId }));

test('the newest page leaves the older events that were read already', () => {
  const known = { events: events('a', 'b', 'c', 'd'), nextCursor: 'before a' };
  const read = (...newestFirst: string[]) => {
    const page = { items: events(...newestFirst), nextCursor: 'next' };
    const loaded = eventsOf(page, known);
    return [loaded.events?.map(({ eventId }) => eventId).join(''), loaded.nextCursor];
  };
  // The page's oldest event, c, is known at index 2, so a and b stay in front with their cursor.
  expect(read('e', 'd', 'c')).toEqual(['abcde', 'before a']);
  // Here a matches at index 0: nothing older is left to keep, so the page's cursor counts.
  expect(read('d', 'c', 'b', 'a')).toEqual(['abcd', 'next']);
  // Too much has happened: between them, some are missing.
  expect(read('g', 'f')).toEqual(['fg', 'next']);
  expect(eventsOf(undefined, known)).toEqual(known);
});
