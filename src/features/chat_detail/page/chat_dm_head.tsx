import { TextSwap } from '../../../motion/content_swap';
import { Pressable } from '../../../motion/pressable';
import { FaceAvatar } from '../../../widgets/chat_row/person_avatar';
import { KelvoTag } from '../../../widgets/controls/tag';
import { KelvoBreatheDot } from '../../../widgets/loaders/breathe_dot';
import { useBarHeading } from '../../../widgets/pages/contacts_nav_scaffold';
import type { ChatDmHeadVm } from '../model/chat_detail_vms';
import styles from './chat_head.module.css';

/** Who the chat is with. */
export function ChatDmHead({
  head,
  onAvatarTap,
}: {
  head: ChatDmHeadVm;
  onAvatarTap: (anchor: DOMRect) => void;
}) {
  const { name, isAgent, glyph, handle, dot, statusText, bio, deactivated } = head;
  const heading = useBarHeading();
  return (
    <div className={styles.head} data-gone={deactivated || undefined}>
      {deactivated ? (
        <span className={styles.gone} data-agent={isAgent || undefined} aria-hidden>
          {glyph}
        </span>
      ) : (
        <Pressable
          kind="object"
          aria-label={`${name}的资料`}
          onClick={({ currentTarget }) => onAvatarTap(currentTarget.getBoundingClientRect())}
        >
          <FaceAvatar
            face={head}
            size={88}
            glyphSize={36}
            dot={dot}
            dotSize={20}
            dotRing={3}
            dotInset={0}
            className={styles.avatar}
          />
        </Pressable>
      )}
      <div ref={heading} className={styles.name}>
        <h2>{name}</h2>
        {isAgent && <KelvoTag label="Agent" size="large" />}
      </div>
      {handle && <div className={styles.handle}>{handle}</div>}
      {deactivated && <span className={styles.pill}>已注销</span>}
      {!deactivated && statusText && (
        <div className={styles.status}>
          <span className={styles.dot} data-dot={dot}>
            {dot === 'busy' && <KelvoBreatheDot size={8} />}
          </span>
          <TextSwap text={statusText} className={styles.statusText} />
        </div>
      )}
      {!deactivated && bio && <p className={styles.bio}>{bio}</p>}
    </div>
  );
}
