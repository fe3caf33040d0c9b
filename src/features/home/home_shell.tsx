import { useState } from 'react';
import { Emitter } from '../../core/notifier';
import { ChatListPage } from '../chat_list/chat_list_page';

export function HomeShell() {
  const [scrollToTop] = useState(() => new Emitter());
  return <ChatListPage onOpenChat={() => {}} onSearch={() => {}} scrollToTopSignal={scrollToTop} />;
}
