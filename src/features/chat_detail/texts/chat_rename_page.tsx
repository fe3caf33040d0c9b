import { useEffect, useRef, useState } from 'react';
import { apiMessage } from '../../../core/fail_text';
import { firstUnits } from '../../../core/first_units';
import { useIsShown } from '../../../core/use_is_shown';
import { useMotionReduce } from '../../../motion/motion_scope';
import { usePage } from '../../../motion/pages/page_context';
import { Pressable } from '../../../motion/pressable';
import { KelvoGlassTextButton } from '../../../widgets/glass/glass_button';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { useReports } from '../../../widgets/overlays/use_reports';
import { ContactsNavScaffold } from '../../../widgets/pages/contacts_nav_scaffold';
import { KelvoGroupSection } from '../../../widgets/rows/group_section';
import styles from './chat_texts.module.css';

const longestName = 32;
/** The page has left by then, and the member sees the name change. */
const showDelay = 300;

/** Where a group gets another name. */
export function ChatRenamePage({
  initialName,
  onSubmit,
}: {
  initialName: string;
  /** Fails with the server's error; the name is to show only after `delay`. */
  onSubmit: (name: string, delay: number) => Promise<void>;
}) {
  const page = usePage();
  const isShown = useIsShown();
  const reports = useReports();
  const field = useRef<HTMLInputElement>(null);
  const [text, setText] = useState(initialName);
  const [saving, setSaving] = useState(false);
  const name = text.trim();
  const canSubmit = name !== '' && name !== initialName;
  const reduce = useMotionReduce();
  useEffect(() => {
    // The keyboard waits until the page stands.
    const focus = () => field.current?.focus({ preventScroll: true });
    const timer = setTimeout(focus, reduce ? 60 : 320);
    return () => clearTimeout(timer);
  }, [reduce]);

  const submit = async () => {
    if (saving || !canSubmit) return;
    setSaving(true);
    try {
      await onSubmit(name, showDelay);
      if (isShown()) page?.maybePop();
    } catch (error) {
      if (!isShown()) return;
      setSaving(false);
      reports.failed(apiMessage(error) ?? '改群名失败');
    }
  };
  return (
    <ContactsNavScaffold
      grouped
      titleAlways
      title="群聊名称"
      trailing={
        <KelvoGlassTextButton
          primary
          label="完成"
          enabled={canSubmit}
          busy={saving}
          onClick={() => void submit()}
          data-testid="rename-done"
        />
      }
    >
      <form
        className={styles.form}
        onSubmit={(event) => {
          event.preventDefault();
          void submit();
        }}
      >
        <KelvoGroupSection>
          <div className={styles.nameRow} data-saving={saving || undefined}>
            <input
              ref={field}
              aria-label="群聊名称"
              placeholder="群聊名称"
              enterKeyHint="done"
              autoComplete="off"
              readOnly={saving}
              value={text}
              onChange={({ target, nativeEvent }) => {
                // A word that is still being written would be torn apart.
                const isComposing = (nativeEvent as InputEvent).isComposing;
                setText(isComposing ? target.value : firstUnits(target.value, longestName));
              }}
              onCompositionEnd={({ currentTarget }) =>
                setText(firstUnits(currentTarget.value, longestName))
              }
              data-testid="rename-input"
            />
            {text && (
              <Pressable
                kind="text"
                className={styles.clear}
                aria-label="清除"
                disabled={saving}
                onClick={() => {
                  setText('');
                  field.current?.focus();
                }}
                data-testid="rename-clear"
              >
                <span>
                  <KelvoLineIcon kind="x" size={11} />
                </span>
              </Pressable>
            )}
          </div>
        </KelvoGroupSection>
      </form>
    </ContactsNavScaffold>
  );
}
