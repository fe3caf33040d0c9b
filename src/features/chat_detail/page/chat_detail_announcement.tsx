import { ContentSwap } from '../../../motion/content_swap';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { KelvoGroupDivided } from '../../../widgets/rows/group_divided';
import { KelvoPressableRow } from '../../../widgets/rows/pressable_row';
import styles from './chat_detail_announcement.module.css';

/** How a group's announcement begins; a tap leads to all of it. */
export function ChatDetailAnnouncement({ text, onClick }: { text: string; onClick: () => void }) {
  return (
    <KelvoGroupDivided>
      <KelvoPressableRow onClick={onClick}>
        <div className={styles.block}>
          <div className={styles.title}>
            群公告
            <span className={styles.chevron}>
              <KelvoLineIcon kind="chevRight" size={18} strokeWidth={1.6} />
            </span>
          </div>
          <ContentSwap swapKey={text}>
            <div className={styles.text}>{clampHardLines(text)}</div>
          </ContentSwap>
        </div>
      </KelvoPressableRow>
    </KelvoGroupDivided>
  );
}

/** The dots after the third line show only where that line is too long: here they tell of further ones. */
function clampHardLines(text: string): string {
  const lines = text.split('\n');
  return lines.length < 4 ? text : `${lines.slice(0, 3).join('\n')}…`;
}
