import type { ReactNode } from 'react';
import { ContentSwap, PreserveSwitcher } from '../../motion/content_swap';
import styles from './chat_card_swap.module.css';

/** `pop` is for small marks, `land` for blocks below the body of a card, `swap` for a line that is replaced. */
export type ChatCardMotionKind = 'pop' | 'land' | 'swap';

/**
 * A part of a card that changes while the member looks on. Another `swapKey` brings the new content in; `place-items`
 * of its class says where contents of different sizes stand.
 */
export function ChatCardSwap({
  kind,
  ...swap
}: {
  kind: ChatCardMotionKind;
  swapKey: unknown;
  className?: string;
  children: ReactNode;
}) {
  return kind === 'swap' ? (
    <ContentSwap {...swap} />
  ) : (
    <PreserveSwitcher {...swap} look={styles[kind]} />
  );
}
