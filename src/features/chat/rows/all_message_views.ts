import type { ChatMessageViews } from './message_views';
import { PlainImage } from './plain_image';

/** For `ChatMessageRow`: what shows each kind of message that is more than words. */
export const allMessageViews: ChatMessageViews = {
  image: PlainImage,
};
