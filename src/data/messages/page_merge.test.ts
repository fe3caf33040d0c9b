import { expect, test } from 'vitest';
import type { Message } from '../../protocol/message';
import { ClientMsgPatchEnvelope } from '../../protocol/server_envelopes';
import { ids, message, messages } from '../testing/message_stand_ins';
import { mergeNewestPage, type NewestPage } from './page_merge';
import { LiveSince } from './pages_on_the_way';
import { Timeline } from './timeline';

function mergePage(values: Partial<NewestPage>) {
  return mergeNewestPage({
    held: [],
    page: [],
    since: new LiveSince(),
    sameScope: true,
    doubtFrom: undefined,
    ...values,
  });
}

function merge(values: Partial<NewestPage>): readonly Message[] {
  return new Timeline(mergePage(values).messages).messages;
}

const streaming = (text: string) => message('r', 60, { text, status: 'streaming' });

/** The messages with these numbers; runs as in "1-50". */
function numbered(numbers: string): Message[] {
  return numbers.split(' ').flatMap((run) => {
    const [from = 0, to = from] = run.split('-').map(Number);
    return messages(from, to);
  });
}

test.each([
  ['joins on to older ones', { held: '1-60', page: '11-60' }, '1-60'],
  ['keeps newer ones that came live', { held: '1-62', page: '11-60' }, '1-62'],
  ['meets nothing held: what lies before the gap goes', { held: '1-20', page: '31-80' }, '31-80'],
  [
    'meets only what came after a reconnect',
    { held: '1-20 30-80', page: '31-80', doubtFrom: 20 },
    '31-80',
  ],
  [
    'reaches back before the reconnect',
    { held: '1-20 60-62', page: '15-64', doubtFrom: 20 },
    '1-64',
  ],
])('a newest page that %s', (_, { held, page, doubtFrom }: Case, expected) => {
  const doubt = doubtFrom === undefined ? undefined : message(`m${doubtFrom}`, doubtFrom);
  const merged = merge({ held: numbered(held), page: numbered(page), doubtFrom: doubt });
  expect(ids(merged)).toBe(ids(numbered(expected)));
});
interface Case {
  held: string;
  page: string;
  doubtFrom?: number;
}

test.each([
  ['the page is older', 'Hello wor', 'Hello', [], 'Hello wor'],
  ['the page is newer', 'Hello', 'Hello wor', [], 'Hello wor'],
  [
    'pieces were missed while offline',
    'Helloworld',
    'Hello big wor',
    ['wor', 'ld'],
    'Hello big world',
  ],
  ['the page ends before the first new piece', 'Hellold', 'Hello wor', ['ld'], 'Hello world'],
  ['what is held went wrong', 'Hello wor wor', 'Hello world', [], 'Hello world'],
  ['nothing was held', undefined, 'Hello', ['lo', ' world'], 'Hello world'],
])('a reply that is being written loses no text: %s', (_, held, page, pieces, expected) => {
  const since = new LiveSince();
  const patches = pieces.map((text) => ClientMsgPatchEnvelope.of({ text }));
  if (pieces.length > 0) since.pieces.set('r', patches);
  const [reply] = merge({
    held: held === undefined ? [] : [streaming(held)],
    page: [streaming(page)],
    since,
  });
  expect(reply?.text).toBe(expected);
});

test('a reply ends when a page or a live piece says so, and goes when the server forgot it', () => {
  const done = { ...streaming('all of it'), status: 'done' };
  expect(merge({ held: [streaming('all')], page: [done] })).toEqual([done]);
  expect(merge({ held: [done], page: [streaming('all')] })).toEqual([done]);

  const since = new LiveSince();
  since.pieces.set('r', [ClientMsgPatchEnvelope.of({ text: ' of it', done: true })]);
  expect(merge({ held: [done], page: [streaming('all')], since })).toEqual([done]);
  expect(merge({ page: [streaming('all')], since })).toEqual([done]);

  const page = [message('a', 1), message('z', 99)];
  expect(ids(merge({ held: [streaming('x')], page }))).toBe('a z');
  expect(ids(merge({ held: [streaming('x')], page, since }))).toBe('a r z');
});
