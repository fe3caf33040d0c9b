/*
 * Exercises two ways for a row to leave a list, along with reordering and adding. In both, removal
 * takes two steps: the row is first marked as leaving and stays mounted, and it is dropped once
 * its animation reports back. `Reordered` leaves that bookkeeping to `useRowLeave`, while
 * `Collapsing` does it with its own state.
 */
import { useState } from 'react';
import { ListFlip } from '../../motion/list/list_flip';
import { RowCollapse } from '../../motion/list/row_collapse';
import { RowGhost } from '../../motion/list/row_ghost';
import { useRowLeave } from '../../motion/list/row_leave';
import { SettleIn } from '../../motion/settle_in';
import styles from './list_motion.module.css';

const names = ['甲', '乙', '丙', '丁', '戊', '己'];

function Demo() {
  return (
    <div className={styles.lists}>
      <Reordered />
      <Collapsing />
    </div>
  );
}

/** As a chat list does it: a removed row fades in place, then those below close up. */
function Reordered() {
  const [rows, setRows] = useState(names);
  // Numbers the added rows and is not reset, because a row's text is also its key: 新 1 is followed
  // by 新 2 even if the first has been removed.
  const [next, setNext] = useState(1);
  // `shown` still holds the rows that have left `rows`, flagged `leaving`, until `done` is called
  // with their key. The order given to `ListFlip` comes from `shown` for that reason, so a fading
  // row keeps its place.
  const { shown, done } = useRowLeave(rows, (row) => row);
  return (
    <div>
      <button type="button" onClick={() => setRows([...rows.slice(-1), ...rows.slice(0, -1)])}>
        last to top
      </button>
      <button type="button" onClick={() => setRows(rows.filter((_, index) => index !== 1))}>
        remove
      </button>
      <button
        type="button"
        onClick={() => {
          setRows([`新 ${next}`, ...rows]);
          setNext(next + 1);
        }}
      >
        add
      </button>
      <ListFlip order={shown.map(({ key }) => key)} className={styles.list}>
        {shown.map(({ key, row, leaving }) => (
          <div key={key} data-row={key}>
            {leaving ? (
              <RowGhost onDone={() => done(key)}>
                <div className={styles.row}>{row}</div>
              </RowGhost>
            ) : (
              <SettleIn>
                <div className={styles.row}>{row}</div>
              </SettleIn>
            )}
          </div>
        ))}
      </ListFlip>
    </div>
  );
}

function Collapsing() {
  // Names remain here after their rows are gone, so a row brought back under an old name would
  // start out leaving. `onGone` filters the latest rows through an updater, as several rows may be
  // collapsing at once and a stale list would bring one back.
  const [leaving, setLeaving] = useState<readonly string[]>([]);
  const [rows, setRows] = useState(names);
  return (
    <div>
      <p>tap a row</p>
      {rows.map((row) => (
        <RowCollapse
          key={row}
          leaving={leaving.includes(row)}
          onGone={() => setRows((rows) => rows.filter((other) => other !== row))}
        >
          <button
            type="button"
            className={styles.row}
            onClick={() => setLeaving([...leaving, row])}
          >
            {row}
          </button>
        </RowCollapse>
      ))}
    </div>
  );
}

export default { title: 'List motion', Demo };
