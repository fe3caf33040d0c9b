import type { FormFactor } from '../../../core/breakpoint_resolver';

/** How the PIN panel is arranged, in CSS pixels. */
export interface AppLockPinLayout {
  readonly id: string;
  readonly hasMark: boolean;
  readonly markSize: number;
  readonly markGap: number;
  readonly titleGap: number;
  readonly dotsGap: number;
  readonly messageGap: number;
  readonly keypadGap: number;
  /** One cell of the keypad, which is three cells wide. */
  readonly keyWidth: number;
  readonly rowHeight: number;
  /** The circle in a cell. */
  readonly keySize: number;
  readonly digitSize: number;
  /** Texts on the left, keys on the right. */
  readonly isTwoColumn: boolean;
  /** There is no room for keys. */
  readonly isTiny: boolean;
}

/** At the usual text size: the title, and the two lines of a message. */
const textHeight = 25 + 40;
/** From this text size on, a large mark makes way. */
const bigText = 1.3;
const forgotHeight = 44;
const dotSize = 13;
const twoColumnWidth = 604;

const roomy = { markGap: 24, titleGap: 28, dotsGap: 12, messageGap: 32, keypadGap: 20 };
const close = { markGap: 16, titleGap: 16, dotsGap: 8, messageGap: 16, keypadGap: 0 };
const large = { keyWidth: 320 / 3, rowHeight: 100, keySize: 80, digitSize: 34 };
const usual = { keyWidth: 284 / 3, rowHeight: 92, keySize: 76, digitSize: 34 };
const small = { keyWidth: 284 / 3, rowHeight: 76, keySize: 64, digitSize: 30 };
const least = { keyWidth: 284 / 3, rowHeight: 60, keySize: 52, digitSize: 26 };
const column = { hasMark: true, isTwoColumn: false, isTiny: false };

const p0 = { id: 'P0', ...column, markSize: 64, ...roomy, ...large };
const p1 = { id: 'P1', ...column, markSize: 64, ...close, ...large };
const t0 = { id: 'T0', ...column, markSize: 56, ...roomy, ...usual };
const t1 = { id: 'T1', ...column, markSize: 56, ...close, ...usual };
const t2 = { id: 'T2', ...column, markSize: 40, ...close, markGap: 12, ...usual };
const t3 = { id: 'T3', ...column, markSize: 40, ...close, markGap: 12, ...small };
const t4 = { id: 'T4', ...column, hasMark: false, markSize: 56, ...close, markGap: 24, ...small };
const t5 = { ...t4, id: 'T5', ...least };
const t8 = { ...t5, id: 'T8', rowHeight: 52, keySize: 46 };
const t7 = { ...t0, id: 'T7', hasMark: false, isTiny: true };

interface Room {
  readonly formFactor: FormFactor;
  readonly showMark: boolean;
  /** Between the insets. */
  readonly height: number;
  readonly width: number;
  /** How large the member has set the system's text. The digits keep their size. */
  readonly textScale: number;
}

/** The largest arrangement that fits. */
export function resolve(room: Room): AppLockPinLayout {
  const onPad = room.formFactor === 'pad';
  const firstOf = (layouts: readonly AppLockPinLayout[]) =>
    layouts.map((layout) => withRoomForText(layout, room)).find((layout) => fits(layout, room));
  return (
    firstOf(onPad ? [p0, p1, t1, t2] : [t0, t1, t2]) ??
    (onPad ? twoColumn(room) : undefined) ??
    firstOf([t3, t4, t5]) ??
    twoColumn(room) ??
    firstOf([t8]) ??
    t7
  );
}

function withRoomForText(layout: AppLockPinLayout, { textScale }: Room): AppLockPinLayout {
  if (textScale < bigText || !layout.hasMark || layout.markSize <= 40) return layout;
  return { ...layout, markSize: 40, markGap: 16 };
}

/** The height of a single column. */
function contentHeight(layout: AppLockPinLayout, { showMark, textScale }: Room): number {
  const { markSize, markGap, titleGap, dotsGap, messageGap, rowHeight, keypadGap } = layout;
  const mark = showMark && layout.hasMark ? markSize + markGap : 0;
  const texts = textHeight * textScale + titleGap + dotSize + dotsGap + messageGap;
  return mark + texts + 4 * rowHeight + keypadGap + forgotHeight;
}

function fits(layout: AppLockPinLayout, room: Room): boolean {
  // The discs stand clear of their cells' edges. In the sheet of a phone 320 wide, the keypad takes all there is.
  const isWide = room.width >= Math.round(3 * layout.keyWidth);
  return isWide && contentHeight(layout, room) <= room.height;
}

function twoColumn({ showMark, height, width, textScale }: Room): AppLockPinLayout | undefined {
  const keys = [usual, small, least].find(({ rowHeight }) => 4 * rowHeight <= height);
  if (width < twoColumnWidth || !keys) return undefined;
  const gaps = { markGap: 12, titleGap: 16, dotsGap: 8, messageGap: 0, keypadGap: 8 };
  const { markGap, titleGap, dotsGap, keypadGap } = gaps;
  const texts = textHeight * textScale + titleGap + dotSize + dotsGap + keypadGap;
  const hasMark = showMark && height >= 40 + markGap + texts + forgotHeight;
  return { id: 'T6', hasMark, markSize: 40, ...gaps, ...keys, isTwoColumn: true, isTiny: false };
}
