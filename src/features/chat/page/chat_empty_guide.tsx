import type { Listenable } from '../../../core/notifier';
import { useRead } from '../../../core/use_value';
import { ArriveFade } from '../../../motion/arrive_fade';
import { Pressable } from '../../../motion/pressable';
import { PersonAvatar } from '../../../widgets/chat_row/person_avatar';
import { KelvoTag } from '../../../widgets/controls/tag';
import type { ChatViewController } from '../model/chat_view_controller';
import styles from './chat_empty_guide.module.css';

const prompts = [
  '介绍一下你自己，你能帮我做些什么？',
  '帮我整理一份今天要做的事项清单',
  '每天早上 9 点主动给我汇报一次工作进展',
];

/** What the guide asks of the open chat. */
type ChatOfGuide = Pick<
  ChatViewController,
  'peerId' | 'peerIsAgent' | 'displayNameOf' | 'avatarUrlOf' | 'sessionProjectName'
> & {
  /** Tells when there is something new of the peer. */
  readonly header: Listenable;
  /** Tells of another session. */
  readonly headerSwitch: Listenable;
};

/** Who the agent is that the member has not talked with yet, and how to begin. Other chats are just empty. */
export function ChatEmptyGuide({
  chat,
  onPrompt,
}: {
  chat: ChatOfGuide;
  /** Absent where nothing can be written. */
  onPrompt: ((text: string) => void) | undefined;
}) {
  const agentId = useRead(chat.header, () => (chat.peerIsAgent ? chat.peerId : undefined));
  const name = useRead(chat.header, () => agentId && chat.displayNameOf(agentId));
  const avatar = useRead(chat.header, () => agentId && chat.avatarUrlOf(agentId));
  const projectName = useRead(chat.headerSwitch, () => chat.sessionProjectName);
  if (!agentId || !name) return null;
  return (
    <ArriveFade className={styles.guide} data-testid="flow-empty">
      <PersonAvatar
        person={{ id: agentId, name, avatar, isAgent: true }}
        size={64}
        glyphSize={26}
      />
      <div className={styles.name}>
        <span>{name}</span>
        <KelvoTag label="Agent" />
      </div>
      {projectName && (
        <div className={styles.session}>
          <KelvoTag label={`新会话 · ${projectName}`} look="accent" />
        </div>
      )}
      {onPrompt && (
        <div className={styles.prompts}>
          {prompts.map((prompt) => (
            <Pressable
              key={prompt}
              kind="chrome"
              className={styles.prompt}
              onClick={() => onPrompt(prompt)}
            >
              {prompt}
            </Pressable>
          ))}
        </div>
      )}
    </ArriveFade>
  );
}
