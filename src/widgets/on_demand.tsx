import {
  Component,
  type ComponentType,
  createElement,
  type ReactNode,
  useEffect,
  useState,
} from 'react';
import { ArriveFade } from '../motion/arrive_fade';
import { KelvoSpinLoader } from './loaders/spin_loader';
import styles from './on_demand.module.css';
import { KelvoListTail } from './rows/list_tail';

/** A view whose code is loaded when it is first shown, or before that with `load`. */
export class ViewOnDemand<Props extends object> {
  readonly #import: () => Promise<ComponentType<Props>>;
  #view: ComponentType<Props> | undefined;

  constructor(importView: () => Promise<ComponentType<Props>>) {
    this.#import = importView;
  }

  get view(): ComponentType<Props> | undefined {
    return this.#view;
  }

  async load(): Promise<void> {
    this.#view ??= await this.#import();
  }
}

/** `shown`: was there from the start. `broken`: loaded, but it failed on screen. */
type Phase = 'shown' | 'loading' | 'arrived' | 'missing' | 'broken';

/** Shows the view at once when it is loaded, else it fades in. After a failure the member may try again. */
export function OnDemand<Props extends object>({
  of: demanded,
  props,
}: {
  of: ViewOnDemand<Props>;
  props: Props;
}) {
  const [phase, setPhase] = useState<Phase>(demanded.view ? 'shown' : 'loading');
  useEffect(() => {
    if (phase !== 'loading') return;
    let waiting = true;
    const end = (next: Phase) => {
      if (waiting) setPhase(next);
    };
    demanded.load().then(
      () => end('arrived'),
      () => end('missing'),
    );
    return () => {
      waiting = false;
    };
  }, [demanded, phase]);

  if (demanded.view && (phase === 'shown' || phase === 'arrived')) {
    return (
      <Contained onFailure={() => setPhase('broken')}>
        <ArriveFade arrive={phase === 'arrived'} className={styles.view}>
          {createElement(demanded.view, props)}
        </ArriveFade>
      </Contained>
    );
  }
  const retry = () => {
    // With a network at hand, the files are most likely gone because there is a newer version of the app.
    if (phase === 'missing' && navigator.onLine) location.reload();
    else setPhase('loading');
  };
  return (
    <div className={styles.wait}>
      {phase === 'loading' ? (
        <ArriveFade grace>
          <KelvoSpinLoader size={20} />
        </ArriveFade>
      ) : (
        <KelvoListTail failed onRetry={retry} />
      )}
    </div>
  );
}

/** Without it, one screen that fails would take the whole app off the page. */
class Contained extends Component<{ onFailure: () => void; children: ReactNode }> {
  override state = { failed: false };

  static getDerivedStateFromError() {
    return { failed: true };
  }

  override componentDidCatch(error: unknown): void {
    reportError(error);
    this.props.onFailure();
  }

  override render(): ReactNode {
    return !this.state.failed && this.props.children;
  }
}
