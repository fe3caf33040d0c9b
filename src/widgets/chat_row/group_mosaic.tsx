import type { ReactNode } from 'react';
import { FadeOverSwap } from '../../motion/content_swap';
import styles from './chat_avatar.module.css';
import type { ChatMosaicCell } from './chat_row_vm';
import { mosaicLayout } from './mosaic_layout';

/** Makes the picture of a member from what the record calls "avatar". */
export type AvatarPicture = (avatar: string) => ReactNode;

/** The avatar of a group: its members side by side. Whoever becomes known or changes fades in. */
export function KelvoGroupMosaic({
  cells,
  size,
  picture,
}: {
  cells: readonly ChatMosaicCell[];
  size: number;
  picture?: AvatarPicture;
}) {
  const { cell, places } = mosaicLayout(cells.length, size);
  const glyphSize = cell < 16 ? 0 : cell < 40 ? 10 : 15;
  const shown = cells.slice(0, places.length);
  return (
    <FadeOverSwap swapKey={shown.map(signatureOf).join()} className={styles.mosaic}>
      {shown.map((member, i) => (
        <span
          key={member.memberId}
          className={styles.cell}
          style={{ ...places[i], width: cell, height: cell, fontSize: glyphSize }}
          data-kind={member.kind}
          data-accent={member.accent}
          data-dot={glyphSize === 0 || undefined}
        >
          {glyphSize > 0 && member.glyph}
          {member.avatar && picture?.(member.avatar)}
        </span>
      ))}
    </FadeOverSwap>
  );
}

function signatureOf({ memberId, kind, accent, glyph, avatar = '' }: ChatMosaicCell): string {
  return [memberId, kind, accent, glyph, avatar].join('|');
}
