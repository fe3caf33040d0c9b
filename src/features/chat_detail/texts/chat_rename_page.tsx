import { useEffect, useRef, useState } from 'react';
import { apiMessage } from '../../../core/fail_text';
import { firstUnits } from '../../../core/first_units';
import { useValue } from '../../../core/use_value';
import { usePage } from '../../../motion/pages/page_context';
import { ClearButton } from '../../../widgets/controls/clear_button';
import { limitedText } from '../../../widgets/forms/limited_text';
import { OtherVersion } from '../../../widgets/forms/text_edit_parts';
import { useGiveUpGuard } from '../../../widgets/forms/use_give_up_guard';
import { useSaveFailure } from '../../../widgets/forms/use_save_failure';
import { KelvoGlassTextButton } from '../../../widgets/glass/glass_button';
import { useLateFocus } from '../../../widgets/keyboard/use_late_focus';
import { ContactsNavScaffold } from '../../../widgets/pages/contacts_nav_scaffold';
import { KelvoGroupSection } from '../../../widgets/rows/group_section';
import type { ChatDetailController } from '../model/chat_detail_controller';
import styles from './chat_texts.module.css';
import { useGroupText } from './use_group_text';

const longestName = 32;
/** The page has left by then, and the member sees the name change. */
const showDelay = 300;

/** Where a group gets another name. */
export function ChatRenamePage({ controller }: { controller: ChatDetailController }) {
  const page = usePage();
  const tellFailure = useSaveFailure('改群名失败');
  const field = useRef<HTMLInputElement>(null);
  const edit = useGroupText(controller, 'name');
  const text = useValue(edit.text);
  const [saving, setSaving] = useState(false);
  const name = text.trim();
  const dirty = useValue(edit.dirty);
  const canSubmit = dirty && name !== '';
  useGiveUpGuard({ busy: false, atStake: dirty && !saving, onGiveUp: () => edit.discard() });
  useLateFocus(field);
  useEffect(() => void edit.resume(), [edit]);
  useEffect(() => edit.arrived.listen(() => page?.pop()), [edit, page]);

  const submit = async () => {
    if (saving || !canSubmit) return;
    setSaving(true);
    try {
      await edit.save(name, (next) => controller.renameGroup(next, showDelay));
    } catch (error) {
      tellFailure(apiMessage(error));
    }
    setSaving(false);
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
        {!saving && <OtherVersion edit={edit} />}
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
              {...limitedText(
                (text) => firstUnits(text, longestName),
                (next) => edit.write(next),
              )}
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
