import { usePage } from '../motion/pages/page_context';
import { DuoSafeArea } from './duo/duo_safe_area';
import { KelvoGlassButton } from './glass/glass_button';
import { KelvoLineIcon } from './icons/line_icon';
import { useOverlayFrame } from './overlays/overlay_frame';
import styles from './quiet_page.module.css';
import { TabBarBottomReserve } from './tab_bar/tab_bar_bottom_reserve';

/** A page with nothing on it yet but its title and a line that says so. */
export function QuietPage({
  title,
  line,
  pushed = false,
}: {
  title: string;
  line: string;
  /** Stands over another page, and leads back there. */
  pushed?: boolean;
}) {
  const page = usePage();
  const { top } = useOverlayFrame();
  return (
    <DuoSafeArea className={styles.page}>
      <div className={styles.content} style={{ paddingTop: top }} data-pushed={pushed || undefined}>
        {pushed && (
          <KelvoGlassButton
            label="返回"
            icon={<KelvoLineIcon kind="back" size={22} />}
            onClick={() => page?.maybePop()}
          />
        )}
        <h1>{title}</h1>
        <p>{line}</p>
        {!pushed && <TabBarBottomReserve />}
      </div>
    </DuoSafeArea>
  );
}
