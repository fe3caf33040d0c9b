/** A server's answer that comes when the test says so. */
export interface TestAnswer<T> {
  readonly promise: Promise<T>;
  resolve(value: T): void;
  reject(error: Error): void;
}

export function testAnswer<T = void>(): TestAnswer<T> {
  let settle: Omit<TestAnswer<T>, 'promise'> | undefined;
  const promise = new Promise<T>((resolve, reject) => {
    settle = { resolve, reject };
  });
  return { promise, ...(settle as Omit<TestAnswer<T>, 'promise'>) };
}
