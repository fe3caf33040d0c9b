/*
 * Shows the phone, landscape, pad and strip tab bars together, all fed by one `bar` object, so a
 * tap on one moves the selection in the others too. The badge count and the glow live in notifiers
 * outside React that the buttons write to directly, while the selected tab and the density are
 * component state. `Strip` goes a step further: it builds a report of reserved regions, has it
 * resolved to a layout, and gives that layout to its bar.
 */
import { type CSSProperties, useState } from 'react';
import * as DuoStripDock from '../../core/duo_strip_dock';
import { SystemReservedRegions } from '../../core/duo_strip_regions';
import { ValueNotifier } from '../../core/notifier';
import { type ChatListDensity, chatListDensities } from '../../widgets/chat_row/chat_list_density';
import { DuoStripTabBar } from '../../widgets/duo/duo_strip_tab_bar';
import { BarSwitcher } from '../../widgets/tab_bar/bar_switcher';
import { PadTabBar } from '../../widgets/tab_bar/pad_tab_bar';
import { CompactLandscapeTabBar, KelvoTabBar } from '../../widgets/tab_bar/tab_bar';
import type { TabBarItem } from '../../widgets/tab_bar/tab_bar_item';

/**
 * Kept at module level, so the count and the glow outlive the component; a remounted section
 * starts at tab 0 again but keeps these.
 */
const unread = new ValueNotifier(8);
const running = new ValueNotifier(true);
/**
 * The badge hands over the notifier together with a function that reads it, so the array itself
 * never has to change when the count does.
 */
const items: readonly TabBarItem[] = [
  {
    icon: 'messages',
    label: '消息',
    badge: { changes: unread, count: () => unread.value },
    counted: '条未读',
  },
  { icon: 'contacts', label: '通讯录' },
  { icon: 'project', label: '项目', glow: running },
  { icon: 'me', label: '我' },
];

function Demo() {
  const [current, setCurrent] = useState(0);
  const [density, setDensity] = useState<ChatListDensity>('full');
  const bar = { items, current, onTap: setCurrent };
  // Steps round the list: index 2 gives 3 % 3 = 0, the first again. The 3 has to equal the number
  // of densities, or some would never come up.
  const next = chatListDensities[(chatListDensities.indexOf(density) + 1) % 3] ?? 'full';
  return (
    <div style={{ display: 'grid', gap: 16, padding: 8 }}>
      <div>
        <button type="button" onClick={() => unread.value++}>
          more unread
        </button>
        <button type="button" onClick={() => (unread.value = unread.value > 0 ? 0 : 100)}>
          none, or 99+
        </button>
        <button type="button" onClick={() => (running.value = !running.value)}>
          running
        </button>
        <button type="button" onClick={() => setDensity(next)}>
          density: {density}
        </button>
      </div>
      <KelvoTabBar {...bar} />
      <CompactLandscapeTabBar {...bar} />
      <BarSwitcher form={density}>
        <PadTabBar density={density} {...bar} />
      </BarSwitcher>
      <Strip {...bar} />
    </div>
  );
}

/**
 * `covered` is how many pixels of the strip are hidden, counted from the top. Of a height of 340,
 * 'left' leaves 300 free, 'tight' 230 and 'full' only 40.
 */
const strips = {
  left: { side: 'left', covered: 40 },
  right: { side: 'right', covered: 40 },
  tight: { side: 'right', covered: 110 },
  full: { side: 'right', covered: 300 },
} as const;

/** A phone on its side whose system keeps a strip, and covers the upper part of it. */
function Strip(bar: { items: readonly TabBarItem[]; current: number; onTap(index: number): void }) {
  const [name, setName] = useState<keyof typeof strips>('left');
  const { side, covered } = strips[name];
  const size = { width: 374, height: 340 };
  // The computed key must come last to replace the zero of its side: 'left' ends as left 80, right
  // 0.
  const insets = { left: 0, top: 0, right: 0, bottom: 0, [side]: 80 };
  // The covered rectangle spans the whole width of 374 for either side, so only the insets tell on
  // which side the strip is.
  const report = SystemReservedRegions.fromJson({
    supported: true,
    windowSize: size,
    regions: [
      { kind: 'occlusion', visible: true, rect: { left: 0, top: 0, right: 374, bottom: covered } },
    ],
  });
  const layout = DuoStripDock.resolve(report, { ...size, viewPadding: insets });
  // Paints the covered part in the same place as the report has it. The 80px here must stay equal
  // to the inset above, or the picture and the layout disagree.
  const device: CSSProperties = {
    ...size,
    position: 'relative',
    border: '1px solid var(--border)',
    background: `linear-gradient(var(--idle) ${covered}px, transparent 0) ${side} / 80px no-repeat`,
  };
  return (
    <div>
      {(Object.keys(strips) as (keyof typeof strips)[]).map((one) => (
        <button key={one} type="button" onClick={() => setName(one)}>
          {one}
        </button>
      ))}
      <div style={device}>
        <DuoStripTabBar layout={layout} {...bar} />
      </div>
    </div>
  );
}

export default { title: 'Tab bars', Demo };
