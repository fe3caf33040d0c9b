import { useEffect, useRef, useState } from 'react';
import * as MotionTokens from '../../motion/motion_tokens';
import { KelvoLineIcon } from '../icons/line_icon';
import { KelvoPressableRow } from '../rows/pressable_row';
import { MeSheetGroup } from './sheet_frame';
import { SheetPage } from './sheet_page';
import styles from './sheet_pick_page.module.css';

export interface SheetPickOption {
  /** No other option of the page has it. */
  readonly value: string;
  readonly label: string;
  readonly hint?: string;
}

/** One of several values is chosen; the member sees the mark move before the page goes. */
export function SheetPickPage({
  title,
  options,
  current,
  foot,
  onBack,
  onPick,
}: {
  title: string;
  options: readonly SheetPickOption[];
  current: string;
  foot?: string;
  /** Closes the page. */
  onBack: () => void;
  /** Another value than `current` was chosen. */
  onPick: (value: string) => void;
}) {
  const [marked, setMarked] = useState(current);
  const closing = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(closing.current), []);
  const pick = (value: string) => {
    if (closing.current !== undefined) return;
    setMarked(value);
    closing.current = setTimeout(() => {
      onBack();
      if (value !== current) onPick(value);
    }, MotionTokens.quick);
  };
  const back = () => {
    if (closing.current === undefined) onBack();
  };
  return (
    <SheetPage title={title} onBack={back}>
      <div role="radiogroup" aria-label={title}>
        <MeSheetGroup
          foot={foot}
          rows={options.map(({ value, label, hint }) => (
            <KelvoPressableRow
              key={value}
              role="radio"
              aria-checked={value === marked}
              data-testid={`sheet-pick-${value}`}
              onClick={() => pick(value)}
            >
              <span className={styles.option}>
                <span className={styles.texts}>
                  <span className={styles.label}>{label}</span>
                  {hint && <span className={styles.hint}>{hint}</span>}
                </span>
                <span className={styles.check} data-marked={value === marked || undefined}>
                  <KelvoLineIcon kind="check" size={20} />
                </span>
              </span>
            </KelvoPressableRow>
          ))}
        />
      </div>
    </SheetPage>
  );
}
