import { type CSSProperties, useLayoutEffect, useRef } from 'react';
import type { ChatVideoPlayer } from './chat_video_player';

/** The moving picture; it takes the whole of its place. */
export function VideoPicture({
  player,
  ...place
}: {
  player: Pick<ChatVideoPlayer, 'showIn'>;
  className?: string;
  style?: CSSProperties;
}) {
  const element = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    if (element.current) return player.showIn(element.current);
  }, [player]);
  return <div ref={element} {...place} />;
}
