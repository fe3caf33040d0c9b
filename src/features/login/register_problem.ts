/*
 * Turns either an entry or a failed call into one message and the fields to flag. `problemIn`
 * works on the entry alone and stops at the first problem, while `problemOf` puts the failure into
 * words.
 */
import * as FailText from '../../core/fail_text';
import { KelvoApiError } from '../../core/kelvo_api_error';

export type RegisterField = 'name' | 'account' | 'password' | 'confirm';
export type RegisterEntry = Readonly<Record<RegisterField, string>>;

/** Why the member can't be registered, and the fields that it is about. */
export interface RegisterProblem {
  readonly message: string;
  readonly fields: readonly RegisterField[];
}

/**
 * The key type admits undefined, so an error without a code can be looked up and just finds
 * nothing.
 */
const messages: ReadonlyMap<string | undefined, string> = new Map([
  ['ACCOUNT_CONFLICT', '该账号已被占用，请换一个'],
  ['ACCOUNT_INVALID', '账号格式非法：需英文开头，英文数字 3-32 位'],
  ['PASSWORD_INVALID', '密码至少 6 位'],
]);

/** What can be told without the server, which alone judges the form of the account. */
export function problemIn(entry: RegisterEntry): RegisterProblem | undefined {
  const { name, account, password, confirm } = entry;
  if (!name) return { message: '请输入姓名', fields: ['name'] };
  if (!account) return { message: '请输入账号', fields: ['account'] };
  // `length` counts UTF-16 units: '12345' has 5 and is refused, 'secret' has 6 and passes.
  if (password.length < 6) return { message: '密码至少 6 位', fields: ['password'] };
  if (confirm !== password) {
    return { message: '两次输入的密码不一致', fields: ['password', 'confirm'] };
  }
  return undefined;
}

export function problemOf(failure: unknown): RegisterProblem {
  return { message: registerErrorText(failure), fields: ['account'] };
}

function registerErrorText(failure: unknown): string {
  // Status 0 is told like an error of another kind: in neither case is there an answer to quote.
  if (!(failure instanceof KelvoApiError) || failure.status === 0) {
    return '无法连接服务器，请检查网络后重试';
  }
  // Goes from the most specific words to the most general; `??` moves on only at null or
  // undefined.
  return messages.get(failure.code) ?? FailText.wordsOf(failure) ?? FailText.plainReason(failure);
}
