/*
 * Draws the avatar, name and one line of text at the head of an agent's page. Name and avatar fall
 * back separately to the contacts, so an agent that lacks one of them still shows the other as
 * loaded.
 */
import { useProvider } from '../../core/use_provider';
import { useRead } from '../../core/use_value';
import * as DataProviders from '../../data/data_providers';
import type { AgentArchiveView } from '../../protocol/agent_archive';
import { PersonAvatar } from '../../widgets/chat_row/person_avatar';
import styles from './agent_page_head.module.css';

/** Whose page it is, and what it is about; until the agent is loaded, as the contacts know it. */
export function AgentPageHead({
  agentId,
  agent,
  line,
}: {
  agentId: string;
  agent?: AgentArchiveView;
  line: string;
}) {
  const contacts = useProvider(DataProviders.contactsRepository);
  const knownName = useRead(contacts.changes, () => contacts.nameOf(agentId));
  const knownAvatar = useRead(contacts.changes, () => contacts.avatarOf(agentId));
  // `||` also passes over an empty name, which `??` would keep; with no name known the text is
  // empty.
  const name = agent?.name || knownName || '';
  return (
    <div className={styles.head}>
      <PersonAvatar
        person={{ id: agentId, name, avatar: agent?.avatar || knownAvatar, isAgent: true }}
        size={40}
      />
      <div className={styles.texts}>
        <div className={styles.name}>{name}</div>
        {line}
      </div>
    </div>
  );
}
