/*
 * A pointer's height on the column is turned into a letter and handed to `onPick` whenever the
 * finger reaches another one. The highlight comes the other way: it is read from the list at the
 * current scroll offset, so it moves only when the scroll does. `pressed` is both the sign that a
 * finger is down and the last letter picked.
 */
import { type CSSProperties, type PointerEvent, useRef, useState } from 'react';
import { useRead } from '../../../core/use_value';
import styles from './contacts_index_rail.module.css';
import type { ContactsList } from './contacts_list';
import type { ScrollOffset } from './scroll_offset';

/** Above the first letter, and below the last. */
const padding = 4;

/** The letters of the friends at the edge of the list: a finger that slides along them leafs through it. */
export function ContactsIndexRail({
  letters,
  list,
  scroll,
  onPick,
}: {
  letters: readonly string[];
  list: ContactsList;
  scroll: ScrollOffset;
  onPick: (letter: string) => void;
}) {
  const active = useRead(scroll.changes, () => list.letterAt(scroll.offset));
  const [pressed, setPressed] = useState<string>();
  const cells = useRef<HTMLDivElement>(null);
  const hit = ({ clientY }: PointerEvent) => {
    const { top, height } = (cells.current as HTMLElement).getBoundingClientRect();
    // In a column 88 px high, 80 px are left between the paddings. With 4 letters, a finger 50 px
    // below the top gives (50 - 4) / 80 * 4 = 2.3, so index 2.
    const index = Math.floor(((clientY - top - padding) / (height - 2 * padding)) * letters.length);
    // A captured finger may be beyond either end and then holds the first or last letter. With no
    // letters the index is -1 and `letter` undefined.
    const letter = letters[Math.min(Math.max(index, 0), letters.length - 1)];
    if (letter === undefined || letter === pressed) return;
    setPressed(letter);
    navigator.vibrate?.(5);
    onPick(letter);
  };
  const release = () => setPressed(undefined);
  return (
    <div
      className={styles.rail}
      style={{ '--letters': letters.length } as CSSProperties}
      role="slider"
      aria-label="字母索引"
      aria-orientation="vertical"
      aria-valuemin={1}
      aria-valuemax={letters.length}
      aria-valuenow={letters.indexOf(active ?? '') + 1}
      aria-valuetext={active}
      tabIndex={-1}
      data-testid="contacts-index-rail"
      data-pressed={pressed !== undefined || undefined}
      onPointerDown={(event) => {
        // Without the capture, a finger that slides off the column could be lifted elsewhere, and
        // `pressed` would stay set.
        event.currentTarget.setPointerCapture(event.pointerId);
        hit(event);
      }}
      onPointerMove={(event) => {
        if (pressed !== undefined) hit(event);
      }}
      onPointerUp={release}
      onPointerCancel={release}
    >
      <div ref={cells} className={styles.cells}>
        {letters.map((letter) => (
          <span
            key={letter}
            className={styles.letter}
            data-look={letter === pressed ? 'pressed' : letter === active ? 'active' : undefined}
          >
            {letter}
          </span>
        ))}
      </div>
    </div>
  );
}
