import { usePaneStack } from '../../motion/pages/page_context';
import { PageStackView } from '../../motion/pages/page_stack_view';
import type { SidePage } from './side_pane';

/** The page with a stack of its own: what it opens stays in the pane. */
export function SidePageView({ page }: { page: SidePage }) {
  return <PageStackView stack={usePaneStack()} root={page.build()} />;
}
