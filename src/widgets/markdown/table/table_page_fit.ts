/*
 * Lays out a table for a page, choosing column widths, pinned columns and the scroll position. The
 * shared loop starts a fitting when the ruler's size is reported and advances it step by step,
 * with writes to the page and measurements kept apart by yields. The geometry of the last layout
 * is kept, so that after a change of width the same cell can be brought back to the corner.
 */
import type { MarkdownElement } from '../markdown_node';
import { fittingLoop } from './fitting_loop';
import * as PageColumns from './page_columns';
import * as PinPlan from './pin_plan';
import * as TableGeometry from './table_geometry';
import { TableSheet } from './table_sheet';
import { firstColumnKind, wrapColumns } from './table_text';

/**
 * The 0.4 share of a room of 270 would be 108; a held column gets 112 instead.
 */
const heldFloor = 112;

/** Lays a table out on a page of its own, and again when the page gets another width: on a device that is turned. */
export class TablePageFit {
  readonly #ruler: Element;
  readonly #sheet: TableSheet;
  /**
   * Undefined until the first layout is done, which is how the first run is recognised.
   */
  #geometry: TableGeometry.TableGeometry | undefined;
  #width = 0;

  /** `ruler` is as wide as the room, and has no height. The table is scrolled to `firstColumn`. */
  constructor(
    { frame, ruler }: { frame: HTMLElement; ruler: Element },
    { node, firstColumn }: { node: MarkdownElement; firstColumn: number },
  ) {
    this.#ruler = ruler;
    this.#sheet = new TableSheet(frame);
    fittingLoop.fit(ruler, (width) => this.#fit(width, node, firstColumn));
  }

  /** A picture has come. */
  refit(): void {
    fittingLoop.fitAgain(this.#ruler);
  }

  dispose(): void {
    fittingLoop.stop(this.#ruler);
  }

  *#fit(width: number, node: MarkdownElement, firstColumn: number): Generator<void> {
    const { scroller } = this.#sheet;
    // Read before the layout, since narrower columns can make the browser reduce the scroll
    // offset.
    const offset = { left: scroller.scrollLeft, top: scroller.scrollTop };
    let corner: TableGeometry.CellPlace | undefined;
    // In the same width, as after a picture has loaded, there is no corner and the offset stays as
    // it was.
    if (!this.#geometry) corner = { column: firstColumn, row: 0 };
    else if (width !== this.#width) corner = TableGeometry.topLeft(this.#geometry, offset);
    this.#width = width;
    this.#geometry = yield* this.#layOut(width, node);
    const next = corner ? TableGeometry.offsetOf(this.#geometry, corner, offset) : offset;
    scroller.scrollTo({ ...next, behavior: 'instant' });
  }

  *#layOut(room: number, node: MarkdownElement): Generator<void, TableGeometry.TableGeometry> {
    const sheet = this.#sheet;
    // What an earlier run has set must go first, or it would be measured instead of the text.
    sheet.unsetWidths();
    sheet.holding(undefined)();
    sheet.mark('natural', '');
    yield;
    const natural = sheet.widths();
    // The rules know all measures at the usual text size.
    const scale = sheet.textScale;
    // With a text scale of 2, a room of 700 counts as 350 here, and the chosen widths are doubled
    // again below.
    const columns = wrapColumns(node).map((wraps, column) => ({
      natural: (natural[column] ?? 0) / scale,
      wraps,
      unbroken: wraps ? sheet.unbrokenWidth(column) / scale : 0,
    }));
    const { widths: chosen, fits } = PageColumns.choose(columns, room / scale);
    const widths = chosen.map((width) => width * scale);
    const { byContent, byHeader } = firstColumnKind(node);
    const wish = { widths, pinTwo: byHeader || byContent, maxWidth: room, floor: heldFloor };
    // Delegating passes the yields of the plan on to the loop, so trial layouts keep step with the
    // other tables.
    const plan = fits ? PinPlan.none : yield* sheet.pinPlan(wish);
    const { held } = plan;
    const hold = sheet.holding(held);
    yield;
    hold();
    sheet.mark('natural', undefined);
    // A held column is set to its held width, while `pin` gets the width it wanted.
    sheet.setWidths(widths.map((width, column) => (column === held?.column ? held.width : width)));
    sheet.pin(plan, widths);
    sheet.mark('overflows', fits ? undefined : '');
    // The edges are read in the next step, after the new widths are written.
    yield;
    return sheet.geometryWith(plan);
  }
}
