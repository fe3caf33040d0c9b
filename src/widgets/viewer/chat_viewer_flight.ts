import type { Offset, Size } from './chat_viewer_transform';

/** Where something is seen, by its middle. */
export interface Spot {
  readonly middle: Offset;
  readonly size: Size;
}

/** Of the frames in a conversation. */
const cornerRadius = 16;

/**
 * The look of a picture on its way from its frame in the conversation (`v` is 0) to its place on the whole screen
 * (`v` is 1). `resting` is its element without this look. The frame may cut it: it is uncovered on the way.
 */
export function flightLook(resting: Spot, frame: Spot, place: Spot, v: number) {
  const mix = (from: number, to: number) => from + (to - from) * v;
  const width = mix(frame.size.width, place.size.width);
  const height = mix(frame.size.height, place.size.height);
  const x = mix(frame.middle.x, place.middle.x) - resting.middle.x;
  const y = mix(frame.middle.y, place.middle.y) - resting.middle.y;
  const scale = Math.max(width / resting.size.width, height / resting.size.height);
  const cutX = (resting.size.width - width / scale) / 2;
  const cutY = (resting.size.height - height / scale) / 2;
  const radius = (cornerRadius * (1 - v)) / scale;
  return {
    transform: `translate(${x}px, ${y}px) scale(${scale})`,
    clipPath: v < 1 ? `inset(${cutY}px ${cutX}px round ${radius}px)` : '',
  };
}
