/*
 * Wraps a picture in a button that opens the profile of its user, growing from an anchor measured
 * after the press.
 */
import type { ReactNode } from 'react';
import { Pressable } from '../../../motion/pressable';
import * as KeyboardSettle from '../../../widgets/keyboard/keyboard_settle';
import { useOverlayHost } from '../../../widgets/overlays/overlay_context';
import { useChatPage } from '../chat_page_seam';
import styles from './chat_message_row.module.css';

/** Somebody's picture, which leads to their profile. */
export function ProfileButton({
  userId,
  isAgent,
  label,
  children,
}: {
  userId: string;
  isAgent: boolean;
  label: string;
  children: ReactNode;
}) {
  const page = useChatPage();
  const { metrics } = useOverlayHost();
  // Takes the element and not the event, because React clears `currentTarget` once the handler has
  // returned.
  const open = async (button: Element) => {
    // The measuring is asynchronous and may yield no anchor; then no profile opens.
    const anchor = await KeyboardSettle.anchorOf(button, metrics);
    if (anchor) page.openProfile({ userId, isAgent, anchor });
  };
  return (
    <Pressable
      kind="object"
      className={styles.profile}
      aria-label={label}
      onClick={({ currentTarget }) => void open(currentTarget)}
    >
      {children}
    </Pressable>
  );
}
