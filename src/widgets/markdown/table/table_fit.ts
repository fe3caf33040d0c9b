import type { MarkdownElement } from '../markdown_node';
import { fittingLoop } from './fitting_loop';
import * as PinPlan from './pin_plan';
import * as TableGeometry from './table_geometry';
import { TableSheet } from './table_sheet';
import { firstColumnKind } from './table_text';

interface ShownTable {
  readonly node: MarkdownElement;
  /** The text is still being written. */
  readonly streaming: boolean;
}

const rounding = 0.5;

/**
 * Fits a table into the text around it: long cells break into lines, and where that is not enough, each takes a
 * single line and the table scrolls sideways.
 */
export class TableFit {
  #ruler: Element | undefined;
  #sheet: TableSheet | undefined;
  #plan = PinPlan.none;
  #width = 0;
  /** The widths of the columns, each with its text on one line. */
  #natural: readonly number[] = [];
  /** A growing table that has once scrolled in this width goes on with that, so that it does not jump. */
  #scrolledIn: number | undefined;
  /** Where it was scrolled to when something was opened over it. */
  #leftAt: { readonly width: number; readonly offset: number; isElsewhere?: boolean } | undefined;

  /** To be called when the text has changed. `ruler` is as wide as the room, and has no height. */
  update(ruler: Element, frame: HTMLElement, table: ShownTable): void {
    this.#ruler = ruler;
    this.#sheet ??= new TableSheet(frame);
    const sheet = this.#sheet;
    fittingLoop.fit(ruler, (width) => this.#fit(sheet, width, table));
  }

  /** A picture has come. */
  refit(): void {
    if (this.#ruler) fittingLoop.fitAgain(this.#ruler);
  }

  dispose(): void {
    if (this.#ruler) fittingLoop.stop(this.#ruler);
  }

  /** The column to begin with where the table is shown in full. */
  leave(): number {
    if (!this.#sheet) return 0;
    const offset = this.#sheet.scroller.scrollLeft;
    this.#leftAt = { width: this.#width, offset };
    // There, other columns may be pinned, or none: what has not been scrolled away here must not be so there.
    if (offset <= 0) return 0;
    return TableGeometry.anchorColumn(this.#sheet.geometryWith(this.#plan), offset);
  }

  /** A device that was turned meanwhile may be turned back later; then the table is where it was. */
  comeBack(): void {
    if (!this.#leftAt?.isElsewhere) this.#leftAt = undefined;
  }

  *#fit(sheet: TableSheet, width: number, { node, streaming }: ShownTable): Generator<void> {
    this.#width = width;
    const goesOn = streaming && this.#scrolledIn === width;
    if (!goesOn) {
      sheet.holding(undefined)();
      sheet.mark('natural', undefined);
    }
    yield;
    const scrolls = goesOn || sheet.width > width + rounding;
    this.#scrolledIn = streaming && scrolls ? width : undefined;
    yield;
    if (scrolls) sheet.mark('natural', '');
    yield;
    const held = goesOn ? this.#plan.held : undefined;
    const widths = scrolls ? sheet.widths() : [];
    this.#natural = widths.map((now, column) =>
      column === held?.column ? (this.#natural[column] ?? now) : now,
    );
    const overflows = this.#natural.reduce((sum, column) => sum + column, 0) > width + rounding;
    this.#plan = PinPlan.none;
    if (overflows) {
      const { byHeader, byContent } = firstColumnKind(node);
      this.#plan = yield* sheet.pinPlan({
        widths: this.#natural,
        // While rows arrive, what the column holds may yet turn out otherwise.
        pinTwo: byHeader || (!streaming && byContent),
        maxWidth: width,
      });
    }
    const hold = sheet.holding(this.#plan.held);
    yield;
    hold();
    sheet.pin(this.#plan, this.#natural);
    sheet.mark('overflows', overflows ? '' : undefined);
    this.#scrollBack(width);
  }

  #scrollBack(width: number): void {
    if (!this.#leftAt) return;
    if (width !== this.#leftAt.width) this.#leftAt.isElsewhere = true;
    else if (this.#leftAt.isElsewhere) {
      this.#sheet?.scroller.scrollTo({ left: this.#leftAt.offset, behavior: 'instant' });
      this.#leftAt = undefined;
    }
  }
}
