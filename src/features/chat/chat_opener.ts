import { type Provider, provider } from '../../core/providers';
import type { PageEntry, PageStack } from '../../motion/pages/page_stack';
import type { ChatToOpen } from './open';

/** `openChat`, for what a conversation itself can open: that cannot import it. Start-up gives it. */
export const chatOpener: Provider<(stack: PageStack, chat: ChatToOpen) => PageEntry> = provider(
  'chatOpener',
  () => {
    throw new Error('chatOpener 须在 main 引导期 override');
  },
);
