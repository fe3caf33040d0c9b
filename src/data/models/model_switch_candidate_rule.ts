import type { OrgSharedModelView, UserProviderView } from '../../protocol/model';

interface ModelSwitchSetup {
  client: {
    listProviders(): Promise<readonly UserProviderView[]>;
    listMySharedModels(): Promise<readonly OrgSharedModelView[]>;
  };
  now: () => number;
}

const freshTime = 30_000;

/** Which models an agent could be switched to that cost the member no points. */
export class ModelSwitchCandidateRule {
  readonly #setup: ModelSwitchSetup;
  #cache: { readonly at: number; readonly refs: readonly string[] } | undefined;
  /** Another number for each sign-in. */
  #round = 0;
  #busy = false;

  constructor(setup: ModelSwitchSetup) {
    this.#setup = setup;
  }

  async candidateRefs(): Promise<readonly string[]> {
    const { client, now } = this.#setup;
    if (this.#cache && now() - this.#cache.at < freshTime) return this.#cache.refs;
    const round = this.#round;
    const [providers, shared] = await Promise.all([
      client.listProviders(),
      client.listMySharedModels().catch(() => []),
    ]);
    const own = providers.flatMap(({ models }) => models);
    const refs = [...own, ...shared.filter(isTokenModel)].map(({ id }) => id);
    if (round === this.#round) this.#cache = { at: now(), refs };
    return refs;
  }

  /** False, and nothing done, while an earlier action still runs. */
  async runGuarded(action: () => Promise<void>): Promise<boolean> {
    if (this.#busy) return false;
    this.#busy = true;
    try {
      await action();
    } finally {
      this.#busy = false;
    }
    return true;
  }

  clearOnLogout(): void {
    this.#round++;
    this.#cache = undefined;
  }
}

export function hasAlternative(refs: readonly string[], currentRef: string | undefined): boolean {
  return refs.some((ref) => ref !== currentRef);
}

/** Agents can run on those models only that are charged by what is written. */
export function isTokenModel({ kind = 'token' }: { readonly kind?: string }): boolean {
  return kind === 'token';
}
