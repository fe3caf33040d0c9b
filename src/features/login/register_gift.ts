import * as NumText from '../../core/num_text';

const unitsPerPoint = 10_000;

interface GiftSetup {
  client: { fetchGiftUnits(): Promise<number> };
  toast: { show(icon: 'ok', text: string): unknown };
  /** Whether the new member is still the one who is signed in. */
  isCurrent: () => boolean;
}

/** Tells a new member about the credits that came with the promotion code, once the app has opened. */
export async function showRegisterGift({ client, toast, isCurrent }: GiftSetup): Promise<void> {
  const opened = new Promise((resolve) => setTimeout(resolve, 400));
  const units = await client.fetchGiftUnits().catch(() => 0);
  await opened;
  if (units >= 1 && isCurrent()) toast.show('ok', `注册赠 ${fmtPoints(units)} 积分已到账`);
}

/** 12345 units are 1.2345 points. */
export function fmtPoints(units: number): string {
  const whole = NumText.group(Math.floor(units / unitsPerPoint));
  const rest = String(units % unitsPerPoint).padStart(4, '0');
  return `${whole}.${rest}`.replace(/\.?0+$/, '');
}
