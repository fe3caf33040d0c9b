import type { ProviderContainer } from '../core/providers';
import * as StartProviders from '../data/start_providers';
import * as AppProviders from './app_providers';

export type AppRoute = '/login' | '/home';

/** There are two places in the app, and the sign-in alone decides which one it is. */
export function routeOf(loggedIn: boolean): AppRoute {
  return loggedIn ? '/home' : '/login';
}

/** Keeps the address true to the sign-in, and drops what was opened over the place that is left. */
export function followRoute(container: ProviderContainer): void {
  const auth = container.get(StartProviders.authStore);
  const back = container.get(AppProviders.backHistory);
  const stack = container.get(AppProviders.pageStack);
  back.setAddress(routeOf(auth.value.loggedIn));
  container.onDispose(
    auth.listen((now, before) => {
      if (now.loggedIn === before.loggedIn) return;
      stack.popAll();
      back.setAddress(routeOf(now.loggedIn));
    }),
  );
}
