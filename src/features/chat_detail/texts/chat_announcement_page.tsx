import { useEffect, useEffectEvent, useState } from 'react';
import { apiMessage } from '../../../core/fail_text';
import { useValue } from '../../../core/use_value';
import { ArriveFade } from '../../../motion/arrive_fade';
import { usePopGuard } from '../../../motion/pages/page_context';
import { giveUpQuestion } from '../../../widgets/forms/give_up_question';
import { OtherVersion } from '../../../widgets/forms/text_edit_parts';
import { useSaveFailure } from '../../../widgets/forms/use_save_failure';
import { KelvoGlassTextButton } from '../../../widgets/glass/glass_button';
import { useOverlays } from '../../../widgets/overlays/kelvo_overlays';
import { ContactsNavScaffold } from '../../../widgets/pages/contacts_nav_scaffold';
import { KelvoGroupSection } from '../../../widgets/rows/group_section';
import type { ChatDetailController } from '../model/chat_detail_controller';
import { AnnouncementField, longestAnnouncement } from './announcement_field';
import styles from './chat_texts.module.css';
import { useGroupText } from './use_group_text';

/** What a group's creator has to tell everybody; only the creator can change it. */
export function ChatAnnouncementPage({ controller }: { controller: ChatDetailController }) {
  const vm = useValue(controller.vm);
  const current = vm?.announcement ?? '';
  const mayEdit = vm?.isCreator === true && vm.notice !== 'dissolved';
  const [editing, setEditing] = useState(mayEdit && current === '');
  const [saving, setSaving] = useState(false);
  const [saves, setSaves] = useState(0);
  const edit = useGroupText(controller, 'announcement');
  const text = useValue(edit.text);
  const tellFailure = useSaveFailure('设置群公告失败');
  const overlays = useOverlays();
  const leave = async () => {
    if (saving) return;
    const { dirty } = edit;
    if (dirty.value && !(await overlays.confirmDanger(giveUpQuestion, dirty))) return;
    edit.discard();
    setEditing(false);
  };
  usePopGuard(!editing, () => void leave());
  const open = useEffectEvent(() => {
    if (editing) void edit.resume();
  });
  useEffect(() => open(), []);
  const onSaved = useEffectEvent(() => {
    setEditing(false);
    setSaves(saves + 1);
  });
  useEffect(() => edit.arrived.listen(() => onSaved()), [edit]);

  const submit = async () => {
    if (saving) return;
    setSaving(true);
    try {
      await edit.save(text, (next) => controller.setAnnouncement(next));
    } catch (error) {
      tellFailure(apiMessage(error));
    }
    setSaving(false);
  };
  const cancelButton = (
    <KelvoGlassTextButton
      label="取消"
      enabled={!saving}
      onClick={() => void leave()}
      data-testid="ann-cancel"
    />
  );
  const doneButton = (
    <KelvoGlassTextButton
      primary
      label="完成"
      enabled={canSubmit(text, current)}
      busy={saving}
      onClick={() => void submit()}
      data-testid="ann-done"
    />
  );
  const editButton = mayEdit && (
    <KelvoGlassTextButton
      label="编辑"
      onClick={() => {
        void edit.resume();
        setEditing(true);
      }}
      data-testid="ann-edit"
    />
  );
  return (
    <ContactsNavScaffold
      grouped
      titleAlways
      title="群公告"
      leading={editing ? cancelButton : undefined}
      trailing={editing ? doneButton : editButton}
    >
      <div className={styles.form}>
        {editing && !saving && <OtherVersion edit={edit} />}
        <KelvoGroupSection footer={editing && <Counter length={text.length} />}>
          {editing ? (
            <AnnouncementField
              text={text}
              readOnly={saving}
              onChange={(next) => edit.write(next)}
            />
          ) : (
            <ArriveFade arrive={saves > 0}>
              <div className={styles.announcement} data-empty={current === '' || undefined}>
                {current || '未设置'}
              </div>
            </ArriveFade>
          )}
        </KelvoGroupSection>
      </div>
    </ContactsNavScaffold>
  );
}

/** Whether it says something else than before, and not too much. */
export function canSubmit(text: string, current: string): boolean {
  const next = text.trim();
  return next !== current.trim() && next.length <= longestAnnouncement;
}

/** Shows when there is little room left. */
function Counter({ length }: { length: number }) {
  if (length < 400) return null;
  return (
    <ArriveFade>
      <div
        className={styles.count}
        data-full={length >= longestAnnouncement || undefined}
        data-testid="ann-count"
      >
        {length} / {longestAnnouncement}
      </div>
    </ArriveFade>
  );
}
