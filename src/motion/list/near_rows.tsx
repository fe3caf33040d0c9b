import {
  createContext,
  type ReactNode,
  type RefObject,
  useContext,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { useOwned } from '../../core/use_owned';
import { NearScreen, type NearScroller } from './near_screen';

const NearContext = createContext<NearScreen | undefined>(undefined);

/** Around the rows of a long list that are to wait until they come near the screen. */
export function NearRows({
  scroller,
  children,
}: {
  /** Else the nearest one. */
  scroller?: NearScroller;
  children: ReactNode;
}) {
  const near = useOwned(() => new NearScreen(scroller));
  return <NearContext value={near}>{children}</NearContext>;
}

/** The place of a row whose class gives it its height. */
export function NearRow({ className, children }: { className?: string; children: ReactNode }) {
  const place = useRef<HTMLDivElement>(null);
  const hasCome = useCameNear(place);
  return (
    <div ref={place} className={className}>
      {hasCome && children}
    </div>
  );
}

/**
 * Whether the row at that place has come near the screen: until then it needs no content. Rows that are on it from the
 * start are there before anything is painted; of the others `onLate` tells.
 */
export function useCameNear(
  place: RefObject<HTMLElement | null>,
  onLate: () => void = () => {},
): boolean {
  const near = useContext(NearContext);
  const [hasCome, setCome] = useState(() => !near || near.takeFirst());
  const watch = useEffectEvent(() => {
    const { current: row } = place;
    if (hasCome || !near || !row) return;
    if (near.isNeeded(row)) {
      setCome(true);
      return;
    }
    return near.watch(row, () => {
      onLate();
      setCome(true);
    });
  });
  useLayoutEffect(() => watch(), []);
  return hasCome;
}
