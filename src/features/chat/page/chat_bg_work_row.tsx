/*
 * Draws one line for the background work of an agent from two sources: `row` for the name and the
 * text, `time` for how long it has run.
 */
import type { ValueListenable } from '../../../core/notifier';
import { useValue } from '../../../core/use_value';
import { KelvoBreatheDot } from '../../../widgets/loaders/breathe_dot';
import type { ChatBgWorkVm } from '../model/chat_item_vms';
import styles from './chat_bg_work_row.module.css';

/** What an agent does for the chat in the background, and for how long. */
export function ChatBgWorkRow({
  row,
  time,
}: {
  row: ValueListenable<ChatBgWorkVm>;
  /** Ticks. */
  time: ValueListenable<string>;
}) {
  // An empty name leaves out its element.
  const { name, text } = useValue(row);
  return (
    <div className={styles.row}>
      <KelvoBreatheDot size={8} className={styles.lamp} />
      {name && <b style={{ minWidth: `${Math.min(3, name.length)}em` }}>{name}</b>}
      <span className={styles.text}>{text}</span>
      <span className={styles.dot}>·</span>
      <Time text={time} />
    </div>
  );
}

/**
 * Listens to the time by itself, so that a tick renders this span again and not the whole row.
 */
function Time({ text }: { text: ValueListenable<string> }) {
  return <span className={styles.time}>{useValue(text)}</span>;
}
