/*
 * Draws what stands in the place of the rows: a notice for an account without conversations, and a
 * skeleton while the first rows are read. Both follow the density, and the skeleton takes its row
 * height from the same function as the page.
 */
import { ArriveFade } from '../../motion/arrive_fade';
import { type ChatListDensity, rowHeightOf } from '../../widgets/chat_row/chat_list_density';
import { KelvoTabIcon } from '../../widgets/icons/tab_icon';
import { useTextScale } from '../../widgets/overlays/overlay_context';
import styles from './chat_list_placeholders.module.css';

/**
 * Visible text in the wider densities, and the icon's label where avatars leave no room for words.
 */
const noChats = '还没有会话';

/** What an account without conversations sees. */
export function NoChats({ density }: { density: ChatListDensity }) {
  return (
    <ArriveFade>
      <div className={styles.empty} data-density={density}>
        {density === 'avatar' ? (
          <span role="img" aria-label={noChats} data-testid="chat-list-empty-avatar-icon">
            <KelvoTabIcon kind="messages" size={32} />
          </span>
        ) : (
          noChats
        )}
      </div>
    </ArriveFade>
  );
}

const rowCount: Readonly<Record<ChatListDensity, number>> = { full: 8, compact: 10, avatar: 10 };

/** Stands for the rows while the first of them are read. */
export function ChatListSkeleton({ density }: { density: ChatListDensity }) {
  // Using the measure of the real rows keeps the places steady when they replace the skeleton.
  const height = rowHeightOf(density, useTextScale());
  const rows = Array.from({ length: rowCount[density] }, (_, i) => i);
  // Widths in percent, uneven but the same on each render. Row 3 of the full density gets 39 and
  // 66. The widths are also the keys of the bars, so the two of one row must differ: here they do,
  // as 6 * i never leaves 15 when divided by 30.
  const bars = (i: number) =>
    ({
      full: [((13 * i) % 30) + 30, ((7 * i) % 30) + 45],
      compact: [((19 * i) % 36) + 42],
      avatar: [],
    })[density];
  return (
    <div data-testid="chat-list-skeleton" aria-hidden>
      {rows.map((i) => (
        <div key={i} className={styles.row} style={{ height }} data-density={density}>
          <i className={styles.avatar} />
          {density !== 'avatar' && (
            <span className={styles.bars}>
              {bars(i).map((width) => (
                <i key={width} style={{ width: `${width}%` }} />
              ))}
            </span>
          )}
        </div>
      ))}
    </div>
  );
}
