import { type DuoStripSide, type DuoWindow, stripSideOf } from './duo_layout';
import {
  flag,
  listOf,
  nested,
  optional,
  optionalText,
  type RecordOf,
  reads,
  record,
  text,
} from './record';
import { asDouble } from './wire_json';

const number = () => reads((value) => asDouble(value) ?? 0);

/** In the coordinates of the window, in CSS pixels. */
export const Rect = record({ left: number(), top: number(), right: number(), bottom: number() });
export type Rect = RecordOf<typeof Rect>;

/** An area at the top of the window that top bars may rise into. */
export const DuoTopBarRegion = record({
  bottom: number(),
  /** Right of this, the corner is the system's. */
  maxRight: number(),
});
export type DuoTopBarRegion = RecordOf<typeof DuoTopBarRegion>;

/** What a host tells of the parts of the window that the system keeps for itself. */
export const SystemReservedRegions = record({
  /** The host can tell at all. */
  supported: flag(),
  /** The window that the report is about. */
  windowSize: nested(record({ width: number(), height: number() })),
  /** The side of the system's own bar: "leading" or "trailing". */
  verticalBarEdge: optionalText(),
  regions: listOf(record({ kind: text(), rect: nested(Rect), visible: flag() })),
  /** Absent while top bars stand where they always do. */
  topBar: optional(DuoTopBarRegion),
});
export type SystemReservedRegions = RecordOf<typeof SystemReservedRegions>;

/** A strip at a side of the window, and which parts of it the system leaves to the app. */
export interface DuoStripGeometry {
  readonly side: DuoStripSide;
  readonly strip: Rect;
  /** From top to bottom; none without a report that fits the window. */
  readonly free: readonly Rect[];
}

export function isAbout(report: SystemReservedRegions, { width, height }: DuoWindow): boolean {
  const { supported, windowSize } = report;
  return (
    supported &&
    Math.abs(windowSize.width - width) <= 1 &&
    Math.abs(windowSize.height - height) <= 1
  );
}

/** Where top bars may rise to in this window. */
export function topBarRegionOf(
  report: SystemReservedRegions | undefined,
  window: DuoWindow,
): DuoTopBarRegion | undefined {
  return report && isAbout(report, window) ? report.topBar : undefined;
}

export function stripOf(window: DuoWindow): { side: DuoStripSide; strip: Rect } | undefined {
  const { width, height, viewPadding } = window;
  const side = width > 0 && height > 0 ? stripSideOf(window) : undefined;
  if (!side) return undefined;
  const band = Math.min(viewPadding[side], width);
  const [left, right] = side === 'left' ? [0, band] : [width - band, width];
  return { side, strip: { left, top: 0, right, bottom: height } };
}

/** The parts of the strip that the system draws over. */
export function occlusions(report: SystemReservedRegions, strip: Rect): readonly Rect[] {
  return report.regions
    .filter(({ kind, visible }) => kind === 'occlusion' && visible)
    .map(({ rect }) => ({
      left: Math.max(rect.left, strip.left),
      top: Math.max(rect.top, strip.top),
      right: Math.min(rect.right, strip.right),
      bottom: Math.min(rect.bottom, strip.bottom),
    }))
    .filter(({ left, top, right, bottom }) => right - left > tiny && bottom - top > tiny);
}

export function resolve(
  report: SystemReservedRegions | undefined,
  window: DuoWindow,
): DuoStripGeometry | undefined {
  const found = stripOf(window);
  if (!found) return undefined;
  const taken = report && isAbout(report, window) ? occlusions(report, found.strip) : [];
  // A strip that nothing lies on is one that the report says nothing about.
  return { ...found, free: taken.length > 0 ? gaps(found.strip, taken) : [] };
}

const tiny = 0.000001;

function gaps(strip: Rect, taken: readonly Rect[]): readonly Rect[] {
  const free: Rect[] = [];
  let end = strip.top;
  const add = (top: number, bottom: number) => {
    if (bottom - top > tiny) free.push({ ...strip, top, bottom });
  };
  for (const { top, bottom } of taken.toSorted((a, b) => a.top - b.top)) {
    add(end, top);
    end = Math.max(end, bottom);
  }
  add(end, strip.bottom);
  return free;
}
