/*
 * Runs `codeForTap` against a real page stack, with a promise that the test resolves by hand. Each
 * case does something between the tap and the arrival of the code, then compares the answers of
 * all taps in order.
 */
import { expect, test } from 'vitest';
import * as MotionRoutes from '../motion/pages/motion_routes';
import { PageStack } from '../motion/pages/page_stack';
import { codeForTap } from './code_for_tap';

const page = MotionRoutes.push(() => null);

test.each([
  ['waits', () => {}, ['code']],
  ['taps again', ({ tap }) => tap(), [undefined, 'code']],
  ['goes back', ({ stack }) => stack.pop(), [undefined]],
  ['opens something else', ({ stack }) => stack.open(page), [undefined]],
] satisfies [string, (member: { stack: PageStack; tap: () => void }) => void, unknown[]][])(
  'who %s meanwhile gets what they want now',
  async (_, act, given) => {
    const stack = new PageStack({ hold: () => () => {} });
    stack.open(page);
    // Replaced at once, since a promise runs its executor synchronously.
    let arrive = () => {};
    const code = new Promise<string>((resolve) => {
      arrive = () => resolve('code');
    });
    const load = codeForTap(() => code);
    const answers: Promise<string | undefined>[] = [];
    const tap = () => answers.push(load(stack));
    tap();
    // Must come before `arrive`, as this is the wait that the case is about.
    act({ stack, tap });
    arrive();
    expect(await Promise.all(answers)).toEqual(given);
  },
);
