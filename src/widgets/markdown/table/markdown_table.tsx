/*
 * Shows a table within a text and opens it on a page of its own. React renders the rows, while a
 * `TableFit` measures and adjusts them in the page afterwards, outside of React's state. The fit
 * hears of a new node or streaming state from a layout effect, and of loaded pictures from a load
 * handler. On opening, it tells which column the page begins with and remembers the scroll
 * position.
 */
import { createContext, useContext, useLayoutEffect, useRef, useState } from 'react';
import { afterFrame } from '../../../core/after_frame';
import { useOwned } from '../../../core/use_owned';
import { ArriveFade } from '../../../motion/arrive_fade';
import * as MotionRoutes from '../../../motion/pages/motion_routes';
import { RootStackContext } from '../../../motion/pages/page_context';
import { Pressable } from '../../../motion/pressable';
import { IconCanvas } from '../../icons/icon_canvas';
import { OnDemand, ViewOnDemand } from '../../on_demand';
import { MentionContext } from '../inline_content';
import type { MarkdownElement } from '../markdown_node';
import styles from './markdown_table.module.css';
import { TableFit } from './table_fit';
import type { TablePageProps } from './table_page';
import { TableRows } from './table_rows';
import sheet from './table_sheet.module.css';
import { rowsOf, wrapColumns } from './table_text';

/** Whether the text around is still being written. */
export const StreamingContext = createContext(false);

/**
 * The dynamic import keeps the code of the page out of this module until it is asked for.
 */
const tablePage = new ViewOnDemand<TablePageProps>(async () => {
  const { TablePage } = await import('./table_page');
  return TablePage;
});

/** A table in a text. One that is too wide scrolls sideways, and can be opened on a page of its own. */
export function MarkdownTable({ node }: { node: MarkdownElement }) {
  const streaming = useContext(StreamingContext);
  // Handed on as a prop, since the page is rendered by the stack and not below this component.
  const mention = useContext(MentionContext);
  // A text may stand where no pages are opened.
  const stack = useContext(RootStackContext);
  const ruler = useRef<HTMLDivElement>(null);
  const frame = useRef<HTMLDivElement>(null);
  // One fit serves all updates: it has to remember whether a growing table has already scrolled in
  // this width.
  const fit = useOwned(() => new TableFit());
  // Needs no cleanup between runs, as an update replaces the fitting that is registered for the
  // same ruler.
  useLayoutEffect(() => {
    if (!ruler.current || !frame.current) return;
    fit.update(ruler.current, frame.current, { node, streaming });
  }, [fit, node, streaming]);

  const columns = wrapColumns(node);
  // `undefined` leaves the attribute out, whereas `false` would be written as the text "false".
  const fills = columns.includes(true) || undefined;
  const open = async () => {
    // `leave` reads the scroll position, so it comes before the page is pushed.
    const props = { node, mention, firstColumn: fit.leave() };
    // The header is one of the rows, and is not counted.
    const name = `表格，${columns.length} 列 ${rowsOf(node).length - 1} 行`;
    const route = MotionRoutes.modalPage(() => (
      <>
        <h1 hidden>{name}</h1>
        <OnDemand of={tablePage} props={props} />
      </>
    ));
    await stack?.push(route);
    // Forgets the remembered position, unless the width changed meanwhile: then it is kept until
    // the old width returns.
    afterFrame(() => fit.comeBack());
  };
  // Load events do not bubble, but the capture phase passes through here.
  return (
    <div onLoadCapture={() => fit.refit()}>
      <div ref={ruler} className={styles.ruler} data-fills={fills} />
      <div ref={frame} className={`${sheet.sheet} ${styles.frame}`} data-fills={fills}>
        <div className={sheet.scroller}>
          <TableRows node={node} columns={columns} />
        </div>
        <Foot streaming={streaming} onOpen={() => void open()} />
      </div>
    </div>
  );
}

/** Below a table that scrolls. While the text grows, the button only has its place. */
function Foot({ streaming, onOpen }: { streaming: boolean; onOpen: () => void }) {
  const [hasStreamed, setHasStreamed] = useState(streaming);
  // Set during rendering and never reset, so the button still arrives with a fade when streaming
  // has just ended. A table that was finished from the start has `false` here.
  if (streaming && !hasStreamed) setHasStreamed(true);
  return (
    <div className={styles.foot}>
      {!streaming && (
        <ArriveFade arrive={hasStreamed}>
          <Pressable
            kind="chrome"
            className={styles.button}
            aria-label="全屏查看表格"
            data-testid="table-fullscreen"
            onClick={onOpen}
          >
            <IconCanvas size={16} strokeWidth={1.9}>
              <path d="M8 3H5a2 2 0 0 0-2 2v3M21 8V5a2 2 0 0 0-2-2h-3M3 16v3a2 2 0 0 0 2 2h3M16 21h3a2 2 0 0 0 2-2v-3" />
            </IconCanvas>
          </Pressable>
        </ArriveFade>
      )}
    </div>
  );
}
