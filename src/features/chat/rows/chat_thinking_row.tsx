/*
 * Puts a wave into a message frame beside the agent's face, both fed live from the row's
 * listenable. The indicator is a component of its own because `AgentWords` also shows it, for an
 * answer that streams but has no text yet.
 */
import type { ValueListenable } from '../../../core/notifier';
import { useRead, useValue } from '../../../core/use_value';
import { useMotionReduce } from '../../../motion/motion_scope';
import { FaceAvatar } from '../../../widgets/chat_row/person_avatar';
import { KelvoThinkWave } from '../../../widgets/loaders/think_wave';
import type { ChatThinkingVm } from '../model/chat_item_vms';
import styles from './chat_thinking_row.module.css';
import bubble from './message_bubble.module.css';
import { MessageFrame } from './message_frame';
import type { ChatOfRows } from './message_views';

/** An agent that is at work for the chat and has not begun its reply. */
export function ChatThinkingRow({
  row,
  chat,
}: {
  row: ValueListenable<ChatThinkingVm>;
  chat: Pick<ChatOfRows, 'header' | 'isDm'>;
}) {
  const { name, accent, glyph, avatarUrl, folded } = useValue(row);
  // Read through `header`, which tells when `isDm` becomes known, so the name can go without a
  // change of `row`.
  const isDm = useRead(chat.header, () => chat.isDm);
  return (
    <MessageFrame
      folded={folded}
      avatar={
        <FaceAvatar face={{ isAgent: true, accent, glyph, avatarUrl }} size={40} glyphSize={15} />
      }
      name={isDm || folded ? undefined : name}
      isAgent
    >
      <div className={bubble.bubble}>
        <ChatThinkingIndicator />
      </div>
    </MessageFrame>
  );
}

export function ChatThinkingIndicator() {
  // `undefined` leaves `data-still` off, whereas React would write `false` out as the text
  // "false".
  const reduce = useMotionReduce();
  return (
    <div
      className={styles.indicator}
      role="status"
      aria-label="正在思考"
      data-still={reduce || undefined}
    >
      <KelvoThinkWave />
    </div>
  );
}
