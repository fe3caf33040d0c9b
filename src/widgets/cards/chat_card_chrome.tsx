import type { ReactNode } from 'react';
import * as GlyphUtil from '../../core/glyph_util';
import type { ChatPresenceDot } from '../chat_row/chat_row_vm';
import { PersonAvatar } from '../chat_row/person_avatar';
import { KelvoLineIcon, type KelvoLineIconKind } from '../icons/line_icon';
import styles from './chat_card_chrome.module.css';
import { identityOf } from './chat_card_identity';
import './chat_card_tokens.css';

/*
 * What cards in conversations and on project pages are drawn from, read as `<ChatCardChrome.Shell>`. A `<b>` in
 * a line stands out from it.
 */

/** The colour of a card's first icon. */
export type ChatCardTone = 'mute' | 'plain' | 'ok' | 'bad' | 'warn';

/** The card itself; its class may set another `padding`. */
export function Shell({ className = '', children }: { className?: string; children: ReactNode }) {
  return <div className={`${styles.shell} ${className}`}>{children}</div>;
}

/** What happened, and when. */
export function Head({
  icon,
  tone,
  trailing,
  children,
}: {
  icon: KelvoLineIconKind;
  tone: ChatCardTone;
  trailing: string;
  children: ReactNode;
}) {
  return (
    <div className={styles.head}>
      <span className={styles.tone} data-tone={tone}>
        <KelvoLineIcon kind={icon} size={16} />
      </span>
      <span className={styles.narrative}>{children}</span>
      <time>{trailing}</time>
    </div>
  );
}

export function Title({ cancelled = false, text }: { cancelled?: boolean; text: string }) {
  return (
    <div className={styles.title} data-cancelled={cancelled || undefined}>
      {text}
    </div>
  );
}

export function Note({ children }: { children: ReactNode }) {
  return <div className={styles.note}>{children}</div>;
}

/** An inner block: a mark, beside it a text, and what belongs under the text. */
export function Block({
  lead,
  text,
  lines,
  secondary = false,
  below,
}: {
  lead: ReactNode;
  text: string;
  /** The most that are shown. */
  lines?: number;
  secondary?: boolean;
  below?: ReactNode;
}) {
  return (
    <div className={styles.block} data-secondary={secondary || undefined}>
      {lead}
      <div className={styles.blockText}>
        <div className={lines ? styles.clamped : undefined} style={{ WebkitLineClamp: lines }}>
          {text}
        </div>
        {below}
      </div>
    </div>
  );
}

export function DoneTick() {
  return (
    <span className={`${styles.disc} ${styles.done}`}>
      <KelvoLineIcon kind="check" size={10} />
    </span>
  );
}

export function QuestionMark({ mute = false }: { mute?: boolean }) {
  return <span className={`${styles.disc} ${mute ? styles.mute : styles.question}`}>?</span>;
}

/** Names the project, or what else the icon stands for. Its class may set `background` and `max-width`. */
export function Chip({
  text,
  icon = 'folder',
  className = '',
}: {
  text: string;
  icon?: KelvoLineIconKind;
  className?: string;
}) {
  return (
    <span className={`${styles.chip} ${className}`}>
      <KelvoLineIcon kind={icon} size={12} />
      <span>{text}</span>
    </span>
  );
}

/** A place in a queue. */
export function QposBadge({ position }: { position: number }) {
  return <span className={styles.position}>{position}</span>;
}

/** The picture of somebody, or the first character of their name; without an id, that nobody is there. */
export function Avatar({
  id,
  name,
  size,
  explicitType,
  avatarUrl,
  dot,
}: {
  id: string | undefined;
  name: string | undefined;
  size: number;
  /** As for `identityOf`. */
  explicitType?: string;
  avatarUrl?: string;
  dot?: ChatPresenceDot;
}) {
  if (!id) {
    return (
      <span className={`${styles.avatar} ${styles.nobody}`} style={{ width: size, height: size }}>
        <KelvoLineIcon kind="user" size={0.55 * size} />
      </span>
    );
  }
  const glyph = GlyphUtil.glyphOf(name ?? '') || '?';
  const fontSize = glyphSizeOf(size);
  const identity = identityOf(id, explicitType);
  if (identity === 'neutral') {
    return (
      <span className={styles.avatar} style={{ width: size, height: size, fontSize }} aria-hidden>
        {glyph}
      </span>
    );
  }
  return (
    <PersonAvatar
      person={{ id, name: name ?? '', avatar: avatarUrl, isAgent: identity === 'agent' }}
      size={size}
      glyphSize={fontSize}
      dot={dot}
      dotSize={12}
      dotRing={2.5}
    />
  );
}

function glyphSizeOf(size: number): number {
  if (size >= 48) return 19;
  if (size >= 40) return 15;
  if (size >= 32) return 13;
  return size >= 24 ? 11 : 10;
}
