/**
 * The same client for whoever is signed in when a call is made: an answer that comes after the sign-out never arrives,
 * so that nothing of one member gets to the next.
 */
export function signInAnswers<Client extends object>(client: Client, signIn: () => object): Client {
  return new Proxy(client, {
    get(target, name) {
      const call: unknown = Reflect.get(target, name);
      if (typeof call !== 'function') return call;
      return (...args: unknown[]) => {
        const own = signIn();
        return new Promise((resolve, reject) => {
          const ifOwn =
            <T>(settle: (result: T) => void) =>
            (result: T) => {
              if (own === signIn()) settle(result);
            };
          Promise.resolve(call.apply(target, args)).then(ifOwn(resolve), ifOwn(reject));
        });
      };
    },
  });
}
