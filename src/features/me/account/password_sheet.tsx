/*
 * Collects the current password and the new one twice, checks them on the device and then has
 * `changePassword` send them. The text lives in `entered`, while `useSubmit` provides the busy
 * state, the problem to show and the props that the rows share. A success closes the sheet; a
 * failure becomes a problem within it.
 */
import { useRef, useState } from 'react';
import * as FailText from '../../../core/fail_text';
import { KelvoApiError } from '../../../core/kelvo_api_error';
import type { PageEntry } from '../../../motion/pages/page_stack';
import { MeFormRow } from '../../../widgets/forms/form_row';
import { MeSheetFrame, MeSheetGroup } from '../../../widgets/forms/sheet_frame';
import { useSubmit } from '../../../widgets/forms/use_submit';
import { type PasswordField, passwordProblem } from './account_rules';

const empty: Readonly<Record<PasswordField, string>> = { old: '', fresh: '', confirm: '' };

/** Changes the member's password, and closes once that is done. */
export function MePasswordSheet({
  page,
  changePassword,
}: {
  page: PageEntry<void>;
  changePassword: (old: string, fresh: string) => Promise<unknown>;
}) {
  const [entered, setEntered] = useState(empty);
  const old = useRef<HTMLInputElement>(null);
  const fresh = useRef<HTMLInputElement>(null);
  const confirm = useRef<HTMLInputElement>(null);
  // The refs have the same keys that a problem uses for its `field`, so a problem can be matched
  // to its input.
  const form = useSubmit<PasswordField>({ old, fresh, confirm });
  const submit = () => {
    // The last row's `onDone` leads here as well as the sheet's action, so a second call while one
    // is under way has to be turned away.
    if (form.busy) return;
    // The texts are checked and sent as typed, since a space can be part of a password.
    const problem = passwordProblem(entered);
    if (problem) return form.refuse(problem);
    // Takes the call, what follows its success, and how an error becomes a problem. A 401 is put
    // down to the current password and flags that row; other errors have only a text.
    void form.send(
      () => changePassword(entered.old, entered.fresh),
      () => page.pop(),
      (error) => ({
        text: FailText.headed(error, '没能修改密码'),
        field: error instanceof KelvoApiError && error.status === 401 ? 'old' : undefined,
      }),
    );
  };
  // The shared props are spread first, so `secret` and the test id win over any of the same name.
  const rowOf = (field: PasswordField) => ({
    ...form.rowOf(field, entered, setEntered),
    secret: true,
    'data-testid': `me-pwd-${field}`,
  });
  // `onDone` leads from the current password to the new one, then to its confirmation, and from
  // there to `submit`. The problem's text stands under the second group, also when it concerns the
  // first.
  return (
    <MeSheetFrame
      page={page}
      title="修改密码"
      actionLabel="修改"
      busy={form.busy}
      onAction={submit}
    >
      <MeSheetGroup
        rows={[
          <MeFormRow
            key="old"
            {...rowOf('old')}
            ref={old}
            label="当前密码"
            placeholder="当前密码"
            autoComplete="current-password"
            data-autofocus
            enterKeyHint="next"
            onDone={() => fresh.current?.focus()}
          />,
        ]}
      />
      <MeSheetGroup
        rows={[
          <MeFormRow
            key="fresh"
            {...rowOf('fresh')}
            ref={fresh}
            label="新密码"
            placeholder="至少 6 位"
            autoComplete="new-password"
            canReveal
            enterKeyHint="next"
            onDone={() => confirm.current?.focus()}
          />,
          <MeFormRow
            key="confirm"
            {...rowOf('confirm')}
            ref={confirm}
            label="确认新密码"
            placeholder="再次输入新密码"
            autoComplete="new-password"
            enterKeyHint="done"
            onDone={submit}
          />,
        ]}
        foot="修改成功后，所有设备都会退出登录，需要用新密码重新登录。"
        error={form.problem?.text}
      />
    </MeSheetFrame>
  );
}
