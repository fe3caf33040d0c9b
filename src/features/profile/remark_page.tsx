import { useEffect, useRef } from 'react';
import { firstCharacters } from '../../core/first_characters';
import { useOwned } from '../../core/use_owned';
import { useProvider } from '../../core/use_provider';
import { useValue } from '../../core/use_value';
import { EditedText } from '../../data/edited_text';
import { keptEdits } from '../../data/kept_edits';
import { useBusyGrace } from '../../motion/busy_grace';
import { BusyLabel } from '../../motion/busy_label';
import { Pressable } from '../../motion/pressable';
import { ClearButton } from '../../widgets/controls/clear_button';
import { giveUpQuestion } from '../../widgets/forms/give_up_question';
import { limitedText } from '../../widgets/forms/limited_text';
import { OtherVersion } from '../../widgets/forms/text_edit_parts';
import { useGiveUpGuard } from '../../widgets/forms/use_give_up_guard';
import { useLateFocus } from '../../widgets/keyboard/use_late_focus';
import { KelvoSpinLoader } from '../../widgets/loaders/spin_loader';
import { useOverlays } from '../../widgets/overlays/kelvo_overlays';
import { useProfileCard } from './profile_card_context';
import type { ProfileHumanData } from './profile_controller';
import { ProfileHead } from './profile_head';
import { ProfileGroup } from './profile_rows';
import styles from './remark_page.module.css';

const longestRemark = 32;

/** Where the member writes their own name for a friend. */
export function RemarkPage({ data: { user, remark = '' } }: { data: ProfileHumanData }) {
  const card = useProfileCard();
  const saving = useValue(card.saving);
  const kept = useProvider(keptEdits);
  const edit = useOwned(() => new EditedText(`${user.id}.remark`, remark, kept));
  const text = useValue(edit.text);
  const field = useRef<HTMLInputElement>(null);
  const overlays = useOverlays();
  const atStake = useValue(edit.dirty) && !saving;
  useGiveUpGuard({ busy: false, atStake, onGiveUp: () => edit.discard() });
  // This leaves the card open.
  const goBack = async () => {
    if (atStake) {
      if (!(await overlays.confirmDanger(giveUpQuestion, edit.dirty))) return;
      edit.discard();
    }
    card.back();
  };
  useLateFocus(field);
  useEffect(() => void edit.resume(), [edit]);
  return (
    <form
      className={styles.page}
      onSubmit={(event) => {
        event.preventDefault();
        void card.saveRemark(edit);
      }}
    >
      <ProfileHead
        deeper
        title="备注"
        action={<DoneButton busy={saving} />}
        onBack={() => void goBack()}
      />
      <div className={styles.group}>
        {!saving && <OtherVersion edit={edit} />}
        <ProfileGroup>
          <div className={styles.row}>
            <input
              ref={field}
              aria-label="备注"
              placeholder={user.name}
              enterKeyHint="done"
              autoComplete="off"
              readOnly={saving}
              value={text}
              {...limitedText(
                (text) => firstCharacters(text, longestRemark),
                (next) => edit.write(next),
              )}
            />
            {text && <ClearButton field={field} disabled={saving} onClear={() => edit.write('')} />}
          </div>
        </ProfileGroup>
      </div>
    </form>
  );
}

function DoneButton({ busy }: { busy: boolean }) {
  const spins = useBusyGrace(busy);
  return (
    <Pressable kind="chrome" foreground type="submit" className={styles.done} disabled={busy}>
      <BusyLabel busy={spins} indicator={<KelvoSpinLoader size={18} />}>
        完成
      </BusyLabel>
    </Pressable>
  );
}
