/*
 * Tests `PromoBinding` from the first question to the report, with the server, the alerts and the
 * reports replaced by fakes. `open` builds a fresh set for each test, and a test then overrides
 * single answers of the client before it calls `run`. The titles gathered in `asked` show the path
 * taken through the alerts.
 */
import { expect, test, vi } from 'vitest';
import { KelvoApiError } from '../../../core/kelvo_api_error';
import type { PromoBackfillView } from '../../../protocol/my_settings';
import type { ActionAlertText } from '../../../widgets/overlays/action_alert';
import type { AlertAction } from '../../../widgets/overlays/alert_action';
import { PromoBinding } from './promo_binding';

const refused = (code: string) => new KelvoApiError({ status: 409, code, error: '不行' });

/** The member types `typed` into the alert that asks for the code, and agrees to everything until told otherwise. */
function open({ typed = ' abc ', refuses = [] as string[] } = {}) {
  // The alerts in the order they came up. One with a field also notes its prefilled value in
  // brackets, which shows whether an earlier code was kept.
  const asked: string[] = [];
  const client = {
    getPromoBackfill: vi.fn(async (): Promise<PromoBackfillView> => ({ state: 'hidden' })),
    checkPromoCode: vi.fn(async (_: string) => 'valid'),
    bindPromoBackfill: vi.fn(
      async (code: string): Promise<PromoBackfillView> => ({ state: 'bound', code }),
    ),
  };
  const actionAlert = async (action: AlertAction, { title, field }: ActionAlertText) => {
    asked.push(field ? `${title}(${field.value})` : title);
    // Each entry refuses one alert and is then used up, so the same title is agreed to when it
    // comes again.
    if (refuses[0] === title) {
      refuses.shift();
      return false;
    }
    // A prefilled value wins over `typed`, as if the member left it as it was. The alert counts as
    // confirmed only if the action answers undefined.
    return (await action(field?.value || typed)) === undefined;
  };
  const reports = { done: vi.fn(), failed: vi.fn() };
  const onView = vi.fn();
  const isShown = () => true;
  const binding = new PromoBinding({ client, overlays: { actionAlert }, reports, isShown, onView });
  return { asked, client, reports, onView, binding };
}

test('a code is checked and bound in capitals; the way back leads to the code', async () => {
  // Refusing the confirmation once leads back to the field, now holding "ABC", the trimmed
  // capitals of " abc ". The second round agrees, so four alerts come up but only one bind is
  // sent.
  const { asked, client, reports, onView, binding } = open({ refuses: ['绑定推广码 ABC？'] });
  await binding.run();
  expect(asked).toEqual([
    '填写推广码()',
    '绑定推广码 ABC？',
    '填写推广码(ABC)',
    '绑定推广码 ABC？',
  ]);
  expect(client.bindPromoBackfill.mock.calls).toEqual([['ABC']]);
  expect(onView).toHaveBeenCalledWith({ state: 'bound', code: 'ABC' });
  expect(reports.done).toHaveBeenCalledWith('已绑定推广码', 'check');
});

test('a code is bound although the word for it got lost', async () => {
  const { client, reports, onView, binding } = open();
  const bound = { state: 'bound', code: 'ABC' } as const;
  // The bind gets no reply, yet the read after it finds the code bound. That has to count as
  // success, with no failure reported.
  client.bindPromoBackfill.mockRejectedValueOnce(KelvoApiError.noReply());
  client.getPromoBackfill.mockResolvedValueOnce(bound);
  await binding.run();
  expect(onView).toHaveBeenCalledWith(bound);
  expect(reports.failed).not.toHaveBeenCalled();
});

test('a refused code can be corrected', async () => {
  const { asked, client, reports, binding } = open();
  client.bindPromoBackfill.mockRejectedValueOnce(refused('PROMO_CODE_SELF'));
  await binding.run();
  expect(reports.failed).toHaveBeenCalledWith('不能填自己的推广码。');
  // The third alert is the field again, after the first field and the confirmation, and it keeps
  // the refused code for correction.
  expect(asked[2]).toBe('填写推广码(ABC)');
});

// Each case gives the refusal code, the state read afterwards and the failures told. A code that
// was bound before is no failure to tell: the row just shows "OLD".
test.each([
  ['PROMO_BACKFILL_CLOSED', { state: 'hidden' }, ['已经过了补填期限，不能再填推广码。']],
  ['PROMO_ALREADY_BOUND', { state: 'bound', code: 'OLD' }, []],
] as const)('after %s the row shows what holds now', async (code, view, told) => {
  const { client, reports, onView, binding } = open();
  client.bindPromoBackfill.mockRejectedValueOnce(refused(code));
  client.getPromoBackfill.mockResolvedValueOnce(view);
  await binding.run();
  // Compares all calls, so a second or an outdated view would fail the test.
  expect(onView.mock.calls).toEqual([[view]]);
  expect(reports.failed.mock.calls.flat()).toEqual(told);
});
