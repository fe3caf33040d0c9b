/** Names one long-lived object and how it is built. */
export interface Provider<T> {
  readonly name: string;
  readonly build: (ref: ProviderRef) => T;
}

/** What a build function may use of the container. */
export interface ProviderRef {
  /** The object of another provider, built on first use. Inside callbacks this reads late. */
  get<T>(provider: Provider<T>): T;
  /** Runs when the container is disposed; the last registered runs first. */
  onDispose(dispose: () => void): void;
}

export interface ProviderOverride {
  readonly provider: Provider<unknown>;
  readonly value: unknown;
}

export function provider<T>(name: string, build: (ref: ProviderRef) => T): Provider<T> {
  return { name, build };
}

/** Fixes a provider's value for the life of a container: boot values, and stand-ins in tests. */
export function override<T>(provider: Provider<T>, value: T): ProviderOverride {
  return { provider, value };
}

/** Builds each object on its first use and keeps it until `dispose`. */
export class ProviderContainer implements ProviderRef {
  readonly #built = new Map<Provider<unknown>, unknown>();
  readonly #building: Provider<unknown>[] = [];
  readonly #disposers: (() => void)[] = [];
  #disposed = false;

  constructor(overrides: readonly ProviderOverride[] = []) {
    for (const { provider, value } of overrides) this.#built.set(provider, value);
  }

  get<T>(provider: Provider<T>): T {
    if (this.#built.has(provider)) return this.#built.get(provider) as T;
    if (this.#disposed) throw new Error(`${provider.name} was asked for after the end`);
    if (this.#building.includes(provider)) {
      const road = [...this.#building, provider].map((step) => step.name).join(' → ');
      throw new Error(`providers need each other: ${road}`);
    }
    this.#building.push(provider);
    try {
      const value = provider.build(this);
      this.#built.set(provider, value);
      return value;
    } finally {
      this.#building.pop();
    }
  }

  onDispose(dispose: () => void): void {
    this.#disposers.push(dispose);
  }

  dispose(): void {
    this.#disposed = true;
    for (const dispose of this.#disposers.splice(0).reverse()) dispose();
  }
}
