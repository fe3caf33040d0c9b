/*
 * These tests run EditedText over a real KeptEdits whose storage is a plain Map. One call of
 * `open` stands for one page, and giving its Map to the next call makes that the page after it. A
 * test writes, saves, swaps or discards as the member would, calls `follow` for what the server
 * tells, and then compares `state()` and what is left in the Map.
 */
import { expect, test } from 'vitest';
import { testAnswer } from '../core/testing/test_answer';
import { EditedText } from './edited_text';
import { KeptEdits } from './kept_edits';

/** A text that is being edited, in an app whose earlier pages have kept `stored`. */
function open(saved: string, stored = new Map<string, string>()) {
  const kept = new KeptEdits({
    // KeptEdits forgets a text by putting an empty one, so a size of 0 means that nothing waits
    // for the next page.
    put: (id, text) => void (text ? stored.set(id, text) : stored.delete(id)),
    load: async () => new Map(stored),
    clearOnLogout: async () => {},
  });
  const edit = new EditedText('text', saved, kept);
  let arrivals = 0;
  edit.arrived.listen(() => {
    arrivals += 1;
  });
  const state = () => ({
    text: edit.text.value,
    dirty: edit.dirty.value,
    other: edit.other.value,
    arrivals,
  });
  return { edit, stored, state };
}

test('what others save comes into an untouched field, and beside what was written', async () => {
  const { edit, stored, state } = open('旧的');
  edit.follow('别人写的');
  expect(state()).toMatchObject({ text: '别人写的', dirty: false, other: undefined });
  edit.write('别人写的，加一句');
  edit.follow('别人又写的');
  expect(state()).toMatchObject({ text: '别人写的，加一句', dirty: true, other: '别人又写的' });

  edit.swap();
  expect(state()).toMatchObject({ text: '别人又写的', dirty: false, other: '别人写的，加一句' });
  edit.follow('别人第三次写的');
  expect(state()).toMatchObject({ text: '别人第三次写的', other: '别人写的，加一句' });
  // The second swap makes the member's version dirty again. The same words then arrive as saved,
  // with one more space at the end, and that counts as equal.
  edit.swap();
  edit.follow('别人写的，加一句 ');
  expect(state()).toMatchObject({ dirty: false, other: undefined });
  expect(stored.size).toBe(0);
});

test('the next page goes on with what was not saved; what was saved since comes first', async () => {
  const first = open('旧的');
  first.edit.write('我写的');
  const same = open('旧的', new Map(first.stored));
  await same.edit.resume();
  expect(same.state()).toMatchObject({ text: '我写的', dirty: true, other: undefined });
  same.edit.discard();
  expect(same.state()).toMatchObject({ text: '旧的', dirty: false });
  expect(same.stored.size).toBe(0);

  const changed = open('旧的', new Map(first.stored));
  const resuming = changed.edit.resume();
  // This comes while the kept texts are still being read for '旧的'. So `resume` reads again for the
  // new text, finds the basis '旧的' outdated, and puts '我写的' aside.
  changed.edit.follow('别人写的');
  await resuming;
  expect(changed.state()).toMatchObject({ text: '别人写的', dirty: false, other: '我写的' });
  changed.edit.write('别人写的，加一句');
  // Discarding drops only the edit in the field; the version put aside stays on offer until it was
  // swapped in and discarded itself.
  changed.edit.discard();
  expect(changed.state()).toMatchObject({ text: '别人写的', other: '我写的' });
  changed.edit.swap();
  changed.edit.discard();
  expect(changed.state()).toMatchObject({ text: '别人写的', other: undefined });
  expect(changed.stored.size).toBe(0);
});

type Step = 'answer' | 'failure' | 'own news' | 'other news';

test.each<[steps: Step[], text: string, arrivals: number, other?: string]>([
  [['answer', 'own news'], '我写的', 1],
  [['own news', 'answer'], '我写的', 1],
  [['own news', 'failure'], '我写的', 1],
  [['failure', 'own news'], '我写的', 1],
  [['failure', 'other news'], ' 我写的', 0, '别人写的'],
  [['other news', 'failure'], ' 我写的', 0, '别人写的'],
  [['other news', 'answer', 'own news'], '我写的', 1],
  [['own news', 'other news', 'failure'], '别人写的', 1],
])('a save that ends with %j leaves %j in the field', async (steps, text, arrivals, other) => {
  const { edit, stored, state } = open('旧的');
  // The space is written but not sent: it is gone once the save is known to have arrived, and
  // still there where it is not.
  edit.write(' 我写的');
  const sending = testAnswer();
  const saving = edit.save('我写的', () => sending.promise).catch(() => 'failed');
  for (const step of steps) {
    if (step === 'answer') sending.resolve();
    else if (step === 'failure') sending.reject(new Error());
    else edit.follow(step === 'own news' ? '我写的' : '别人写的');
    // Lets the callbacks of the promise run before the next step, so that the steps take effect in
    // the order listed.
    await new Promise((resolve) => setTimeout(resolve));
  }
  // A failure counts only if it comes before the member's own text is seen as saved; after that
  // the promise has already been resolved.
  expect(await saving).toBe(steps[0] === 'failure' || arrivals === 0 ? 'failed' : undefined);
  expect(state()).toEqual({ text, dirty: arrivals === 0, other, arrivals });
  expect(stored.size).toBe(arrivals === 0 ? 1 : 0);
});

test('what was written on after a failed save stays, without a question about the member’s own words', async () => {
  const { edit, stored, state } = open('旧的');
  edit.write('我写的');
  await edit.save('我写的', () => Promise.reject(new Error())).catch(() => {});
  edit.write('我写的，还没写完');
  // Shows that the failed save did arrive. The basis of the longer text moves from '旧的' to '我写的';
  // otherwise the next page would take it for outdated and put it aside.
  edit.follow('我写的');
  expect(state()).toEqual({ text: '我写的，还没写完', dirty: true, other: undefined, arrivals: 0 });
  const next = open('我写的', stored);
  await next.edit.resume();
  expect(next.state()).toMatchObject({ text: '我写的，还没写完', other: undefined });
});
