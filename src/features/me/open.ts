import type { Listenable } from '../../core/notifier';
import { GroupedViewOnDemand } from '../../widgets/on_demand';

export interface MeTabProps {
  /** The member tapped the tab that is already open. */
  readonly scrollToTopSignal: Listenable;
  /** The tab stands beside another pane. */
  readonly pad: boolean;
}

/** The member's own corner of the app, for `OnDemand`. */
export const meTab = new GroupedViewOnDemand<MeTabProps>(async () => {
  const { MeTabPage } = await import('./tab/me_tab_page');
  return MeTabPage;
});
