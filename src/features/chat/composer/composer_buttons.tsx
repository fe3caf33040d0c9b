/*
 * Draws the composer's icon buttons, and the slot that either sends or stops. `SendSlot` works out
 * its form from the written text, the staged pictures and the chat's stop targets; like
 * `IconButton`, it passes the form to `FormSwap` as the key of the swap. Nothing is stored here: a
 * press goes to the composer or to the callback that came in.
 */
import type { ReactNode, Ref } from 'react';
import { useRead, useValue } from '../../../core/use_value';
import { PreserveSwitcher } from '../../../motion/content_swap';
import { Pressable } from '../../../motion/pressable';
import { ChatIcon } from '../../../widgets/icons/chat_icon';
import { KelvoLineIcon, type KelvoLineIconKind } from '../../../widgets/icons/line_icon';
import type { ChatViewController } from '../model/chat_view_controller';
import styles from './composer_buttons.module.css';
import type { ComposerState } from './composer_state';

export function IconButton({
  icon,
  label,
  lit = false,
  onClick,
  ref,
}: {
  /** Another icon takes the place of the old one with a pop. */
  icon: KelvoLineIconKind;
  label: string;
  /** What the button opened is still there. */
  lit?: boolean;
  onClick: () => void;
  ref?: Ref<HTMLButtonElement>;
}) {
  return (
    <Pressable
      kind="send"
      ref={ref}
      className={styles.target}
      data-lit={lit || undefined}
      aria-label={label}
      onClick={onClick}
    >
      <FormSwap form={icon}>
        <KelvoLineIcon kind={icon} size={24} />
      </FormSwap>
    </Pressable>
  );
}

/** Sends what there is to be sent; while there is nothing, it stops the agents that are at work. */
export function SendSlot({
  chat,
  composer,
  onStop,
}: {
  chat: ChatViewController;
  composer: ComposerState;
  onStop: () => void;
}) {
  const { text } = composer.input;
  // Blank space counts as no text, as in `send`, which trims too: with three spaces and no
  // picture, a press does nothing.
  const hasText = useRead(text, (text) => text.value.trim() !== '');
  const canSend = useValue(composer.staged).length > 0 || hasText;
  // Something to send wins over stopping: while an agent works, typing one letter turns stop into
  // send, and clearing it turns it back. The hook stands before `&&` so that it runs on every
  // render, as React requires.
  const canStop = useValue(chat.hasStopTargets) && !canSend;
  // Until the answer comes the button keeps its form but has no click handler.
  const stopping = useValue(composer.stopping);
  return (
    <FormSwap form={canStop ? 'stop' : 'send'}>
      {canStop ? (
        <Pressable
          kind="send"
          className={styles.target}
          data-busy={stopping || undefined}
          aria-label="停止"
          onClick={stopping ? undefined : onStop}
        >
          <span className={styles.stopFace}>
            <ChatIcon kind="stop" size={16} />
          </span>
        </Pressable>
      ) : (
        <Pressable
          kind="send"
          className={styles.target}
          aria-label="发送"
          onClick={canSend ? () => composer.send() : undefined}
        >
          <span className={styles.sendFace} data-active={canSend || undefined}>
            <KelvoLineIcon kind="up" size={18} />
          </span>
        </Pressable>
      )}
    </FormSwap>
  );
}

/**
 * Only a new `form` changes the key. A button that turns busy or active keeps its key.
 */
function FormSwap({ form, children }: { form: string; children: ReactNode }) {
  return (
    <PreserveSwitcher swapKey={form} look={styles.form}>
      {children}
    </PreserveSwitcher>
  );
}
