import { type ComponentType, createElement, useEffect, useState } from 'react';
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

/** `shown`: was there from the start. */
type Loading = 'shown' | 'loading' | 'arrived' | 'failed';

/** Shows the view at once when it is loaded; else it fades in, or the member may try again. */
export function OnDemand<Props extends object>({
  of: demanded,
  props,
}: {
  of: ViewOnDemand<Props>;
  props: Props;
}) {
  const [state, setState] = useState<Loading>(demanded.view ? 'shown' : 'loading');
  useEffect(() => {
    if (state !== 'loading') return;
    let waiting = true;
    const end = (next: Loading) => {
      if (waiting) setState(next);
    };
    demanded.load().then(
      () => end('arrived'),
      () => end('failed'),
    );
    return () => {
      waiting = false;
    };
  }, [demanded, state]);

  if (demanded.view && state !== 'loading') {
    return (
      <ArriveFade arrive={state === 'arrived'} className={styles.view}>
        {createElement(demanded.view, props)}
      </ArriveFade>
    );
  }
  return (
    <div className={styles.wait}>
      {state === 'failed' ? (
        <KelvoListTail failed onRetry={() => retry(() => setState('loading'))} />
      ) : (
        <ArriveFade grace>
          <KelvoSpinLoader size={20} />
        </ArriveFade>
      )}
    </div>
  );
}

/** With a network at hand, the files are most likely gone because there is a newer version of the app. */
function retry(again: () => void): void {
  if (navigator.onLine) location.reload();
  else again();
}
