import { TextSwap } from '../../../motion/content_swap';
import { Pressable } from '../../../motion/pressable';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import styles from './contacts_section_header.module.css';

/** Names a part of a list, and stays below the bar while that is on screen. */
export function ContactsSectionHeader({
  title,
  count,
  highlighted = false,
  add,
}: {
  title: string;
  count?: number;
  /** Something there waits for the member. */
  highlighted?: boolean;
  add?: { readonly label: string; readonly run: () => void };
}) {
  return (
    <div className={styles.header} data-highlighted={highlighted || undefined}>
      <h2 className={styles.title}>{title}</h2>
      {count !== undefined && <TextSwap text={`${count}`} className={styles.count} />}
      {add && (
        <Pressable
          kind="text"
          className={styles.add}
          aria-label={add.label}
          data-testid="contacts-section-add"
          onClick={add.run}
        >
          <KelvoLineIcon kind="plus" size={20} />
        </Pressable>
      )}
    </div>
  );
}
