/*
 * Drives `ContactsList` with plain objects in place of the repositories, so that each case comes
 * down to counts and pixels. `listOf` gives back the list, what it asked to have loaded, and
 * `change`, which swaps the groups, leaves a delta to be taken and emits. Rows are 60 high and
 * headers 28; the expected places follow from that.
 */
import { expect, test } from 'vitest';
import { Emitter, ValueNotifier } from '../../../core/notifier';
import { emptyGroup } from '../../../data/people/friend_group';
import type { FriendWindowDelta } from '../../../data/people/friend_window';
import type { AppLifecycleState } from '../../../platform/app_lifecycle';
import { UserCard } from '../../../protocol/user_card';
import { rowCountOf } from './contact_group_rule';
import { ContactsList, headHeight } from './contacts_list';

function listOf(friends: Record<string, number>) {
  const lifecycle = new ValueNotifier<AppLifecycleState>('resumed');
  const wanted: string[] = [];
  let delta: FriendWindowDelta | undefined;
  const friendWindow = {
    groups: Object.entries(friends).map(([letter, total]) => emptyGroup(letter, total)),
    // A delta is handed over once. The list's constructor takes one as well and finds none here.
    takeDelta: () => {
      const taken = delta;
      delta = undefined;
      return taken;
    },
    want: (group: number, row: number) => wanted.push(`${group}:${row}`),
  };
  const contacts = {
    changes: new Emitter(),
    loaded: true,
    orgs: [],
    myAgents: [],
    hasMoreAgents: false,
    friendWindow,
  };
  const list = new ContactsList({ contacts, myAgents: { guides: [] }, lifecycle });
  return {
    list,
    lifecycle,
    wanted,
    // Rows of friends who are leaving count too: `A2` can be one friend and one ghost.
    rows: () => list.shown.value.groups.map((group) => `${group.letter}${rowCountOf(group)}`),
    change: (next: Record<string, number>, removed: [string, number][], added: string[] = []) => {
      friendWindow.groups = Object.entries(next).map(([letter, n]) => emptyGroup(letter, n));
      // Groups and delta are in place before the emit, because the list reads both on hearing of
      // it.
      delta = {
        removed: removed.map(([id, index]) => {
          return { card: UserCard.fromJson({ id }), index, letter: id.charAt(0).toUpperCase() };
        }),
        added: new Set(added),
      };
      contacts.changes.emit();
    },
  };
}

/** Where the friends begin: below the title, the requests, and the line for no agents. */
const first = headHeight + 28 + 44;

// `first` is 110 + 28 + 44 = 182. In the second case the screen ends at 82 and the look ahead at
// 332; the rows start at 210, so (332 - 210) / 60 rounds up to 3 rows, and the last of them is row
// 2.
test.each([
  ['what is below the screen is not asked for', 0, first - 250, []],
  ['a look ahead asks for the first rows', 0, first - 100, ['0:2']],
  ['all letters on screen are asked for, down to the last visible row', 0, first + 28, ['0:4']],
  ['what is above the screen is not asked for', first + 28 + 20 * 60, 100, ['1:2']],
  ['a letter that is partly left counts', first + 20 * 60, 100, ['0:19', '1:2']],
])('%s', (_, offset, height, expected) => {
  const { list, wanted } = listOf({ A: 20, B: 3 });
  list.want(offset, height);
  expect(wanted).toEqual(expected);
});

test('the letter at the top is the last whose header has got there', () => {
  const { list } = listOf({ A: 2, B: 3 });
  const second = first + 28 + 2 * 60;
  // A header counts from one pixel before it reaches the top, hence the pairs at -2 and -1.
  const at = [first - 2, first - 1, second - 2, second - 1, 10_000];
  expect(at.map((offset) => list.letterAt(offset))).toEqual([undefined, 'A', 'A', 'B', 'B']);
});

test('a removed friend keeps the row until that has left, and comes back without it', () => {
  const { list, rows, change } = listOf({ A: 2, B: 1 });
  change(
    { A: 1 },
    [
      ['a1', 0],
      ['b1', 0],
    ],
    ['a3'],
  );
  // A has one friend and one ghost; B has lost its group and stands by its ghost alone.
  expect(rows()).toEqual(['A2', 'B1']);
  expect([...list.shown.value.fresh]).toEqual(['a3']);
  list.settle();
  expect(list.shown.value.fresh.size).toBe(0);
  list.ghostGone('a1');
  expect(rows()).toEqual(['A1', 'B1']);
  // Being added again drops the ghost of b1; otherwise B would have two rows.
  change({ A: 1, B: 1 }, [], ['b1']);
  expect(rows()).toEqual(['A1', 'B1']);
  // Without animation a removal leaves no ghost, so the letter A goes at once.
  list.animates = false;
  change({ B: 1 }, [['a3', 0]]);
  expect(rows()).toEqual(['B1']);
});

test('in the background nothing moves; the changes show on the way back', () => {
  const { lifecycle, rows, change } = listOf({ A: 2 });
  lifecycle.value = 'paused';
  change({ A: 3 }, []);
  // The list took nothing in between, so it goes from A2 straight to A4 once the app is no longer
  // in the background.
  change({ A: 4 }, []);
  expect(rows()).toEqual(['A2']);
  lifecycle.value = 'inactive';
  expect(rows()).toEqual(['A4']);
});
