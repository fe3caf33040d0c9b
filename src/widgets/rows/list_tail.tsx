import { ArriveFade } from '../../motion/arrive_fade';
import { Pressable } from '../../motion/pressable';
import { KelvoLineIcon } from '../icons/line_icon';
import { KelvoSpinLoader } from '../loaders/spin_loader';
import styles from './list_tail.module.css';

/** The end of a list that loads more: at work, or failed and, with `onRetry`, ready to try again. */
export function KelvoListTail({
  failed,
  text = failed ? '加载失败' : '加载更多…',
  onRetry,
}: {
  failed: boolean;
  text?: string;
  onRetry?: () => void;
}) {
  return (
    <div className={styles.tail} role="status">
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
