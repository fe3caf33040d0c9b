import { afterAll } from 'vitest';

/*
 * Test files share their workers. What one leaves waiting ends with it, as it would with a page: else it goes on while
 * another file counts timers or requests.
 */
const begun: NodeJS.Timeout[] = [];

for (const name of ['setTimeout', 'setInterval'] as const) {
  const begin = globalThis[name] as (...call: unknown[]) => NodeJS.Timeout;
  const noting: typeof begin = (...call) => {
    const timer = begin(...call);
    begun.push(timer);
    return timer;
  };
  Object.assign(globalThis, { [name]: noting });
  afterAll(() => void Object.assign(globalThis, { [name]: begin }));
}

afterAll(() => {
  // Those that keep no process alive are Node's own, for all files.
  for (const timer of begun) if (timer.hasRef()) clearTimeout(timer);
});
