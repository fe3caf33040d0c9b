import { ArriveFade } from '../../motion/arrive_fade';
import { Pressable } from '../../motion/pressable';
import { KelvoLineIcon } from '../icons/line_icon';
import { KelvoSpinLoader } from '../loaders/spin_loader';
import styles from './list_tail.module.css';

/** The end of a list that loads more: at work, or failed and, with `onRetry`, ready to try again. */
export function KelvoListTail({
  failed,
  text = failed ? '加载失败' : '加载更多…',
  narrow = false,
  onRetry,
}: {
  failed: boolean;
  text?: string;
  /** In a list of avatars alone, where text and button don't fit beside each other. */
  narrow?: boolean;
  onRetry?: () => void;
}) {
  return (
    <div className={styles.tail} data-narrow={narrow || undefined} role="status">
      {failed ? (
        <>
          <span className={styles.alert}>
            <KelvoLineIcon kind="alert" size={14} />
          </span>
          {text}
          {onRetry && (
            <Pressable kind="text" className={styles.retry} onClick={onRetry}>
              重试
            </Pressable>
          )}
        </>
      ) : (
        <>
          <span className={styles.spinner}>
            <ArriveFade grace>
              <KelvoSpinLoader size={14} />
            </ArriveFade>
          </span>
          {text}
        </>
      )}
    </div>
  );
}
