/*
 * Shows one table on a full page, with a close button in a bar above it. The component renders the
 * frame, an empty ruler and the rows; a `TablePageFit` then sets column widths, pinning and scroll
 * position directly on these elements. It is made after the elements exist and lives as long as
 * the node and the first column stay the same.
 */
import { type CSSProperties, useLayoutEffect, useRef } from 'react';
import { usePage } from '../../../motion/pages/page_context';
import { useDuoTopBar } from '../../duo/duo_top_bar';
import { DuoTopBarMotion } from '../../duo/duo_top_bar_motion';
import { KelvoGlassButton } from '../../glass/glass_button';
import { ChatIcon } from '../../icons/chat_icon';
import { useOverlayFrame } from '../../overlays/overlay_frame';
import body from '../body_text.module.css';
import { MentionContext } from '../inline_content';
import type { KelvoMarkdownMention } from '../kelvo_markdown_mention';
import type { MarkdownElement } from '../markdown_node';
import styles from './table_page.module.css';
import { TablePageFit } from './table_page_fit';
import { TableRows } from './table_rows';
import sheet from './table_sheet.module.css';
import { wrapColumns } from './table_text';

export interface TablePageProps {
  readonly node: MarkdownElement;
  /**
   * Comes as a prop and is provided again below, around the rows.
   */
  readonly mention: KelvoMarkdownMention | undefined;
  /** The column to begin with. */
  readonly firstColumn: number;
}

/** A whole table, which scrolls both ways below its header. */
export function TablePage({ node, mention, firstColumn }: TablePageProps) {
  const page = usePage();
  const { left, right, bottom } = useOverlayFrame();
  const bar = useDuoTopBar({ barHeight: 44, leadPad: left + 60 });
  const ruler = useRef<HTMLDivElement>(null);
  const frame = useRef<HTMLDivElement>(null);
  // A ref, so that the load handler reaches the present fit without another render.
  const fit = useRef<TablePageFit>(null);
  // A new fit knows no earlier layout, so another node or first column starts the page again at
  // `firstColumn`.
  useLayoutEffect(() => {
    if (!ruler.current || !frame.current) return;
    const places = { frame: frame.current, ruler: ruler.current };
    const made = new TablePageFit(places, { node, firstColumn });
    fit.current = made;
    // React runs this before the effect makes the next fit. Both use the same ruler as their key
    // in the loop, so disposing the old one later would remove the new one's fitting.
    return () => made.dispose();
  }, [node, firstColumn]);

  // The fit derives the same flags from the node when it chooses widths, so markup and measures
  // agree on which columns wrap.
  const columns = wrapColumns(node);
  // The fit is not given these insets: a change in them concerns it only as far as the ruler gets
  // another width.
  const insets = {
    '--left': `${left}px`,
    '--right': `${right}px`,
    '--bottom': `${bottom}px`,
    top: bar.contentTop,
  };
  return (
    <div className={`${body.body} ${styles.page}`}>
      <DuoTopBarMotion layout={bar}>
        <div className={styles.bar} style={{ paddingLeft: left + 16 }}>
          <KelvoGlassButton
            label="关闭"
            icon={<ChatIcon kind="close" size={17} />}
            data-testid="table-fs-close"
            onClick={() => page?.pop()}
          />
        </div>
      </DuoTopBarMotion>
      <div
        ref={frame}
        className={`${sheet.sheet} ${styles.table}`}
        style={insets as CSSProperties}
        data-testid="table-fs-vertical"
        onLoadCapture={() => fit.current?.refit()}
      >
        <div ref={ruler} className={styles.ruler} />
        <div className={`${sheet.scroller} ${styles.scroller}`} data-testid="table-fs-horizontal">
          <MentionContext value={mention}>
            <TableRows node={node} columns={columns} />
          </MentionContext>
          <div className={styles.headerShade} />
        </div>
      </div>
    </div>
  );
}
