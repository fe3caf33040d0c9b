/*
 * Finds what is wrong with a password change or a profile without asking the server. Each check
 * returns the first problem with the field it belongs to, or undefined when there is none.
 */
import type { FieldProblem } from '../../../widgets/forms/use_submit';

export type PasswordField = 'old' | 'fresh' | 'confirm';
export type ProfileField = 'name' | 'signature';

export const longestName = 24;
export const longestSignature = 60;

export function passwordProblem(
  entered: Readonly<Record<PasswordField, string>>,
): FieldProblem<PasswordField> | undefined {
  if (!entered.old) return { field: 'old', text: '请输入当前密码' };
  if (entered.fresh.length < 6) return { field: 'fresh', text: '新密码至少 6 位' };
  if (entered.confirm !== entered.fresh) {
    return { field: 'confirm', text: '两次输入的新密码不一致' };
  }
  return undefined;
}

/** Of texts without white space around them. */
export function profileProblem({
  name,
  signature,
}: Readonly<Record<ProfileField, string>>): FieldProblem<ProfileField> | undefined {
  if (!name) return { field: 'name', text: '昵称不能为空' };
  // Spreading counts code points where `length` counts UTF-16 units: '🌊' is 1 here and 2 there. An
  // emoji joined from several code points still counts as several.
  if ([...name].length > longestName) {
    return { field: 'name', text: `昵称最多 ${longestName} 个字` };
  }
  if ([...signature].length > longestSignature) {
    return { field: 'signature', text: `签名最多 ${longestSignature} 个字` };
  }
  return undefined;
}
