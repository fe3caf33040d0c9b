import { type ReactNode, useState } from 'react';
import { FoldReveal } from '../../../../motion/fold';
import { KelvoLineIcon } from '../../../../widgets/icons/line_icon';
import { KelvoGroupDivided } from '../../../../widgets/rows/group_divided';
import { KelvoPressableRow } from '../../../../widgets/rows/pressable_row';
import styles from './folded_rows.module.css';

/** Rows of a card: of a long list only the first, until the member asks for the others. */
export function FoldedRows<T>({
  items,
  most,
  moreLabel,
  arrowFirst = false,
  testId,
  children,
}: {
  items: readonly T[];
  most: number;
  moreLabel: (count: number) => string;
  /** The arrow stands before the label, like the icons of the rows. */
  arrowFirst?: boolean;
  testId: string;
  children: (item: T, index: number) => ReactNode;
}) {
  const [isOpen, setIsOpen] = useState(false);
  const others = items.slice(most);
  return (
    <>
      {items.slice(0, most).map(children)}
      {others.length > 0 && (
        <FoldReveal open={isOpen}>
          {others.map((item, index) => children(item, most + index))}
        </FoldReveal>
      )}
      {others.length > 0 && !isOpen && (
        <KelvoGroupDivided>
          <KelvoPressableRow data-testid={testId} onClick={() => setIsOpen(true)}>
            <span className={styles.more} data-arrow-first={arrowFirst || undefined}>
              <span>{moreLabel(others.length)}</span>
              <KelvoLineIcon kind="down" size={arrowFirst ? 20 : 16} />
            </span>
          </KelvoPressableRow>
        </KelvoGroupDivided>
      )}
    </>
  );
}
