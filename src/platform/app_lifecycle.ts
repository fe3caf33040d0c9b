import { type ValueListenable, ValueNotifier } from '../core/notifier';

/**
 * `resumed`: in front and in use. `inactive`: visible, but something else has the focus.
 * `paused`: not visible. `detached`: the page is being left.
 * `hidden` is a step that only a host reports.
 */
export type AppLifecycleState = 'resumed' | 'inactive' | 'hidden' | 'paused' | 'detached';

export interface AppLifecycle {
  readonly state: ValueListenable<AppLifecycleState>;
}

/** Whether nothing of the app can be seen. */
export function inBackground(state: AppLifecycleState): boolean {
  return state === 'paused' || state === 'hidden' || state === 'detached';
}

/** The lifecycle as the browser's page tells it. */
export class PageLifecycle implements AppLifecycle {
  readonly state = new ValueNotifier<AppLifecycleState>(pageState());
  readonly #ending = new AbortController();

  constructor() {
    const { signal } = this.#ending;
    const update = () => {
      this.state.value = pageState();
    };
    document.addEventListener('visibilitychange', update, { signal });
    window.addEventListener('focus', update, { signal });
    window.addEventListener('blur', update, { signal });
    // A page that is left may come back as it was.
    window.addEventListener('pageshow', update, { signal });
    window.addEventListener(
      'pagehide',
      () => {
        this.state.value = 'detached';
      },
      { signal },
    );
  }

  dispose(): void {
    this.#ending.abort();
    this.state.dispose();
  }
}

function pageState(): AppLifecycleState {
  if (document.visibilityState === 'hidden') return 'paused';
  return document.hasFocus() ? 'resumed' : 'inactive';
}
