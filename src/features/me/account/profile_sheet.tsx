/*
 * Edits name and signature on top of what the store and `OwnSignature` currently hold. What is
 * typed is kept through `useFormDraft`, then trimmed and compared with the current values, and
 * only the differences are saved and given back to whoever opened the sheet. The signature is read
 * again on opening, and its row stays closed to editing until there is one.
 */
import { useEffect, useRef, useState } from 'react';
import * as FailText from '../../../core/fail_text';
import { useProvider } from '../../../core/use_provider';
import { useRead, useValue } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import { isOther } from '../../../data/kept_edits';
import { MeFormRow } from '../../../widgets/forms/form_row';
import { MeSheetFrame, MeSheetGroup } from '../../../widgets/forms/sheet_frame';
import { useFormDraft } from '../../../widgets/forms/use_form_draft';
import type { FormSheetProps } from '../../../widgets/forms/use_form_sheet';
import { useSubmit } from '../../../widgets/forms/use_submit';
import { longestName, longestSignature, type ProfileField, profileProblem } from './account_rules';
import type { OwnSignature } from './own_signature';

export type Profile = Readonly<Record<ProfileField, string>>;

/** Edits how others see the member; closes with what has changed, once that is saved. */
export function MeProfileSheet({
  page,
  draft,
  onGiveUp,
  signature: ownSignature,
  save,
}: FormSheetProps<Profile, Partial<Profile>> & {
  signature: OwnSignature;
  save: (changes: Partial<Profile>) => Promise<unknown>;
}) {
  const auth = useProvider(DataProviders.authStore);
  // A member without a name begins with their account. That is also the value compared against, so
  // leaving it alone does not count as a change.
  const oldName = useRead(auth, ({ value: { name, account = '' } }) => name || account);
  const oldSignature = useValue(ownSignature);
  const [isRead, setIsRead] = useState(false);
  // Success and failure both end the reading; a failure shows only in the hint of the signature
  // row.
  useEffect(() => {
    const settle = () => setIsRead(true);
    ownSignature.load().then(settle, settle);
  }, [ownSignature]);
  // Built anew with each render, so a signature that arrives later becomes the one to compare
  // with.
  const initial = { name: oldName, signature: oldSignature ?? '' };
  const [entered, enter, maySend] = useFormDraft(draft, initial);
  const name = useRef<HTMLInputElement>(null);
  const signature = useRef<HTMLInputElement>(null);
  const form = useSubmit<ProfileField>({ name, signature });
  // `profileProblem` expects trimmed texts: a name of three spaces becomes empty here and is
  // refused.
  const wanted = { name: entered.name.trim(), signature: entered.signature.trim() };
  // A field that is no different adds nothing, because spreading false gives no keys. With only
  // the name changed, the result is `{ name }`.
  const changes = {
    ...(isOther(wanted.name, initial.name) && { name: wanted.name }),
    ...(isOther(wanted.signature, initial.signature) && { signature: wanted.signature }),
  };
  const isChanged = Object.keys(changes).length > 0;
  const submit = async () => {
    if (form.busy) return;
    const problem = profileProblem(wanted);
    if (problem) return form.refuse(problem);
    // With nothing to save the sheet closes without a call and without a result, and the draft is
    // given up.
    if (!isChanged) {
      onGiveUp();
      return page.pop();
    }
    // On a no the sheet stays open with its text. `changes` belongs to the render in which
    // `submit` was called, so what is saved and what is handed back are the same.
    if (!(await maySend())) return;
    void form.send(
      () => save(changes),
      () => page.pop(changes),
      (error) => ({ text: FailText.headed(error, '没能保存') }),
    );
  };
  const rowOf = (field: ProfileField) => ({
    ...form.rowOf(field, entered, enter),
    autoComplete: 'off',
  });
  // An empty signature is a known one and gets the invitation to write. Undefined means it is
  // still being read or, once `isRead` is set, that reading failed.
  const signatureHint =
    oldSignature !== undefined ? '一句话介绍自己' : isRead ? '没能读取，稍后再改' : '正在读取…';
  // The signature row is read-only while its text is unknown, so nobody writes over something they
  // haven't seen; the name can be edited meanwhile. `atStake` tells the frame whether closing
  // would lose a change.
  return (
    <MeSheetFrame
      page={page}
      title="编辑资料"
      actionLabel="保存"
      busy={form.busy}
      onAction={submit}
      atStake={isChanged}
      onGiveUp={onGiveUp}
    >
      <MeSheetGroup
        rows={[
          <MeFormRow
            key="name"
            {...rowOf('name')}
            ref={name}
            label="昵称"
            placeholder="输入昵称"
            most={longestName}
            data-autofocus
            enterKeyHint="next"
            onDone={() => signature.current?.focus()}
            data-testid="me-profile-name"
          />,
          <MeFormRow
            key="signature"
            {...rowOf('signature')}
            ref={signature}
            label="签名"
            placeholder={signatureHint}
            readOnly={form.busy || oldSignature === undefined}
            most={longestSignature}
            enterKeyHint="done"
            onDone={submit}
            data-testid="me-profile-sign"
          />,
        ]}
        error={form.problem?.text}
      />
    </MeSheetFrame>
  );
}
