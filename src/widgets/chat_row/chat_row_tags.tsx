/*
 * Shows up to three tags, in a fixed order: agent, project, device. A tag is left out when its
 * field is false, missing or empty, so a row may show none.
 */
import { KelvoListIcon } from '../icons/list_icon';
import styles from './chat_row_tags.module.css';
import type { ChatRowVm } from './chat_row_vm';

/** What a conversation is, beside its title. */
export function ChatRowTags({ vm, inverted = false }: { vm: ChatRowVm; inverted?: boolean }) {
  // React omits an undefined attribute but would write false out as "false", which a selector for
  // the bare attribute still matches.
  const look = inverted || undefined;
  return (
    <>
      {vm.isAgent && (
        <span className={styles.tag} data-agent data-inverted={look}>
          Agent
        </span>
      )}
      {vm.projectName && (
        <span className={styles.tag} data-project data-inverted={look}>
          <span className={styles.text}>{vm.projectName}</span>
        </span>
      )}
      {vm.deviceText && (
        <span className={styles.tag} data-inverted={look}>
          <KelvoListIcon kind="monitor" size={11} />
          <span className={styles.text}>{vm.deviceText}</span>
        </span>
      )}
    </>
  );
}
