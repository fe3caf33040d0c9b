import { KelvoListIcon } from '../../../widgets/icons/list_icon';
import styles from './contact_entry_tile.module.css';

/** Stands where a person has an avatar: for an organisation, or for those who want to be friends. */
export function ContactEntryTile({ kind, size }: { kind: 'org' | 'newFriends'; size: 40 | 88 }) {
  const isOrg = kind === 'org';
  return (
    <span className={styles.tile} data-kind={kind} data-size={size}>
      <KelvoListIcon
        kind={isOrg ? 'orgFull' : 'userPlus'}
        size={isOrg ? 0.5 * size + 2 : 0.55 * size}
      />
    </span>
  );
}
