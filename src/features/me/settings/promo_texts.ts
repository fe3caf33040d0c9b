import { KelvoApiError } from '../../../core/kelvo_api_error';

export const invalidCode = '没有这个推广码，请核对后重新输入。';
export const disabledCode = '推广码已停用，请找推广人要新码。';

/** What is wrong with the code, where the member can enter another one. */
const correctable: Readonly<Record<string, string>> = {
  PROMO_CODE_INVALID: invalidCode,
  PROMO_CODE_DISABLED: disabledCode,
  PROMO_CODE_SELF: '不能填自己的推广码。',
  PROMO_RATE_LIMITED: '核对太频繁，请稍后再试，或留空。',
};

/** The member can bind no code any more. */
const final = new Set(['PROMO_ALREADY_BOUND', 'PROMO_BACKFILL_CLOSED', 'PROMO_SELF_PROMOTER']);

export function correctableProblem(error: unknown): string | undefined {
  return error instanceof KelvoApiError ? correctable[error.code ?? ''] : undefined;
}

export function isOver(error: unknown): boolean {
  return error instanceof KelvoApiError && final.has(error.code ?? '');
}

/** Until when a code can be bound, in the device's time. */
export function deadlineText(deadline: number | undefined): string | undefined {
  if (deadline === undefined) return undefined;
  const day = new Date(deadline);
  return `${day.getMonth() + 1} 月 ${day.getDate()} 日前可以补填一次`;
}
