import * as FailText from '../../../core/fail_text';
import type { ChatHistory } from '../model/chat_history';

interface SessionChoice {
  readonly history: Pick<ChatHistory, 'showSession'>;
  /** Whether anybody still looks at the conversation. */
  readonly isShown: () => boolean;
  readonly tell: (text: string) => void;
}

/** Has the conversation show the session of a project, or the everyday one; failures are told. */
export async function chooseSession(scope: string, choice: SessionChoice): Promise<void> {
  const tell = (text: string) => {
    if (choice.isShown()) choice.tell(text);
  };
  try {
    const hasCome = await choice.history.showSession(scope);
    if (!hasCome) tell('会话已切换，历史拉取失败，重进会话可重试');
  } catch (error) {
    tell(FailText.wordsOf(error) ?? '切换会话失败，请重试');
  }
}
