import { glyphOf } from '../../../core/glyph_util';
import { useProvider } from '../../../core/use_provider';
import { useRead } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import type { AgentArchiveView } from '../../../protocol/agent_archive';
import { accentOf } from '../../../widgets/chat_row/avatar_rules';
import { KelvoChatAvatar } from '../../../widgets/chat_row/chat_avatar';
import { ChatAvatarImage } from '../../../widgets/chat_row/chat_avatar_image';
import styles from './prompt_head.module.css';

/** Whose prompt it is; until the agent is loaded, as the contacts know it. */
export function PromptHead({ agentId, agent }: { agentId: string; agent?: AgentArchiveView }) {
  const contacts = useProvider(DataProviders.contactsRepository);
  const cache = useProvider(DataProviders.attachmentCache);
  const name = useRead(contacts.changes, () => agent?.name || contacts.nameOf(agentId));
  const avatar = useRead(contacts.changes, () => agent?.avatar || contacts.avatarOf(agentId));
  return (
    <div className={styles.head}>
      <KelvoChatAvatar
        kind="agent"
        accent={accentOf(agentId, true)}
        glyph={glyphOf(name ?? '') || '?'}
        size={40}
        glyphSize={16.8}
        cornerRadius={12}
        image={avatar && <ChatAvatarImage cache={cache} avatar={avatar} />}
      />
      <div className={styles.texts}>
        <div className={styles.name}>{name}</div>
        角色设定
      </div>
    </div>
  );
}
