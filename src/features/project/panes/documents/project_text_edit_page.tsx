/*
 * Draws an EditedText that was made and resumed before the page opened: typing, saves and news
 * from elsewhere go into that object, and its notifiers bring back the text, the saved version and
 * whether they differ. The page itself holds only the phase of saving and a brief note that there
 * was nothing to save. `arrived` moves the phase to `saved`, whether a save or the followed feed
 * led to it, and a timer then closes the page with true.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import * as FailText from '../../../../core/fail_text';
import { firstUnits } from '../../../../core/first_units';
import { useValue } from '../../../../core/use_value';
import type { EditedText } from '../../../../data/edited_text';
import { PreserveSwitcher } from '../../../../motion/content_swap';
import { usePage, usePopGuard } from '../../../../motion/pages/page_context';
import { limitedText } from '../../../../widgets/forms/limited_text';
import type { ProjectTextEdit } from '../../../../widgets/forms/project_text_edit';
import { OtherVersion, SavedTag, TextEditFoot } from '../../../../widgets/forms/text_edit_parts';
import { useSaveFailure } from '../../../../widgets/forms/use_save_failure';
import { KelvoGlassButton, KelvoGlassTextButton } from '../../../../widgets/glass/glass_button';
import { KelvoLineIcon } from '../../../../widgets/icons/line_icon';
import { useLateFocusAtEnd } from '../../../../widgets/keyboard/use_late_focus';
import { useOverlays } from '../../../../widgets/overlays/kelvo_overlays';
import { useOverlayFrame } from '../../../../widgets/overlays/overlay_frame';
import { ContactsNavScaffold } from '../../../../widgets/pages/contacts_nav_scaffold';
import styles from './project_text_edit_page.module.css';

/**
 * `saved` is the last phase: the page closes from it and doesn't go back to `idle`.
 */
type Saving = 'idle' | 'saving' | 'saved';

/** How long the page tells that the text is saved, and that there was nothing to save. */
const savedTime = 1600;
const nothingTime = 2400;

