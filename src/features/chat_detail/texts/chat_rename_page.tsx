import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { apiMessage } from '../../../core/fail_text';
import { firstUnits } from '../../../core/first_units';
import { useIsShown } from '../../../core/use_is_shown';
import { usePage } from '../../../motion/pages/page_context';
import { ClearButton } from '../../../widgets/controls/clear_button';
import { limitedText } from '../../../widgets/forms/limited_text';
import { KelvoGlassTextButton } from '../../../widgets/glass/glass_button';
import { useLateFocus } from '../../../widgets/keyboard/use_late_focus';
import { useReports } from '../../../widgets/overlays/use_reports';
import { ContactsNavScaffold } from '../../../widgets/pages/contacts_nav_scaffold';
import { KelvoGroupSection } from '../../../widgets/rows/group_section';
import styles from './chat_texts.module.css';
import { useKeptText } from './use_kept_text';

const longestName = 32;
/** The page has left by then, and the member sees the name change. */
const showDelay = 300;

/** Where a group gets another name. */
export function ChatRenamePage({
  channelId,
  initialName,
  onSubmit,
}: {
  channelId: string;
  initialName: string;
  /** Fails with the server's error; the name is to show only after `delay`. */
  onSubmit: (name: string, delay: number) => Promise<void>;
}) {
  const page = usePage();
  const isShown = useIsShown();
  const reports = useReports();
  const field = useRef<HTMLInputElement>(null);
  const edit = useKeptText(`${channelId}.name`, initialName);
  const { text } = edit;
  const [saving, setSaving] = useState(false);
  const name = text.trim();
  const canSubmit = name !== '' && name !== initialName;
  useLateFocus(field);
  const open = useEffectEvent(edit.begin);
  useEffect(() => void open(), []);

  const submit = async () => {
    if (saving || !canSubmit) return;
    setSaving(true);
    try {
      await onSubmit(name, showDelay);
      edit.forget();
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
        {!saving && edit.otherVersion}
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
              {...limitedText((text) => firstUnits(text, longestName), edit.write)}
              data-testid="rename-input"
            />
            {text && (
              <ClearButton
                field={field}
                disabled={saving}
                onClear={() => edit.write('')}
                data-testid="rename-clear"
              />
            )}
          </div>
        </KelvoGroupSection>
      </form>
    </ContactsNavScaffold>
  );
}
