/*
 * Draws two phone frames with a chat header, one without and one with a back button, to show how
 * the header fits beside a system corner of a chosen width. A choice travels two ways: the state
 * `name` repaints the corner, and the notifier `report` tells the scope around both frames. Each
 * conversation then gets its own bar layout and starts its content at `contentTop`.
 */
import { type CSSProperties, useEffect, useState } from 'react';
import { SystemReservedRegions } from '../../core/duo_strip_regions';
import { ValueNotifier } from '../../core/notifier';
import { ChatHeaderBar, headerNeeds } from '../../features/chat/page/chat_header_bar';
import { noInsets } from '../../platform/window_metrics';
import { useDuoTopBar } from '../../widgets/duo/duo_top_bar';
import { DuoTopBarMotion } from '../../widgets/duo/duo_top_bar_motion';
import { DuoTopBarScope } from '../../widgets/duo/duo_top_bar_scope';
import { OverlayHostContext, useOverlayHost } from '../../widgets/overlays/overlay_context';
import { ConnectionBanner } from '../../widgets/pages/connection_banner';
import { ConnectionWatch } from '../../widgets/pages/connection_watch';
import type { GallerySection } from '../section';

/**
 * Shared by the drawn frame, the reported window and the overlay metrics, which have to agree for
 * the layout to match the picture.
 */
const size = { width: 374, height: 260 };
/**
 * Equal to the `bottom` of the reported region and to the height of the painted corner; change the
 * three together.
 */
const statusBar = 80;

/** Where the system's corner begins, in a region that is 80 high. */
const regions = {
  none: undefined,
  lifted: 374,
  'beside the corner': 330,
  'little room': 200,
  'not fitting': 130,
} as const;
type RegionName = keyof typeof regions;

/**
 * 'none' reports no region at all, whereas 'lifted' reports one that reaches the full width of
 * 374, so the two differ although neither has a corner to paint.
 */
function reportOf(name: RegionName): SystemReservedRegions {
  const maxRight = regions[name];
  const topBar = maxRight === undefined ? undefined : { bottom: 80, maxRight };
  return SystemReservedRegions.fromJson({ supported: true, windowSize: size, topBar });
}

/** A phone whose system lets top bars rise beside its own corner. */
function Demo() {
  const [name, setName] = useState<RegionName>('beside the corner');
  // One notifier for the life of the component: the initial report is built once, and later
  // choices are written into its value.
  const [report] = useState(() => new ValueNotifier(reportOf(name)));
  // The hook inside runs at every render, as hooks must, but only the first object is kept. That
  // keeps the context value and its metrics notifier the same across renders.
  const [host] = useState({
    ...useOverlayHost(),
    metrics: new ValueNotifier({
      ...size,
      viewPadding: { ...noInsets, top: statusBar },
      keyboard: 0,
      navigationKeys: false,
      textScale: 1,
    }),
  });
  // What is left to the right of the region: 374 - 330 = 44 for 'beside the corner', and 0 for
  // 'none' and 'lifted'.
  const corner = size.width - (regions[name] ?? size.width);
  const device: CSSProperties = {
    ...size,
    position: 'relative',
    background: `linear-gradient(var(--idle) 80px, transparent 0) right / ${corner}px no-repeat`,
    outline: '1px solid var(--border)',
  };
  return (
    <div style={{ display: 'grid', gap: 16, padding: 8 }}>
      <div>
        {(Object.keys(regions) as RegionName[]).map((one) => (
          <button
            key={one}
            type="button"
            onClick={() => {
              setName(one);
              // The state alone would only repaint the corner; the scope learns of the choice
              // through this notifier.
              report.value = reportOf(one);
            }}
          >
            {one}
          </button>
        ))}
      </div>
      <OverlayHostContext value={host}>
        <DuoTopBarScope report={report}>
          <div style={device}>
            <Conversation />
          </div>
          <div style={device}>
            <Conversation onBack={() => {}} />
          </div>
        </DuoTopBarScope>
      </OverlayHostContext>
    </div>
  );
}

const header = {
  title: '阿启',
  isAgent: true,
  accent: 'teal',
  subtitle: '在线',
  dot: 'on',
  isMyAgent: false,
  isGroup: false,
} as const;

function Conversation({ onBack }: { onBack?: () => void }) {
  // Must describe the same header and back button as the `ChatHeaderBar` below, since the room is
  // worked out from these needs.
  const bar = useDuoTopBar(headerNeeds(header, onBack !== undefined));
  const [watch] = useState(() => new ConnectionWatch());
  // What `follow` returns becomes the effect's cleanup. The notifier is never written to, so the
  // watch hears of no state but 'disconnected'.
  useEffect(() => watch.follow(new ValueNotifier('disconnected' as const)), [watch]);
  return (
    <>
      <div
        style={{
          position: 'absolute',
          inset: `${bar.contentTop}px 0 0`,
          background: 'var(--card)',
        }}
      />
      <DuoTopBarMotion layout={bar}>
        <ChatHeaderBar
          header={header}
          switchVm={undefined}
          onBack={onBack}
          onInfo={() => {}}
          onSwitch={() => {}}
          onSearch={() => {}}
          onWork={() => {}}
        />
      </DuoTopBarMotion>
      <ConnectionBanner watch={watch} />
    </>
  );
}

export default { title: 'Top bar', Demo } satisfies GallerySection;
