import { useLoadAtEnd } from '../../motion/list/list_edges';
import { KelvoListTail } from './list_tail';

/** The end of a list that has more: asks for it whenever it comes near the screen. */
export function MoreTail({
  loaded,
  failed,
  onMore,
  onRetry,
}: {
  /** Another one when something has been loaded: the end may still be on screen then. */
  loaded: unknown;
  failed: boolean;
  onMore: () => void;
  onRetry: () => void;
}) {
  const tail = useLoadAtEnd(onMore, { loaded, rests: failed });
  return (
    <div ref={tail}>
      <KelvoListTail failed={failed} onRetry={onRetry} />
    </div>
  );
}
