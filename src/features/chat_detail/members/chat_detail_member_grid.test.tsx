import { beforeEach, expect, test, vi } from 'vitest';
import { ValueNotifier } from '../../../core/notifier';
import { override, ProviderContainer } from '../../../core/providers';
import { useValue } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import { playOut, standAt, stopTime } from '../../../motion/test_time';
import { showOverlayApp } from '../../../widgets/overlays/overlay_test_app';
import type { ChatDetailMemberCellVm } from '../model/chat_detail_vms';
import { ChatDetailMemberGrid } from './chat_detail_member_grid';

beforeEach(stopTime);

const membersOf = (names: string): readonly ChatDetailMemberCellVm[] =>
  [...names].map((name) => ({
    id: name,
    name,
    isAgent: false,
    accent: 'red',
    glyph: '*',
    dot: 'on',
    account: name,
    isCreator: false,
  }));

test('who leaves fades where they stood, while the others come from their old places', async () => {
  const container = new ProviderContainer([override(DataProviders.authBootstrap, undefined)]);
  const members = new ValueNotifier(membersOf('甲乙丙丁戊己'));
  const View = () => (
    <ChatDetailMemberGrid members={useValue(members)} onMemberTap={vi.fn()} onViewAll={vi.fn()} />
  );
  const { screen } = await showOverlayApp(<View />, container);
  const placeOf = (name: string) => {
    const { left = 0, top = 0 } = screen.getByText(name).query()?.getBoundingClientRect() ?? {};
    return [Math.round(left), Math.round(top)];
  };
  const placesOf = (names: string) => [...names].map(placeOf);
  const before = placesOf('甲乙丙丁戊己');

  members.value = membersOf('甲乙丁戊己');
  await expect.poll(() => document.getAnimations().length).toBe(4);
  standAt(document.body, 0);
  expect(placesOf('甲乙丙丁戊己')).toEqual(before);
  // The one who leaves is gone before the others have arrived.
  for (const motion of document.getAnimations()) {
    if (motion.effect?.getTiming().fill === 'forwards') motion.finish();
  }
  await expect.element(screen.getByText('丙')).not.toBeInTheDocument();
  expect(placesOf('甲乙丁戊己')).toEqual(before.filter((_, i) => i !== 2));
  playOut();
  expect(placesOf('甲乙丁戊己')).toEqual(before.slice(0, 5));
});
