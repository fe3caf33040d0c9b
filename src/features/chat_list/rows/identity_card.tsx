/*
 * Draws one conversation as a glass card: avatar, title, tags and time on top, then the preview,
 * then pills for what waits. The preview and the pills are left out as whole blocks when they have
 * nothing to show, so no empty box takes up space. The card keeps no state and listens to nothing
 * itself: it shows the `row` it was given, and a newer one has to be passed in.
 */
import type { ReactNode } from 'react';
import { ChatRowTags } from '../../../widgets/chat_row/chat_row_tags';
import type { ChatRowVm } from '../../../widgets/chat_row/chat_row_vm';
import type { AvatarPicture } from '../../../widgets/chat_row/group_mosaic';
import { RowAvatar } from '../../../widgets/chat_row/row_avatar';
import { countText } from '../../../widgets/controls/count_text';
import { KelvoDecisionQ } from '../../../widgets/controls/decision_mark';
import { KelvoGlassSurface } from '../../../widgets/glass/glass_surface';
import styles from './identity_card.module.css';

/** Who the conversation is with and what waits in it, readable also when the row is only an avatar. */
export function IdentityCard({ row, picture }: { row: ChatRowVm; picture?: AvatarPicture }) {
  // The two are independent. Three open decisions with the badge `num` give two pills, and no
  // decisions with the badge `none` leave out the whole strip. `num` shows the text of the badge,
  // while `dot` says only that something is unread.
  const { openDecisions, badge } = row;
  return (
    <KelvoGlassSurface
      glassKind="thick"
      radius={18}
      className={styles.card}
      data-testid="chat-row-identity-card"
    >
      <div className={styles.head}>
        <RowAvatar vm={row} size={40} picture={picture} className={styles.avatar} />
        <div className={styles.who}>
          <div className={styles.title}>{row.title}</div>
          <div className={styles.tags}>
            <ChatRowTags vm={row} />
            {row.time && <span className={styles.time}>{row.time}</span>}
          </div>
        </div>
      </div>
      {(row.previewPrefix || row.preview) && (
        <div className={styles.preview}>
          {row.previewPrefix && <b>{row.previewPrefix} </b>}
          {row.preview}
        </div>
      )}
      {(openDecisions > 0 || badge !== 'none') && (
        <div className={styles.pills}>
          {openDecisions > 0 && (
            <Pill look="decisions">
              <KelvoDecisionQ diameter={12} />
              {countText(openDecisions)} 件等你定
            </Pill>
          )}
          {badge === 'num' && <Pill look="unread">{row.badgeText} 未读</Pill>}
          {badge === 'dot' && <Pill look="muted">免打扰 · 有未读</Pill>}
        </div>
      )}
    </KelvoGlassSurface>
  );
}

/**
 * The look is written to `data-look`, where a style rule can select it. It is a plain string, so
 * the compiler does not check it against the looks in use.
 */
function Pill({ look, children }: { look: string; children: ReactNode }) {
  return (
    <span className={styles.pill} data-look={look}>
      {children}
    </span>
  );
}
