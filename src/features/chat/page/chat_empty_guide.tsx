import * as GlyphUtil from '../../../core/glyph_util';
import type { Listenable } from '../../../core/notifier';
import { useProvider } from '../../../core/use_provider';
import { useRead } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import { ArriveFade } from '../../../motion/arrive_fade';
import { Pressable } from '../../../motion/pressable';
import { accentOf } from '../../../widgets/chat_row/avatar_rules';
import { KelvoChatAvatar } from '../../../widgets/chat_row/chat_avatar';
import { ChatAvatarImage } from '../../../widgets/chat_row/chat_avatar_image';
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
  onPrompt: (text: string) => void;
}) {
  const cache = useProvider(DataProviders.attachmentCache);
  const agentId = useRead(chat.header, () => (chat.peerIsAgent ? chat.peerId : undefined));
  const name = useRead(chat.header, () => agentId && chat.displayNameOf(agentId));
  const avatar = useRead(chat.header, () => agentId && chat.avatarUrlOf(agentId));
  const projectName = useRead(chat.headerSwitch, () => chat.sessionProjectName);
  if (!agentId || !name) return null;
  return (
    <ArriveFade className={styles.guide}>
      <KelvoChatAvatar
        kind="agent"
        accent={accentOf(agentId, true)}
        glyph={GlyphUtil.glyphOf(name)}
        size={64}
        glyphSize={26}
        image={avatar && <ChatAvatarImage cache={cache} avatar={avatar} />}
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
    </ArriveFade>
  );
}
