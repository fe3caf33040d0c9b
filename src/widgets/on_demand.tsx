import {
  Component,
  type ComponentType,
  createContext,
  createElement,
  type ReactNode,
  useContext,
  useEffect,
  useLayoutEffect,
  useState,
} from 'react';
import { ArriveFade } from '../motion/arrive_fade';
import { usePage } from '../motion/pages/page_context';
import type { PageEntry } from '../motion/pages/page_stack';
import { useDuoTopBar } from './duo/duo_top_bar';
import { DuoTopBarMotion } from './duo/duo_top_bar_motion';
import { KelvoGlassButton } from './glass/glass_button';
import { KelvoLineIcon } from './icons/line_icon';
import { KelvoSpinLoader } from './loaders/spin_loader';
import styles from './on_demand.module.css';
import { useOverlayFrame } from './overlays/overlay_frame';
import { KelvoListTail } from './rows/list_tail';

/** A view whose code is loaded when it is first shown, or before that with `load`. */
export class ViewOnDemand<Props extends object> {
  readonly grouped: boolean = false;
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

/** One that lies behind cards, and has their backdrop's colour: so has what shows until it has come. */
export class GroupedViewOnDemand<Props extends object> extends ViewOnDemand<Props> {
  override readonly grouped = true;
}

/**
 * `shown`: was there from the start. `again`: loading since the member asked for it. `missing`: its files did not come.
 * `broken`: loaded, but it failed on screen.
 */
type Phase = 'shown' | 'loading' | 'again' | 'arrived' | 'missing' | 'broken';

/** Milliseconds. */
const shortestTry = 500;

/** The page whose own view has come; what else is loaded on it is a part of that. */
const ArrivedPage = createContext<PageEntry | undefined>(undefined);

/**
 * Shows the view at once when it is loaded, else it fades in. After a failure the member may try again, and it tries
 * by itself when the network is back. A page can be left meanwhile.
 */
export function OnDemand<Props extends object>({
  of: demanded,
  props,
}: {
  of: ViewOnDemand<Props>;
  props: Props;
}) {
  const page = usePage();
  const isPage = useOwnPage() !== undefined;
  const isGrouped = demanded.grouped || undefined;
  const [phase, setPhase] = useState<Phase>(demanded.view ? 'shown' : 'loading');
  useEffect(() => {
    if (phase !== 'loading' && phase !== 'again') return;
    let waiting = true;
    const begun = performance.now();
    const end = (next: Phase) => {
      if (waiting) setPhase(next);
    };
    demanded.load().then(
      () => end('arrived'),
      async (error) => {
        // Who asks for another try sees that there was one.
        const rest = phase === 'again' ? begun + shortestTry - performance.now() : 0;
        if (rest > 0) await new Promise((resolve) => setTimeout(resolve, rest));
        if (phase === 'again' && (await needsReload(error)) && waiting) location.reload();
        else end('missing');
      },
    );
    return () => {
      waiting = false;
    };
  }, [demanded, phase]);
  const returns = useNetworkReturns();
  const [known, setKnown] = useState(returns);
  useLayoutEffect(() => {
    // Also when it came back during a try that failed nevertheless.
    if (phase !== 'missing' || known === returns) return;
    setKnown(returns);
    setPhase('loading');
  }, [phase, known, returns]);

  if (demanded.view && (phase === 'shown' || phase === 'arrived')) {
    return (
      <Contained onFailure={() => setPhase('broken')}>
        <div className={styles.view} data-page={isPage || undefined} data-grouped={isGrouped}>
          <ArriveFade arrive={phase === 'arrived'} className={styles.view}>
            <ArrivedPage value={page}>{createElement(demanded.view, props)}</ArrivedPage>
          </ArriveFade>
        </div>
      </Contained>
    );
  }
  return (
    <div className={styles.wait} data-grouped={isGrouped}>
      {phase === 'loading' || phase === 'again' ? (
        <ArriveFade grace={phase === 'loading'} arrive={false}>
          <KelvoSpinLoader size={20} />
          <WayBack />
        </ArriveFade>
      ) : (
        <>
          <KelvoListTail failed onRetry={() => setPhase('again')} />
          <WayBack />
        </>
      )}
    </div>
  );
}

/** How often the network has come back. */
function useNetworkReturns(): number {
  const [count, setCount] = useState(0);
  useEffect(() => {
    const add = () => setCount((count) => count + 1);
    addEventListener('online', add);
    return () => removeEventListener('online', add);
  }, []);
  return count;
}

/** The page that the view is the whole of; undefined for tabs, panes, sheets and parts of a page. */
function useOwnPage(): PageEntry | undefined {
  const page = usePage();
  const arrived = useContext(ArrivedPage);
  return page?.route.role === 'region' && page !== arrived ? page : undefined;
}

/** Stands where the page itself will have it. */
function WayBack() {
  const page = useOwnPage();
  return page && <BackButton page={page} />;
}

function BackButton({ page }: { page: PageEntry }) {
  const layout = useDuoTopBar({ barHeight: 44 });
  const { left } = useOverlayFrame();
  return (
    <DuoTopBarMotion layout={layout}>
      <div className={styles.back} style={{ marginLeft: left + 16 }}>
        <KelvoGlassButton
          label="返回"
          icon={<KelvoLineIcon kind="back" size={22} />}
          onClick={() => page.maybePop()}
        />
      </div>
    </DuoTopBarMotion>
  );
}

/**
 * Whether what an import failed for won't come at another try either: the server no longer has the file, because there is a
 * newer version of the app, or the browser failed to import what was there, which it never tries again.
 */
async function needsReload(error: unknown): Promise<boolean> {
  // The file is named in the message alone.
  const [file] = /\/assets\/[\w.-]+/.exec(`${error}`) ?? [];
  if (!file) return false;
  const signal = AbortSignal.timeout(3000);
  return fetch(file, { method: 'HEAD', cache: 'no-store', signal }).then(
    ({ status }) => status === 404 || `${error}`.includes('imported module'),
    () => false,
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
