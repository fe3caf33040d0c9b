/*
 * Shows the work panel as a full page inside the safe area. The inner component runs the hooks, so
 * that one controller and one bar layout serve the panel, the title and the buttons.
 */
import { useValue } from '../../../core/use_value';
import { usePage } from '../../../motion/pages/page_context';
import { DuoSafeArea } from '../../../widgets/duo/duo_safe_area';
import { useDuoTopBar } from '../../../widgets/duo/duo_top_bar';
import { KelvoGlassButton } from '../../../widgets/glass/glass_button';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import type { WorkToWatch } from '../open';
import { WorkStatusPanel } from '../panel/work_status_panel';
import { useWorkStatus } from './use_work_status';
import styles from './work_status_page.module.css';
import { WorkStopButton } from './work_stop_button';
import { WorkTopBar } from './work_top_bar';

/** An agent at work, on a page of its own. */
export function WorkStatusPage(agent: WorkToWatch) {
  return (
    <DuoSafeArea className={styles.page}>
      <PageContent {...agent} />
    </DuoSafeArea>
  );
}

function PageContent(agent: WorkToWatch) {
  // There may be no page around this view; the back button then does nothing.
  const page = usePage();
  const work = useWorkStatus(agent);
  // A pending stop counts as well, so the bar keeps the button's room until the state is hidden.
  const canStop = useValue(work.stopState) !== 'hidden';
  // The back button leads, hence `leadPad`; the trailing room of 82 falls to 0 without the stop
  // button.
  const bar = useDuoTopBar({
    barHeight: 44,
    minTitleWidth: 72,
    leadPad: 68,
    trailWidth: canStop ? 82 : 0,
  });
  return (
    <div className={styles.content}>
      <WorkStatusPanel work={work} contentTop={bar.contentTop} />
      <WorkTopBar bar={bar} contentTop={bar.contentTop}>
        <KelvoGlassButton
          label="返回"
          icon={<KelvoLineIcon kind="back" size={22} />}
          onClick={() => page?.maybePop()}
        />
        <span className={styles.space} />
        <WorkStopButton work={work} />
      </WorkTopBar>
    </div>
  );
}
