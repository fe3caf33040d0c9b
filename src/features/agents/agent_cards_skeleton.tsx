/*
 * Shows grey bars in card sections while the real cards are loading, with the label as its only
 * text, for screen readers.
 */
import { ArriveFade } from '../../motion/arrive_fade';
import { SkeletonBreath } from '../../motion/skeleton';
import { KelvoGroupSection } from '../../widgets/rows/group_section';
import styles from './agent_cards_skeleton.module.css';

/**
 * Percent of the card's width, used in turn: the fifth bar is 86 wide again.
 */
const widths = [86, 64, 92, 48];

/** Stands in for cards that take their time: each has as many bars as `cards` says. */
export function AgentCardsSkeleton({
  cards,
  label,
  'data-testid': testId,
}: {
  /**
   * The counts must differ, since each is also the key of its section.
   */
  cards: readonly number[];
  label: string;
  'data-testid'?: string;
}) {
  return (
    <ArriveFade grace>
      <div role="status" aria-label={label} data-testid={testId}>
        <SkeletonBreath>
          {cards.map((bars) => (
            <KelvoGroupSection key={bars}>
              <div className={styles.bars}>
                {[...Array(bars).keys()].map((bar) => (
                  <div key={bar} style={{ width: `${widths[bar % widths.length]}%` }} />
                ))}
              </div>
            </KelvoGroupSection>
          ))}
        </SkeletonBreath>
      </div>
    </ArriveFade>
  );
}
