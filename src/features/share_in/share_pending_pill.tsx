/*
 * Shows how many shared things are waiting to be sent, with thumbnails of up to three, and draws
 * nothing while the inbox has no pending batch.
 */
import { useProvider } from '../../core/use_provider';
import { useValue } from '../../core/use_value';
import * as ShareInProviders from '../../data/share_in/share_in_providers';
import { entriesOf } from '../../data/share_in/share_item_rule';
import { ArriveFade } from '../../motion/arrive_fade';
import styles from './share_pending_pill.module.css';
import { ShareThumb } from './share_thumb';

export function SharePendingPill() {
  const batch = useValue(useProvider(ShareInProviders.shareInbox).pending);
  if (!batch) return null;
  const entries = entriesOf(batch);
  // Keyed by `dir`, so that another batch mounts the fade afresh. The `aria-label` carries the
  // count, which is why both inner parts are hidden from assistive technology.
  return (
    <ArriveFade key={batch.dir}>
      <div
        className={styles.pill}
        role="status"
        aria-label={`${entries.length} 项待发送`}
        data-testid="share-pending-pill"
      >
        {entries.length > 0 && (
          <span className={styles.thumbs} aria-hidden>
            {entries.slice(0, 3).map((entry) => (
              <ShareThumb key={entry.at} entry={entry} size={24} />
            ))}
          </span>
        )}
        <span aria-hidden>{entries.length} 项待发送</span>
      </div>
    </ArriveFade>
  );
}
