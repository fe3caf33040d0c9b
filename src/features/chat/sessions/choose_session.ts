import { KelvoApiError } from '../../../core/kelvo_api_error';
import type { ChatSessionStore } from '../../../data/messages/chat_session_store';

interface SessionChoice {
  readonly channelId: string;
  readonly sessions: Pick<ChatSessionStore, 'switchSession' | 'performSessionSwitch'>;
  /** Whether anybody still looks at the conversation. */
  readonly isShown: () => boolean;
  readonly tell: (text: string) => void;
}

/** Has the conversation show the session of a project, or the everyday one; failures are told. */
export async function chooseSession(scope: string, choice: SessionChoice): Promise<void> {
  const { channelId, sessions, isShown } = choice;
  const tell = (text: string) => {
    if (isShown()) choice.tell(text);
  };
  try {
    if (!(await sessions.switchSession(channelId, scope)) || !isShown()) return;
  } catch (error) {
    return tell(KelvoApiError.textOf(error, '切换会话失败，请重试'));
  }
  if (!(await sessions.performSessionSwitch(channelId))) {
    tell('会话已切换，历史拉取失败，重进会话可重试');
  }
}
