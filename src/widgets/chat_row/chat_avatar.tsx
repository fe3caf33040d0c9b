import type { CSSProperties, ReactNode } from 'react';
import { KelvoBreatheDot } from '../loaders/breathe_dot';
import styles from './chat_avatar.module.css';
import type {
  ChatAccentColor,
  ChatAvatarKind,
  ChatMosaicCell,
  ChatPresenceDot,
} from './chat_row_vm';
import { type AvatarPicture, KelvoGroupMosaic } from './group_mosaic';

interface AvatarMeasures {
  size: number;
  glyphSize?: number;
  /** Of an agent's square. */
  cornerRadius?: number;
  dotSize?: number;
  dotRing?: number;
  /** From the lower right corner; negative values lie outside. */
  dotInset?: number;
}

export interface AvatarLook extends AvatarMeasures {
  dot?: ChatPresenceDot;
  /** May set `--ring-color`, that of what lies behind the dot. */
  className?: string;
}

/**
 * A person is a disc, an agent a rounded square, a group its members. The glyph shows until the picture does, and
 * stays when there is none.
 */
export function KelvoChatAvatar({
  kind,
  accent,
  glyph,
  dot = 'none',
  image,
  mosaic = [],
  picture,
  className = '',
  ...measures
}: {
  kind: ChatAvatarKind;
  accent: ChatAccentColor;
  glyph: string;
  /** Covers the glyph. */
  image?: ReactNode;
  /** The members of a group. */
  mosaic?: readonly ChatMosaicCell[];
  /** Makes the members' pictures. */
  picture?: AvatarPicture;
} & AvatarLook) {
  const { size, glyphSize = Math.round(0.4 * size), cornerRadius = 0.3 * size } = measures;
  return (
    <span
      className={`${styles.avatar} ${className}`}
      style={{ width: size, height: size }}
      aria-hidden
    >
      {kind === 'group' ? (
        <KelvoGroupMosaic cells={mosaic} size={size} picture={picture} />
      ) : (
        <span
          className={styles.face}
          style={{ fontSize: glyphSize, borderRadius: kind === 'agent' ? cornerRadius : '50%' }}
          data-accent={accent}
        >
          {glyph}
          {image}
        </span>
      )}
      {dot !== 'none' && <PresenceDot dot={dot} agent={kind === 'agent'} {...measures} />}
    </span>
  );
}

function PresenceDot({
  dot,
  agent,
  dotSize = 14,
  dotRing = 2,
  dotInset = agent ? -3 : -2,
}: { dot: ChatPresenceDot; agent: boolean } & AvatarMeasures) {
  const style = {
    '--inset': `${dotInset}px`,
    '--dot': `${dotSize}px`,
    '--ring-width': `${dotRing}px`,
  };
  return (
    <span className={styles.presence} style={style as CSSProperties} data-dot={dot}>
      {dot === 'busy' && <KelvoBreatheDot size={dotSize} />}
    </span>
  );
}
