/*
 * Shows the controller's tail as a button, a loader or an error with a retry, and nothing once no
 * older events are left. Button and retry both call loadMore; a failed page leaves the cursor as
 * it was, so the retry asks for the same page.
 */
import { useValue } from '../../../../core/use_value';
import { useBusyGrace } from '../../../../motion/busy_grace';
import { ContentSwap } from '../../../../motion/content_swap';
import { Pressable } from '../../../../motion/pressable';
import { KelvoSpinLoader } from '../../../../widgets/loaders/spin_loader';
import type { ProjectFeedController } from './project_feed_controller';
import styles from './project_feed_tail_row.module.css';

/** The end of the feed, while there are older events. */
export function ProjectFeedTailRow({ feed }: { feed: ProjectFeedController }) {
  const tail = useValue(feed.tail);
  const spins = useBusyGrace(tail === 'loading');
  if (tail === 'none') return null;
  // Until the grace hook reports busy, a running load still looks like 'more', so the button stays
  // instead of giving way to the loader at once. That is why the button is disabled by tail and
  // not by look. A retry after a failure passes through this state too.
  const look = tail === 'loading' && !spins ? 'more' : tail;
  const load = () => void feed.loadMore();
  return (
    <div data-testid="pfd-tail">
      <ContentSwap swapKey={look}>
        {look === 'more' && (
          <Pressable
            kind="text"
            className={styles.more}
            disabled={tail === 'loading'}
            onClick={load}
          >
            加载更早的动态
          </Pressable>
        )}
        {look === 'loading' && (
          <div className={styles.tail} role="status">
            <KelvoSpinLoader size={16} />
            正在载入更早的动态…
          </div>
        )}
        {look === 'failed' && (
          <div className={styles.tail} role="alert">
            <span className={styles.failed}>更早的动态没能载入，请检查网络</span>
            <Pressable
              kind="text"
              className={styles.retry}
              data-testid="pfd-tail-retry"
              onClick={load}
            >
              重试
            </Pressable>
          </div>
        )}
      </ContentSwap>
    </div>
  );
}