/** Edits one text of a project in full size; closes with true once it is saved. */
export function ProjectTextEditPage({
  edit,
  text: edited,
}: {
  edit: ProjectTextEdit;
  text: EditedText;
}) {
  const { title, hint, maxLength, monospace, header, discardTitle, follow, failText } = edit;
  const page = usePage<boolean>();
  const overlays = useOverlays();
  const tellFailure = useSaveFailure(failText);
  const { bottom, keyboard } = useOverlayFrame();
  const text = useValue(edited.text);
  const saved = useValue(edited.saved);
  const dirty = useValue(edited.dirty);
  const [saving, setSaving] = useState<Saving>('idle');
  const nothing = useBriefly(nothingTime);
  const isIdle = saving === 'idle';

  useEffect(() => follow((news) => edited.follow(news)), [follow, edited]);
  // The one place that enters `saved`. It isn't tied to the promise of `save`, because a text
  // whose save seemed to fail can still turn up in the feed.
  useEffect(() => edited.arrived.listen(() => setSaving('saved')), [edited]);
  // Typing takes the note away. `nothing` is a new object on each render, so as a dependency it
  // would renew the listener each time; the effect event avoids that.
  const endNothing = useEffectEvent(() => nothing.end());
  useEffect(() => edited.text.listen(() => endNothing()), [edited]);
  const save = async (next: string) => {
    nothing.end();
    setSaving('saving');
    try {
      await edited.save(next, edit.save);
    } catch (error) {
      tellFailure(FailText.apiMessage(error));
    }
    // `arrived` may have set `saved` by now, and that must stay. Only a phase still at `saving`,
    // as after a failure, returns to `idle` and makes the field editable again.
    setSaving((now) => (now === 'saving' ? 'idle' : now));
  };
  const leave = async () => {
    // With `edited.dirty` passed along, the question goes away by itself once nothing is unsaved,
    // as when the feed shows that the text was saved after all. That doesn't count as discarding.
    const discards = await overlays.confirmDanger(
      {
        title: discardTitle ?? `放弃对${title}的修改？`,
        message: '这次编辑的内容还没保存，放弃后不能找回。',
        confirmLabel: '放弃修改',
      },
      edited.dirty,
    );
    if (!discards) return;
    // Drops the kept draft too, or the next opening would resume it.
    edited.discard();
    page?.pop(false);
  };
  // A pop passes freely only when idle and unchanged. Otherwise `saved` closes with true at once,
  // unsaved changes bring the question, and during a save the way back does nothing.
  usePopGuard(isIdle && !dirty, () => {
    if (saving === 'saved') page?.pop(true);
    else if (isIdle) void leave();
  });
  useEffect(() => {
    if (saving !== 'saved') return;
    const timer = setTimeout(() => page?.pop(true), savedTime);
    // Whoever goes back before the time is up unmounts the page, and this keeps the timer from
    // popping a second time.
    return () => clearTimeout(timer);
  }, [saving, page]);

  // The save button can be pressed without changes too, to tell that there is nothing to save. The
  // foot gets the latest saved text as `initial`, not the one that the page opened with.
  return (
    <ContactsNavScaffold
      titleAlways
      title={title}
      leading={
        <PreserveSwitcher swapKey={dirty && isIdle}>
          {dirty && isIdle ? (
            <KelvoGlassTextButton
              label="取消"
              data-testid="pte-cancel"
              onClick={() => void leave()}
            />
          ) : (
            <KelvoGlassButton
              label="返回"
              icon={<KelvoLineIcon kind="back" size={22} />}
              enabled={saving !== 'saving'}
              data-testid="pte-back"
              onClick={() => page?.maybePop()}
            />
          )}
        </PreserveSwitcher>
      }
      trailing={
        saving === 'saved' ? (
          <SavedTag />
        ) : (
          <KelvoGlassTextButton
            label="保存"
            primary={dirty || saving === 'saving'}
            busy={saving === 'saving'}
            data-testid="pte-save"
            onClick={() => (dirty ? void save(text.trim()) : nothing.begin())}
          />
        )
      }
      trailingWidth={saving === 'saved' ? 90 : 66}
    >
      <div className={styles.page} style={{ bottom: keyboard > 0 ? keyboard : bottom }}>
        {header}
        {isIdle && <OtherVersion edit={edited} />}
        <TextField
          title={title}
          hint={hint}
          text={text}
          readOnly={!isIdle}
          monospace={monospace}
          maxLength={maxLength}
          onChange={(next) => edited.write(next)}
        />
        <TextEditFoot
          edit={{ ...edit, initial: saved }}
          length={text.length}
          dirty={dirty}
          hasNothing={nothing.isOn}
          onClear={isIdle ? () => void save('') : undefined}
        />
      </div>
    </ContactsNavScaffold>
  );
}

function TextField({
  title,
  hint,
  text,
  readOnly,
  monospace = false,
  maxLength = Number.POSITIVE_INFINITY,
  onChange,
}: {
  title: string;
  hint: string;
  text: string;
  readOnly: boolean;
  monospace?: boolean;
  maxLength?: number;
  onChange: (text: string) => void;
}) {
  const field = useRef<HTMLTextAreaElement>(null);
  useLateFocusAtEnd(field);
  const blur = useEffectEvent(() => field.current?.blur());
  useEffect(() => {
    // A read-only textarea can keep the focus; giving it up also takes down an on-screen keyboard
    // during the save.
    if (readOnly) blur();
  }, [readOnly]);
  return (
    <textarea
      ref={field}
      className={styles.field}
      aria-label={title}
      placeholder={hint}
      readOnly={readOnly}
      value={text}
      data-monospace={monospace || undefined}
      autoCorrect={monospace ? 'off' : undefined}
      autoCapitalize={monospace ? 'off' : undefined}
      spellCheck={!monospace}
      data-testid="pte-input"
      {...limitedText((text) => firstUnits(text, maxLength), onChange)}
    />
  );
}

/** Something that shows for a while, from the last time it began. */
function useBriefly(time: number) {
  // 0 means off, and each `begin` raises the number, so beginning again while it shows restarts
  // the timer. With a time of 2400 ms, begun at 0 and again at 2000, it ends at 4400; a boolean
  // would stay true and let the first timer end it at 2400.
  const [round, setRound] = useState(0);
  useEffect(() => {
    if (round === 0) return;
    const timer = setTimeout(() => setRound(0), time);
    return () => clearTimeout(timer);
  }, [round, time]);
  return { isOn: round > 0, begin: () => setRound(round + 1), end: () => setRound(0) };
}
