import { MarkFigures } from './mark_figures';

/** The brand mark in a square. It says nothing to screen readers. */
export function KelvoMark({ size }: { size: number }) {
  return (
    <svg width={size} height={size} viewBox="4 8 91.6 76" aria-hidden="true" display="block">
      <MarkFigures />
    </svg>
  );
}
