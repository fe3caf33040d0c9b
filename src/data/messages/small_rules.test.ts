/*
 * Checks the small rules around writing and reading: finding, offering and inserting mentions, the
 * pixel sizes at which pictures are decoded, and when a read mark is sent. The first two need only
 * plain values, while the marker is driven through a hand-made link whose state the test changes
 * between connections.
 */
import { expect, test } from 'vitest';
import { settled } from '../testing/message_stand_ins';
import * as ImageSizeRule from './image_size_rule';
import * as MentionRule from './mention_rule';
import { ReadMarker } from './read_marker';

// The start is the index of the @, which is 6 in each match here, even inside a mail address. A
// space after the query ends the mention.
test.each([
  ['hello @an', { start: 6, query: 'an' }],
  ['hello @', { start: 6, query: '' }],
  ['hello @an b', undefined],
  ['mail a@b', { start: 6, query: 'b' }],
  ['hello', undefined],
])('the mention being typed in "%s"', (text, segment) => {
  expect(MentionRule.querySegment(text)).toEqual(segment);
});

test('everybody is offered by either name, before the members that were found', () => {
  const members = [{ id: 'u' }];
  const offered = (query: string) => MentionRule.matches(query, members).map(({ id }) => id);
  // Only the entry for everybody depends on the query here: the member stays even for "x", which
  // is not matched against it.
  expect(['', '所', 'AL', 'x'].map(offered)).toEqual([
    ['all', 'u'],
    ['all', 'u'],
    ['all', 'u'],
    ['u'],
  ]);
  const all = [{ id: 'me' }, { id: '' }, { id: 'u' }];
  expect(MentionRule.candidates(all, 'me')).toEqual([{ id: 'u' }]);
});

test('a picked name takes the place of what was typed', () => {
  const pick = { start: 6, end: 9, name: 'Ann', text: 'hello @an, hi' };
  expect(MentionRule.insertPick(pick)).toEqual({ text: 'hello @Ann , hi', cursor: 11 });
});

test('only those are mentioned whose whole name is left in the text', () => {
  const registry = new MentionRule.MentionRegistry();
  for (const name of ['Ann', 'Anna', '王']) registry.register(name, `id of ${name}`);
  expect(registry.collect('@Anna 你好 @王')).toEqual(['id of Anna', 'id of 王']);
  // Ann comes first though it stands second in the text, so the result does not follow the order
  // of the text.
  expect(registry.collect('@Anna @Ann')).toEqual(['id of Ann', 'id of Anna']);
  registry.clear();
  expect(registry.collect('@Ann')).toEqual([]);
});

// Here 56 million pixels are too many and 50 million are not. JPEG is exempt by type, or by name
// when the type is generic, but a PNG type outweighs a .jpg name. An unknown height counts as not
// too large.
test.each([
  [{ w: 8000, h: 7000, mime: 'image/png', name: 'a.jpg' }, true],
  [{ w: 8000, h: 7000, mime: 'image/JPEG' }, false],
  [{ w: 8000, h: 7000, mime: 'application/octet-stream', name: 'A.JPEG' }, false],
  [{ w: 5000, h: 10_000, mime: 'image/png' }, false],
  [{ w: 80_000, mime: 'image/png' }, false],
])('%j is too large to decode: %s', (picture, expected) => {
  expect(ImageSizeRule.overPixelLine(picture)).toBe(expected);
});

test('pictures are decoded as large as they are shown', () => {
  // At a ratio of 2 this is 200 by 100 pixels, so a square picture needs 200 by 200 to cover it.
  const box = { width: 100, height: 50 };
  const known = ImageSizeRule.cover(box, { pixelRatio: 2, w: 400, h: 400 });
  expect(known).toEqual({ width: 200, height: 200 });
  expect(ImageSizeRule.cover(box, { pixelRatio: 2 })).toEqual({ width: 400, height: 400 });
  expect(ImageSizeRule.viewer(box, 2)).toEqual({ width: 800, height: 400 });
});

test('a read mark reaches the last activity, also of a clock ahead of ours, and goes out again until it is sure to have arrived', async () => {
  const read: string[] = [];
  const frames: object[] = [];
  const link = {
    isHeard: false,
    heardAt: Date.now(),
    // While the link is not heard, this returns false and records nothing, so the channel must
    // stay unread.
    sendJson: (frame: object) => link.isHeard && frames.push(frame) > 0,
  };
  const lastActiveTs = Date.now() + 60_000;
  const marker = new ReadMarker(
    { channelOf: () => ({ lastActiveTs }), markChannelRead: (id) => read.push(id) },
    link,
  );
  const linkComes = async () => {
    marker.handleConnectionState('connected');
    await settled();
    return frames.length;
  };
  marker.markRead('c');
  await settled();
  expect(read).toEqual([]);
  link.isHeard = true;
  expect(await linkComes()).toBe(1);
  expect(read).toEqual(['c']);
  const mark = { kind: 'read.mark', channelId: 'c', lastReadTs: lastActiveTs };
  expect(frames).toMatchObject([mark]);
  // Nothing was heard since: the line may have been dead.
  expect(await linkComes()).toBe(2);
  // One millisecond on, so that it is later than the last sending even within the same
  // millisecond.
  link.heardAt = Date.now() + 1;
  expect(await linkComes()).toBe(2);
});
