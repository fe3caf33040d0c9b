import type { FastifyInstance } from 'fastify';
import { ApiError, invalid } from '../core/api_error';
import { type Call, textOf } from '../core/request_values';
import { newAccount } from '../world/account';
import { type User, userCard } from '../world/user';
import type { ServerContext } from './context';

const PROMO_CODES: Readonly<Record<string, 'valid' | 'disabled'>> = {
  KELVO2024: 'valid',
  WELCOME: 'valid',
  OLDCODE: 'disabled',
};
const PROMO_GIFT_UNITS = 500_000;

/** Calls of whoever is not signed in yet. */
export function signInCalls(app: FastifyInstance, { world, signIn }: ServerContext): void {
  app.post<Call>('/api/auth/login', async ({ body }) => {
    const { token, user } = signIn.open(textOf(body.account), textOf(body.password));
    return { token, user: userCard(user) };
  });

  app.post<Call>('/api/auth/register', async ({ body }) => {
    const account = textOf(body.account);
    const name = textOf(body.name).trim();
    const password = textOf(body.password);
    const promoCode = textOf(body.promoCode);
    if (!name) throw invalid('请输入姓名');
    if (!/^[A-Za-z][A-Za-z0-9]{2,31}$/.test(account)) {
      throw new ApiError(400, 'ACCOUNT_INVALID', '账号格式非法：需英文开头，英文数字 3-32 位');
    }
    if (password.length < 6) throw new ApiError(400, 'PASSWORD_INVALID', '密码至少 6 位');
    if ([...world.users.values()].some((user) => user.account === account)) {
      throw new ApiError(409, 'ACCOUNT_CONFLICT', '该账号已被占用，请换一个');
    }
    if (promoCode) checkPromoCode(promoCode);
    const user: User = { id: world.ids.next('u'), account, name, memberType: 'human' };
    world.users.set(user.id, user);
    world.accounts.set(user.id, {
      ...newAccount(user.id, password, Date.now()),
      giftUnits: promoCode ? PROMO_GIFT_UNITS : 0,
      promoCode: promoCode || undefined,
    });
    return { token: signIn.tokenFor(user.id), user: userCard(user) };
  });

  app.post<Call>('/api/auth/promo-code/check', async ({ body }) => ({
    status: checkPromoCode(textOf(body.code)),
  }));
}

function checkPromoCode(code: string): string {
  const status = PROMO_CODES[code.trim().toUpperCase()];
  if (!status) throw new ApiError(400, 'PROMO_CODE_INVALID', '没有这个推广码');
  if (status === 'disabled') throw new ApiError(400, 'PROMO_CODE_DISABLED', '推广码已停用');
  return status;
}

/** The signed-in member's own account. */
export function accountCalls(
  app: FastifyInstance,
  { world, signIn, sockets }: ServerContext,
): void {
  app.post<Call>('/api/auth/logout', async ({ body, member, token }) => {
    world.accounts.get(member.id)?.pushDevices.delete(textOf(body.registrationId));
    signIn.close(token);
    return {};
  });

  app.post<Call>('/api/auth/change-password', async ({ body, member, token }) => {
    const account = world.account(member.id);
    if (account.password !== body.oldPassword) {
      throw new ApiError(401, 'PASSWORD_WRONG', '当前密码不正确');
    }
    const password = textOf(body.newPassword);
    if (password.length < 6) throw new ApiError(400, 'PASSWORD_INVALID', '密码至少 6 位');
    account.password = password;
    signIn.closeAllOf(member.id);
    sockets.closeOthers(member.id, token);
    return { changed: true };
  });

  app.get('/api/credits/account', async ({ member }) => ({
    giftUnits: world.account(member.id).giftUnits,
  }));

  app.post<Call>('/api/push/devices', async ({ body, member }) => {
    const registrationId = textOf(body.registrationId);
    if (!registrationId) throw invalid('缺少推送标识');
    world.account(member.id).pushDevices.set(registrationId, textOf(body.platform));
    return {};
  });

  app.get('/api/me/promo-backfill', async ({ member }) => promoBackfill(member.id));

  app.post<Call>('/api/me/promo-backfill', async ({ body, member }) => {
    const account = world.account(member.id);
    if (account.promoCode) throw new ApiError(409, 'PROMO_ALREADY_BOUND', '已经绑定过推广码');
    const code = textOf(body.code).trim().toUpperCase();
    checkPromoCode(code);
    account.promoCode = code;
    account.giftUnits += PROMO_GIFT_UNITS;
    return promoBackfill(member.id);
  });

  function promoBackfill(memberId: string) {
    const { promoCode, registeredAt } = world.account(memberId);
    if (promoCode) return { state: 'bound', code: promoCode };
    return { state: 'open', deadline: registeredAt + 30 * 24 * 3600_000 };
  }
}
