/*
 * Draws the icon for a list density as one stroked path: a frame shared by all densities, joined
 * with the lines of the given one. Only `avatar` adds a second path, which is filled.
 */
import { IconCanvas } from '../icons/icon_canvas';
import { box, circle } from '../icons/path_data';
import type { ChatListDensity } from './chat_list_density';

const screen = box(3, 4, 21, 20, 3);
const lines: Readonly<Record<ChatListDensity, string>> = {
  full: 'M12.5 4v16M6 9h3.8M6 12.5h3.8M6 16h2.6',
  compact: 'M10 4v16M5.8 9.2h2M5.8 14.8h2',
  avatar: 'M8.5 4v16M13 9.5l2.5 2.5-2.5 2.5',
};
/**
 * Centred at the heights of the short lines in `compact`, 9.2 and 14.8.
 */
const heads = circle(5.8, 9.2, 1.1) + circle(5.8, 14.8, 1.1);

/** Pictures how wide the list is beside a conversation. */
export function ChatListDensityIcon({ density, size }: { density: ChatListDensity; size: number }) {
  return (
    <IconCanvas size={size} strokeWidth={1.9}>
      <path d={screen + lines[density]} />
      {density === 'avatar' && <path d={heads} fill="currentColor" stroke="none" />}
    </IconCanvas>
  );
}
