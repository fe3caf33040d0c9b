import type { ReactNode } from 'react';
import { ArriveFade } from '../../../motion/arrive_fade';
import { MotionBadge } from '../../../motion/motion_badge';
import { Pressable } from '../../../motion/pressable';
import { type Person, PersonAvatar } from '../../../widgets/chat_row/person_avatar';
import { countText } from '../../../widgets/controls/count_text';
import { KelvoTag } from '../../../widgets/controls/tag';
import { KelvoSpinLoader } from '../../../widgets/loaders/spin_loader';
import styles from './contact_row.module.css';
import { usePresenceDot } from './presence_dot';

interface RowProps {
  name: string;
  subtitle?: string;
  /** A tablet shows beside the list what the row leads to. */
  selected?: boolean;
  /** Another row of the same kind stands above it. */
  divided?: boolean;
  onClick?: () => void;
  'data-testid'?: string;
}

/** One line of a list of contacts: an organisation, the requests, or a person (see `PersonRow`). */
export function ContactRow({
  leading,
  name,
  subtitle,
  isAgent = false,
  selected = false,
  divided = false,
  badge = 0,
  opening = false,
  ...button
}: RowProps & {
  /** The avatar, or the tile in its place. */
  leading: ReactNode;
  isAgent?: boolean;
  /** How much waits there for the member. */
  badge?: number;
  /** The chat with this contact is being opened. */
  opening?: boolean;
}) {
  return (
    <Pressable
      {...button}
      kind="chrome"
      className={styles.row}
      aria-current={selected || undefined}
      aria-busy={opening || undefined}
      data-selected={selected || undefined}
      data-divided={divided || undefined}
    >
      {leading}
      <span className={styles.texts}>
        <span className={styles.line}>
          <span className={styles.name}>{name}</span>
          {isAgent && <KelvoTag label="Agent" look={selected ? 'inverted' : 'neutral'} />}
        </span>
        {subtitle && <span className={styles.subtitle}>{subtitle}</span>}
      </span>
      <MotionBadge count={badge}>
        {(count) => <span className={styles.badge}>{countText(count)}</span>}
      </MotionBadge>
      {opening && (
        <ArriveFade className={styles.spinner}>
          <KelvoSpinLoader size={14} />
        </ArriveFade>
      )}
    </Pressable>
  );
}

/** Somebody with whom the member can talk, with a live presence dot. */
export function PersonRow({
  person,
  ...row
}: Omit<RowProps, 'name'> & { person: Person; opening?: boolean }) {
  const { id, name, isAgent } = person;
  const dot = usePresenceDot(id, isAgent);
  return (
    <ContactRow
      {...row}
      name={name}
      isAgent={isAgent}
      leading={<PersonAvatar person={person} size={40} dot={dot} dotSize={12} dotInset={-1} />}
    />
  );
}

/** Stands for rows that are still being loaded. */
export function ContactRowSkeleton({ rows }: { rows: number }) {
  const indexes = Array.from({ length: rows }, (_, i) => i);
  return indexes.map((i) => (
    <div key={i} className={styles.skeleton} aria-hidden>
      <i />
      <span>
        <i style={{ width: `${((13 * i) % 30) + 30}%` }} />
        <i style={{ width: `${((7 * i) % 20) + 20}%` }} />
      </span>
    </div>
  ));
}
