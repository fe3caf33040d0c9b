import type { ProviderRef } from '../../../../core/providers';
import * as DataProviders from '../../../../data/data_providers';

export interface PerTask<T> {
  of(taskId: string): T;
  /** Only if it was asked for before. */
  known(taskId: string): T | undefined;
}

/** One object for each task, made when it is asked for and forgotten when the member signs out. */
export function perTask<T>(ref: ProviderRef, make: (taskId: string) => T): PerTask<T> {
  const all = new Map<string, T>();
  ref.onDispose(ref.get(DataProviders.projectNews).logouts.listen(() => all.clear()));
  return {
    known: (taskId) => all.get(taskId),
    of: (taskId) => {
      const known = all.get(taskId);
      if (known) return known;
      const one = make(taskId);
      all.set(taskId, one);
      return one;
    },
  };
}
