import { useOwned } from '../../../core/use_owned';
import { useValue } from '../../../core/use_value';
import type { ChatViewController } from '../model/chat_view_controller';
import { HeardMessages } from '../model/heard_messages';

/** Has screen readers say what comes in. As names: texts would be found and copied a second time. */
export function HeardNews({ chat }: { chat: ChatViewController }) {
  const heard = useOwned(() => new HeardMessages(chat));
  const said = useValue(heard.said);
  return (
    <div aria-live="polite">
      {said.map(({ id, text }) => (
        <span key={id} role="img" aria-label={text} />
      ))}
    </div>
  );
}
