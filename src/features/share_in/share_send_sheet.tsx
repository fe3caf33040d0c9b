import { useLayoutEffect, useRef, useState } from 'react';
import { useOwned } from '../../core/use_owned';
import { useProvider } from '../../core/use_provider';
import { useValue } from '../../core/use_value';
import * as DataProviders from '../../data/data_providers';
import type { ShareEntry } from '../../data/share_in/share_item_rule';
import * as ShareItemRule from '../../data/share_in/share_item_rule';
import * as MotionRoutes from '../../motion/pages/motion_routes';
import { usePage, usePopGuard } from '../../motion/pages/page_context';
import type { PageStack } from '../../motion/pages/page_stack';
import { KelvoPillButton } from '../../widgets/controls/pill_button';
import { useFloaterTop } from '../../widgets/duo/duo_top_bar';
import { KelvoGlassButton } from '../../widgets/glass/glass_button';
import { KelvoLineIcon } from '../../widgets/icons/line_icon';
import { useOverlays } from '../../widgets/overlays/kelvo_overlays';
import { useOverlayHost } from '../../widgets/overlays/overlay_context';
import { useOverlayFrame } from '../../widgets/overlays/overlay_frame';
import { SheetDrag } from '../../widgets/overlays/sheet_drag';
import { PageBanner } from '../../widgets/pages/page_banner';
import * as TabBarGeometry from '../../widgets/tab_bar/tab_bar_geometry';
import { confirmShare } from './share_confirm';
import { SharePickList, ShareStateZone } from './share_pick_list';
import type { SharePickRow } from './share_picker_rule';
import { SharePreview } from './share_preview';
import { ShareSearchBox } from './share_search_box';
import styles from './share_send_sheet.module.css';
import { entryOf, type ShareSendSource } from './share_send_source';
import { useRowPicture, useSharePicker } from './use_share_picker';

const title = '发送给';

/**
 * Has the member choose the conversation that something goes to. Resolves with its id, with an empty text when they
 * decided against it, and with undefined when the sheet was closed over their head.
 */
export function showShareSend(
  stack: PageStack,
  source: ShareSendSource,
): Promise<string | undefined> {
  return stack.push(
    MotionRoutes.sheet<string>(() => <ShareSendSheet source={source} />, {
      barrierLabel: title,
      barrierColor: 'var(--scrim)',
    }),
  );
}

function ShareSendSheet({ source }: { source: ShareSendSource }) {
  const page = usePage<string>();
  // Nobody but the member closes it in this way, so the answer can tell.
  usePopGuard(false, () => page?.pop(''));
  const close = () => page?.maybePop();
  const { pad, top } = useOverlayFrame();
  const below = useRoomBelow(pad);
  const floaterTop = useFloaterTop();
  return (
    <SheetDrag
      bottom={below}
      side={pad ? 0 : 8}
      top={pad ? below : top + 10}
      maxWidth={pad ? 540 : undefined}
    >
      <div className={styles.sheet} data-testid="share-sheet">
        <div className={styles.grabber} />
        <header className={styles.head}>
          <KelvoGlassButton
            flat
            label="取消"
            icon={<KelvoLineIcon kind="x" size={20} />}
            data-testid="share-close"
            onClick={close}
          />
          <h1>{title}</h1>
        </header>
        {source.kind === 'batch' ? (
          <BatchBody source={source} onClose={close} />
        ) : (
          <Body source={source} entries={[entryOf(source.message)]} quoteLines={2} />
        )}
        {/* It keeps its distance from the top of the screen, which here is that of the sheet. */}
        <div className={styles.banner} style={{ top: 12 - floaterTop }}>
          <PageBanner />
        </div>
      </div>
    </SheetDrag>
  );
}

/** The keyboard lies over the sheet rather than pushing it up. */
function useRoomBelow(pad: boolean): number {
  const metrics = useValue(useOverlayHost().metrics);
  return pad ? 60 : TabBarGeometry.navKeys(metrics) + 8;
}

function BatchBody({
  source,
  onClose,
}: {
  source: Extract<ShareSendSource, { kind: 'batch' }>;
  onClose: () => void;
}) {
  const entries = ShareItemRule.entriesOf(useValue(source.batch));
  if (entries.some(({ block }) => !block)) {
    return <Body source={source} entries={entries} quoteLines={4} />;
  }
  return (
    <div className={styles.body}>
      <SharePreview entries={entries} quoteLines={4} />
      <ShareStateZone title="没有可以发送的内容" top={72}>
        <span data-testid="share-nothing-close">
          <KelvoPillButton label="关闭" onClick={onClose} />
        </span>
      </ShareStateZone>
    </div>
  );
}

function Body({
  source,
  entries,
  quoteLines,
}: {
  source: ShareSendSource;
  entries: readonly ShareEntry[];
  quoteLines: number;
}) {
  const page = usePage<string>();
  const overlays = useOverlays();
  const channels = useProvider(DataProviders.channelRepository);
  const channelWindow = useProvider(DataProviders.channelWindow);
  const picker = useOwned(useSharePicker());
  const picture = useRowPicture();
  const scroller = useRef<HTMLDivElement>(null);
  const preview = useRef<HTMLDivElement>(null);
  const [picking, setPicking] = useState(false);
  const { pad, keyboard, bottom } = useOverlayFrame();
  const covered = Math.max(0, keyboard - (pad ? 60 : 8)) + bottom;
  useSteadyRows(scroller, preview, entries);

  const pick = async ({ vm }: SharePickRow) => {
    if (picking) return;
    setPicking(true);
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
    const agreed = await confirmShare(overlays, { vm, picture, source, channels, channelWindow });
    setPicking(false);
    if (agreed) page?.pop(vm.channelId);
  };
  /** The search and what it finds have the room to themselves. */
  const scrollPreviewAway = () => {
    const height = preview.current?.offsetHeight ?? 0;
    if (scroller.current && scroller.current.scrollTop < height)
      scroller.current.scrollTop = height;
  };
  return (
    <div ref={scroller} className={styles.body} data-testid="share-list">
      <div ref={preview}>
        <SharePreview entries={entries} quoteLines={quoteLines} />
      </div>
      <div className={styles.search}>
        <ShareSearchBox onType={(text) => picker.type(text)} onFocus={scrollPreviewAway} />
      </div>
      <div className={styles.list} style={{ paddingBottom: covered }}>
        <SharePickList
          picker={picker}
          scroller={scroller}
          picture={picture}
          purpose={source.kind === 'forward' ? '转发' : '分享'}
          onPick={(row) => void pick(row)}
        />
      </div>
    </div>
  );
}

/** Another batch may need more or less room: the rows that the member sees stay where they are. */
function useSteadyRows(
  scroller: React.RefObject<HTMLElement | null>,
  preview: React.RefObject<HTMLElement | null>,
  entries: readonly ShareEntry[],
): void {
  const height = useRef(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: other entries are what changes the height
  useLayoutEffect(() => {
    const before = height.current;
    height.current = preview.current?.offsetHeight ?? 0;
    const list = scroller.current;
    if (list && before > 0 && list.scrollTop >= before) list.scrollTop += height.current - before;
  }, [scroller, preview, entries]);
}
