import { useEffect, useState } from 'react';
import type { DuoTopBarLayout } from '../../../core/duo_top_bar_rule';
import { useValue } from '../../../core/use_value';
import { TextSwap } from '../../../motion/content_swap';
import { useMotionReduce } from '../../../motion/motion_scope';
import { Pressable } from '../../../motion/pressable';
import { countText } from '../../../widgets/controls/count_text';
import { KelvoDecisionQ } from '../../../widgets/controls/decision_mark';
import { KelvoGlassSurface } from '../../../widgets/glass/glass_surface';
import { useOverlayFrame } from '../../../widgets/overlays/overlay_frame';
import styles from './chat_decision_entry.module.css';
import type { ChatDecisions } from './chat_decisions';

/** A count that comes back within this time has not been away. */
const hideTime = 300;

/** Floats under the conversation's header and leads to what waits for the member's decision. */
export function ChatDecisionEntry({
  decisions,
  bar,
  crowded,
}: {
  decisions: ChatDecisions;
  /** The header. */
  bar: DuoTopBarLayout;
  /** Something else floats there too: only the number shows. */
  crowded: boolean;
}) {
  const { pad, compactLandscape, keyboard, tight } = useOverlayFrame();
  const count = useShownCount(decisions);
  const reduce = useMotionReduce();
  // On its way out it says what it said.
  const [last, setLast] = useState(count);
  if (count > 0 && count !== last) setLast(count);
  // What is there from the start does not pop in.
  const [wasAway, setWasAway] = useState(false);
  if (count === 0 && !wasAway) setWasAway(true);
  if (last === 0) return null;

  const isShown = count > 0 && !tight;
  const isLow = bar.lifted || compactLandscape;
  const compact = crowded || (isLow && keyboard > 0);
  const top = compactLandscape && !bar.lifted ? bar.contentTop + 4 : bar.floaterTop;
  return (
    <Pressable
      kind="chrome"
      foreground
      className={styles.entry}
      style={{ top, right: pad ? 16 : 12 }}
      aria-label={`${last} 件等你定，点开处理`}
      inert={!isShown}
      onClick={() => void decisions.open()}
      data-shown={isShown || undefined}
      data-pops={wasAway || undefined}
      data-reduce={reduce || undefined}
      data-testid="decision-entry"
    >
      <KelvoGlassSurface
        glassKind="regular"
        radius={18}
        className={styles.pane}
        data-compact={compact || undefined}
      >
        <KelvoDecisionQ diameter={18} />
        <TextSwap text={countText(last)} className={styles.count} />
        {!compact && <span className={styles.words}>件等你定</span>}
      </KelvoGlassSurface>
    </Pressable>
  );
}

/** While the sheet is open, the last number stays; and it goes a little after the last decision has. */
function useShownCount({ openCount, sheetOpen }: ChatDecisions): number {
  const count = useValue(openCount);
  const isHeld = useValue(sheetOpen);
  const [shown, setShown] = useState(count);
  if (count > 0 && count !== shown) setShown(count);
  useEffect(() => {
    if (count > 0 || isHeld) return;
    const timer = setTimeout(() => setShown(0), hideTime);
    return () => clearTimeout(timer);
  }, [count, isHeld]);
  return shown;
}
