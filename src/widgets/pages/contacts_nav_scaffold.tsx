import {
  type CSSProperties,
  createContext,
  type ReactNode,
  type RefCallback,
  useContext,
  useRef,
  useState,
} from 'react';
import { usePage } from '../../motion/pages/page_context';
import { ScrollEdgeFade } from '../../motion/scroll_edge_fade';
import { DuoSafeArea } from '../duo/duo_safe_area';
import { useDuoTopBar, usePane, useTellTopBar } from '../duo/duo_top_bar';
import { DuoTopBarMotion } from '../duo/duo_top_bar_motion';
import { KelvoGlassButton } from '../glass/glass_button';
import { useReduceTransparency } from '../glass/kelvo_glass';
import { KelvoLineIcon } from '../icons/line_icon';
import { useOverlayFrame } from '../overlays/overlay_frame';
import styles from './contacts_nav_scaffold.module.css';

const buttonWidth = 44;
const narrowPane = 320;

const BarHeadingContext = createContext<RefCallback<HTMLElement> | undefined>(undefined);

/** The `ref` of a large heading on the page: the bar shows its title once the heading has scrolled under it. */
export function useBarHeading(): RefCallback<HTMLElement> | undefined {
  return useContext(BarHeadingContext);
}

/** Tells the page whether its banner shows: what stands under the bar then makes room for it. */
export const BannerRoomContext = createContext<((needed: boolean) => void) | undefined>(undefined);

/**
 * The frame of most pages that another one leads to: its content scrolls under a bar with the way back. The first
 * page in a tablet's pane has none. Inside, `--nav-top` is where the bar ends, for headers that stay below it.
 */
export function ContactsNavScaffold({
  title,
  titleAlways = false,
  edgeAlways = false,
  grouped = false,
  middle,
  leading,
  trailing,
  trailingWidth = trailing ? buttonWidth : 0,
  side = 16,
  strip,
  stripHeight = 0,
  banner,
  backTestId = 'contacts-nav-back',
  children,
}: {
  title: string;
  /** The title shows from the start; else see `useBarHeading`. */
  titleAlways?: boolean;
  /** The bar is set off from the content from the start, not only once that is scrolled. */
  edgeAlways?: boolean;
  /** The page lies behind cards, and has their backdrop's colour. */
  grouped?: boolean;
  /** A switch in the middle of the bar, in the title's place. */
  middle?: ReactNode;
  /** In the place of the way back, where that would lose what the member is writing. */
  leading?: ReactNode;
  /** A button at the end of the bar. */
  trailing?: ReactNode;
  /** For several of them. */
  trailingWidth?: number;
  /** Between the bar's buttons and the edges of the page. */
  side?: number;
  /** Stays under the bar: a search field, for example. */
  strip?: ReactNode;
  stripHeight?: number;
  /** Floats over the top of the page. */
  banner?: ReactNode;
  backTestId?: string;
  children: ReactNode;
}) {
  const page = usePage();
  const { left, right } = usePane();
  const narrow = right - left <= narrowPane;
  const edge = narrow ? 12 : side;
  const layout = useDuoTopBar({
    barHeight: 44,
    minTitleWidth: 72,
    leadPad: page ? edge + buttonWidth + (narrow ? 6 : 8) : edge,
    normalRightPad: side,
    trailWidth: trailingWidth,
  });
  useTellTopBar(layout);
  const besideCorner = layout.lifted && layout.crossesSystemCorner;
  const top = layout.contentTop + stripHeight;

  const { bottom } = useOverlayFrame();
  const solid = useReduceTransparency();
  const scroller = useRef<HTMLDivElement>(null);
  const [headingGone, setHeadingGone] = useState(false);
  const [bannerRoom, setBannerRoom] = useState(false);
  const barBottom = layout.barTop + layout.barHeight;
  const watchHeading = (heading: HTMLElement | null) => {
    if (!heading) return;
    const watch = new IntersectionObserver(
      (entries) => {
        const { isIntersecting = false, boundingClientRect: box } = entries.at(-1) ?? {};
        // On a covered page nothing has a size. The title stays as it is until the page is seen again.
        if (!box?.height) return;
        // By its top: where the page is scaled, its bottom may still be a little below the bar, and nothing more is told.
        setHeadingGone(!isIntersecting && box.top < barBottom);
      },
      { rootMargin: `${-barBottom}px 0px 0px` },
    );
    watch.observe(heading);
    return () => watch.disconnect();
  };
  const place = {
    '--nav-top': `${top}px`,
    '--nav-bottom': `${bottom}px`,
    '--edge': `${besideCorner ? edge : side}px`,
    '--trail': `${Math.max(buttonWidth, trailingWidth)}px`,
  } as CSSProperties;
  return (
    <DuoSafeArea className={`${styles.page} ${grouped ? styles.grouped : ''}`}>
      <div className={styles.frame} style={place}>
        <ScrollEdgeFade
          scroller={scroller}
          bandHeight={besideCorner && !strip ? top + 16 : top}
          always={edgeAlways}
          reduceTransparency={solid}
          className={styles.frame}
        >
          <div ref={scroller} className={styles.scroller}>
            <div className={styles.underBar} data-banner={bannerRoom || undefined} />
            <BarHeadingContext value={watchHeading}>{children}</BarHeadingContext>
          </div>
        </ScrollEdgeFade>
        {strip && (
          <div className={styles.strip} style={{ top: layout.contentTop, height: stripHeight }}>
            {strip}
          </div>
        )}
        <DuoTopBarMotion layout={layout}>
          <h1 className={styles.title} data-shown={titleAlways || headingGone || undefined}>
            {title}
          </h1>
          {middle && <div className={styles.middle}>{middle}</div>}
          <div className={styles.buttons}>
            {leading ??
              (page && (
                <KelvoGlassButton
                  label="返回"
                  icon={<KelvoLineIcon kind="back" size={22} />}
                  data-testid={backTestId}
                  onClick={() => page.maybePop()}
                />
              ))}
            <span className={styles.trailing}>{trailing}</span>
          </div>
        </DuoTopBarMotion>
        {banner && (
          <div className={styles.banner}>
            <BannerRoomContext value={setBannerRoom}>{banner}</BannerRoomContext>
          </div>
        )}
      </div>
    </DuoSafeArea>
  );
}
