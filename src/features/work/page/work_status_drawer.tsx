/*
 * Puts the work panel into a drawer route, with its top bar laid over it. One controller feeds the
 * panel and the stop button, and its stop state also decides how much room the bar keeps for
 * buttons.
 */
import { useContext } from 'react';
import * as DuoTopBarRule from '../../../core/duo_top_bar_rule';
import { useValue } from '../../../core/use_value';
import { drawer, drawerWidth } from '../../../motion/pages/drawer_route';
import type { MotionRoute } from '../../../motion/pages/motion_route';
import { usePage } from '../../../motion/pages/page_context';
import { DuoTopBarRegionContext } from '../../../widgets/duo/duo_top_bar';
import { KelvoGlassButton } from '../../../widgets/glass/glass_button';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { useOverlayFrame } from '../../../widgets/overlays/overlay_frame';
import type { WorkToWatch } from '../open';
import { WorkStatusPanel } from '../panel/work_status_panel';
import { useWorkStatus } from './use_work_status';
import styles from './work_status_page.module.css';
import { WorkStopButton } from './work_stop_button';
import { WorkTopBar } from './work_top_bar';

/** An agent at work, at the right edge of a tablet. */
export function workDrawerRoute(agent: WorkToWatch): MotionRoute {
  return drawer(() => <WorkStatusDrawer {...agent} />, 'work-drawer');
}

function WorkStatusDrawer(agent: WorkToWatch) {
  const page = usePage();
  const work = useWorkStatus(agent);
  const bar = useDrawerBar(useValue(work.stopState) !== 'hidden');
  // Panel and bar must get the same value, or the band would not end where the rows begin. A bar
  // that is not lifted adds 4: a content top of 60 becomes 64.
  const contentTop = bar.lifted ? bar.contentTop : bar.contentTop + 4;
  return (
    <div className={styles.drawer}>
      <WorkStatusPanel work={work} contentTop={contentTop} />
      <WorkTopBar bar={bar} contentTop={contentTop}>
        <span className={styles.space} />
        <WorkStopButton work={work} />
        <KelvoGlassButton
          label="关闭"
          icon={<KelvoLineIcon kind="x" size={20} />}
          onClick={() => page?.pop()}
        />
      </WorkTopBar>
    </div>
  );
}

/**
 * The bar spans the drawer alone, in coordinates of the whole frame: were the drawer 400 wide in a
 * frame of 1000, it would run from 600 to 1000. A frame narrower than the drawer gives 0, not a
 * negative edge.
 */
function useDrawerBar(canStop: boolean): DuoTopBarRule.DuoTopBarLayout {
  const region = useContext(DuoTopBarRegionContext);
  const { top, width } = useOverlayFrame();
  return DuoTopBarRule.of(
    region,
    { left: Math.max(0, width - drawerWidth), right: width },
    { barTop: top + 4, barHeight: 44, minTitleWidth: 72, trailWidth: canStop ? 134 : 44 },
  );
}
