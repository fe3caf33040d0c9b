/*
 * Picks the component for one row by its kind. Notices are drawn bare, while the other kinds get a
 * shared wrapper whose data-chrome attribute lets the stylesheet shape the card around them.
 */
import type { ReactNode } from 'react';
import type { ObserveNoticeVm, ObserveRowVm } from '../model/observe_rows';
import { ArtifactRow } from './artifact_row';
import styles from './observe_row.module.css';
import { StepRow } from './step_row';
import { StopGlyph } from './stop_glyph';
import { ToolRow } from './tool_row';
import { TurnHeader } from './turn_header';

/** One row of an agent's work. The rows of a turn make up one card; notices stand between the cards. */
export function ObserveRow({ row, onToggle }: { row: ObserveRowVm; onToggle: () => void }) {
  // Returning here leaves contentOf with the kinds that belong inside a card, which its parameter
  // type demands.
  if (row.kind === 'notice') return <Notice notice={row} />;
  return (
    <div className={styles.row} data-chrome={row.chrome}>
      {contentOf(row, onToggle)}
    </div>
  );
}

/**
 * Only tool and step rows are handed onToggle; a turn header and an artifact have nothing to
 * unfold.
 */
function contentOf(row: Exclude<ObserveRowVm, ObserveNoticeVm>, onToggle: () => void): ReactNode {
  switch (row.kind) {
    case 'turnHeader':
      return <TurnHeader turn={row} />;
    case 'tool':
      return <ToolRow tool={row} onToggle={onToggle} />;
    case 'step':
      return <StepRow step={row} onToggle={onToggle} />;
    case 'artifact':
      return <ArtifactRow artifact={row} />;
  }
}

/**
 * The glyph stands before the text only if the notice is marked as stopped.
 */
function Notice({ notice: { text, stopped } }: { notice: ObserveNoticeVm }) {
  return (
    <p className={styles.notice}>
      {stopped && <StopGlyph size={6.5} />}
      {text}
    </p>
  );
}
