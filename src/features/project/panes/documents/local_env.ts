import { type Unsubscribe, ValueNotifier } from '../../../../core/notifier';
import type { FeedWatcher } from '../../../../data/projects/shared_feed';
import type { ProjectLocalEnvView } from '../../../../protocol/my_settings';

interface EnvSource {
  watchLocalEnv(projectId: string, watcher: FeedWatcher<ProjectLocalEnvView>): Unsubscribe;
}

/** What the member tells the own agents about the computer that they work on, while somebody looks. */
export class LocalEnv {
  readonly value = new ValueNotifier<ProjectLocalEnvView | undefined>(undefined);
  /** It could not be read, and there is nothing to show. */
  readonly failed = new ValueNotifier(false);
  readonly #watch: (watcher: FeedWatcher<ProjectLocalEnvView>) => Unsubscribe;
  #stop: Unsubscribe | undefined;

  constructor(source: EnvSource, projectId: string) {
    this.#watch = (watcher) => source.watchLocalEnv(projectId, watcher);
  }

  /** Reads it, and anew when called again; resolves with the first answer, whatever that is. */
  load(): Promise<void> {
    return new Promise((resolve) => {
      this.#stop?.();
      this.#stop = this.#watch({
        onValue: (env) => {
          this.value.value = env;
          this.failed.value = false;
          resolve();
        },
        onError: () => {
          this.failed.value = this.value.value === undefined;
          resolve();
        },
      });
    });
  }

  dispose(): void {
    this.#stop?.();
    this.value.dispose();
    this.failed.dispose();
  }
}
