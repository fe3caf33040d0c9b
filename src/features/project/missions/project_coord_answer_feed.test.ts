/*
 * Runs the feed against a client whose four answers are fixed in order: failure, page b with
 * cursor 2, failure, page a. Calls that must not reach the client are mixed in between.
 */
import { expect, test, vi } from 'vitest';
import { ProjectCoordAnswerPage } from '../../../protocol/project_coord_answer';
import { ProjectCoordAnswerFeed } from './project_coord_answer_feed';

test('answers come page by page, each once; a failed page is asked for again', async () => {
  const page = (eventId: string, nextCursor?: string) =>
    ProjectCoordAnswerPage.fromJson({ items: [{ eventId }], nextCursor });
  const getCoordAnswers = vi
    .fn<(projectId: string, page: { cursor?: string }) => Promise<ProjectCoordAnswerPage>>()
    .mockRejectedValueOnce(new Error())
    .mockResolvedValueOnce(page('b', '2'))
    .mockRejectedValueOnce(new Error())
    .mockResolvedValueOnce(page('a'));
  const feed = new ProjectCoordAnswerFeed({ getCoordAnswers }, 'p', { forMe: true });
  // Before the first page, more has nothing to do and reports true without a request.
  expect(await feed.more()).toBe(true);
  expect(await feed.first()).toBe(false);
  expect([feed.loaded, feed.failed]).toEqual([false, true]);
  await Promise.all([feed.first(), feed.more()]);
  expect(await feed.more()).toBe(false);
  // The first call takes page a; the second finds the feed loading and sends nothing. The call
  // after it finds no cursor left.
  await Promise.all([feed.more(), feed.more()]);
  await feed.more();
  expect(feed.items.map(({ eventId }) => eventId)).toEqual(['b', 'a']);
  expect(getCoordAnswers.mock.calls.map(([, { cursor }]) => cursor)).toEqual([
    undefined,
    undefined,
    '2',
    '2',
  ]);
});
