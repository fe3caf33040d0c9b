import { useValue } from '../../core/use_value';
import type { EditedText } from '../../data/edited_text';
import { isOther } from '../../data/kept_edits';
import { ArriveFade } from '../../motion/arrive_fade';
import { ContentSwap } from '../../motion/content_swap';
import { PopScale } from '../../motion/pop_scale';
import { Pressable } from '../../motion/pressable';
import { KelvoLineIcon } from '../icons/line_icon';
import type { ProjectTextEdit } from './project_text_edit';
import styles from './text_edit_parts.module.css';

/** From so few units left on, the counter warns. */
const nearEnd = 50;

/** Offers the version of the text that is not in the field: the saved one, or what the member wrote before that. */
export function OtherVersion({ edit }: { edit: EditedText }) {
  const other = useValue(edit.other);
  const saved = useValue(edit.saved);
  if (other === undefined) return null;
  const isSaved = !isOther(other, saved);
  return (
    <div className={styles.other} role="status" data-testid="pte-aside">
      <span>
        {isSaved ? '内容已有更新，这是你写的，还没保存' : '内容已有更新，你上次写的还留着'}
      </span>
      <Pressable kind="text" data-testid="pte-swap" onClick={() => edit.swap()}>
        {isSaved ? '换回最新的' : '换成我写的'}
      </Pressable>
    </div>
  );
}

/** Under the field: what is to be known of the text, how long it is, and a way to empty it. */
export function TextEditFoot({
  edit: { initial, note, maxLength, clearLabel },
  length,
  dirty,
  hasNothing,
  onClear,
  'data-testid': testId = 'pte-foot',
}: {
  edit: Pick<ProjectTextEdit, 'initial' | 'note' | 'maxLength' | 'clearLabel'>;
  length: number;
  dirty: boolean;
  /** The member wanted to save what is saved. */
  hasNothing: boolean;
  /** Absent while the text is being saved. */
  onClear?: () => void;
  'data-testid'?: string;
}) {
  const plain = note?.(dirty, initial) ?? (dirty && maxLength === undefined ? '已修改' : '');
  const line = hasNothing ? '没有需要保存的修改' : plain;
  return (
    <footer className={styles.foot} data-testid={testId}>
      {clearLabel && initial.trim() && onClear && (
        <Pressable kind="text" className={styles.clear} data-testid="pte-clear" onClick={onClear}>
          {clearLabel}
        </Pressable>
      )}
      <div className={styles.note} role="status" data-testid="pte-note">
        <ContentSwap swapKey={line}>
          <div className={styles.line} data-strong={hasNothing || undefined}>
            {line}
          </div>
        </ContentSwap>
      </div>
      {maxLength !== undefined && (
        <span
          className={styles.count}
          data-tone={note ? undefined : toneOf(length, maxLength)}
          data-testid="pte-count"
        >
          {dirty && !note && '已修改 · '}
          {length} / {maxLength} 字{length >= maxLength && !note && ' · 已到上限'}
        </span>
      )}
    </footer>
  );
}

function toneOf(length: number, maxLength: number): 'full' | 'near' | undefined {
  if (length >= maxLength) return 'full';
  return length >= maxLength - nearEnd ? 'near' : undefined;
}

export function SavedTag({ 'data-testid': testId = 'pte-saved' }: { 'data-testid'?: string }) {
  return (
    <div className={styles.saved} role="status" data-testid={testId}>
      <PopScale>
        <KelvoLineIcon kind="check" size={16} />
      </PopScale>
      <ArriveFade>已保存</ArriveFade>
    </div>
  );
}
