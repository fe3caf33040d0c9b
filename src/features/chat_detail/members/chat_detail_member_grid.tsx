import { type ReactNode, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { useElementMotion } from '../../../motion/element_motion';
import { FoldReveal } from '../../../motion/fold';
import { popIn } from '../../../motion/keyframes';
import * as MotionTokens from '../../../motion/motion_tokens';
import { Pressable } from '../../../motion/pressable';
import { FaceAvatar } from '../../../widgets/chat_row/person_avatar';
import { KelvoGroupRow } from '../../../widgets/rows/group_row';
import type { ChatDetailMemberCellVm } from '../model/chat_detail_vms';
import styles from './chat_detail_member_grid.module.css';
import { type GridChange, gridChange, noChange } from './grid_change';

const mostShown = 10;
const columns = 5;
/** From the top to that of the row with this number. */
const topOf = (row: number) => `calc(${row} * (72px + 16px * var(--text-scale)))`;

/** How much room it takes for a group of so many. */
export function gridHeightOf(count: number): string {
  const rows = Math.ceil(Math.min(Math.max(count, 1), mostShown) / columns);
  const viewAll = count > mostShown ? 52 : 0;
  return `calc(${topOf(rows)} + ${16 + viewAll}px)`;
}

/** The first members of a group; whoever comes, goes or changes places does so before the member's eyes. */
export function ChatDetailMemberGrid({
  members,
  onMemberTap,
  onViewAll,
}: {
  members: readonly ChatDetailMemberCellVm[];
  onMemberTap: (member: ChatDetailMemberCellVm, anchor: DOMRect) => void;
  onViewAll: () => void;
}) {
  const { shown, change, end } = useGridChange(members);
  return (
    <>
      <div className={styles.frame}>
        <div className={styles.grid}>
          {change.left.map(({ member, from }) => (
            <LeavingCell key={`left-${member.id}`} from={from} onGone={end}>
              <Face member={member} />
            </LeavingCell>
          ))}
          {shown.map((member, index) => (
            <Cell
              key={member.id}
              id={member.id}
              index={index}
              moved={change.moved}
              order={change.entered.get(member.id)}
            >
              <Pressable
                kind="object"
                className={styles.button}
                onClick={({ currentTarget }) =>
                  onMemberTap(member, currentTarget.getBoundingClientRect())
                }
              >
                <Face member={member} />
              </Pressable>
            </Cell>
          ))}
        </div>
      </div>
      <FoldReveal open={members.length > mostShown}>
        <KelvoGroupRow title="查看全部" chevron topDivider onClick={onViewAll} />
      </FoldReveal>
    </>
  );
}

function useGridChange(members: readonly ChatDetailMemberCellVm[]) {
  const [last, setLast] = useState({ members, change: noChange });
  let now = last;
  if (members !== last.members) {
    const change = gridChange(last.members.slice(0, mostShown), members.slice(0, mostShown));
    now = { members, change: change ?? last.change };
    setLast(now);
  }
  return {
    shown: members.slice(0, mostShown),
    change: now.change,
    end: () => setLast(({ members, change }) => ({ members, change: { ...change, left: [] } })),
  };
}

function Face({ member }: { member: ChatDetailMemberCellVm }) {
  return (
    <>
      <FaceAvatar
        face={member}
        size={52}
        glyphSize={21}
        dot={member.dot}
        dotInset={-1}
        className={styles.avatar}
      />
      <span className={styles.name}>{member.name}</span>
    </>
  );
}

/** Comes in, or slides here from its old place. */
function Cell({
  id,
  index,
  moved,
  order,
  children,
}: {
  id: string;
  index: number;
  /** Others than before begin the movement. */
  moved: GridChange['moved'];
  order: number | undefined;
  children: ReactNode;
}) {
  const element = useRef<HTMLDivElement>(null);
  const { reduce, muted, play } = useElementMotion(element);
  const move = useEffectEvent((from: number | undefined) => {
    if (muted.value) return undefined;
    if (order !== undefined) {
      const [frames, timing] = popIn(reduce);
      return play(frames, { ...timing, delay: Math.min(order, 7) * 30 + 50, fill: 'backwards' });
    }
    if (from === undefined || reduce) return undefined;
    const x = (from % columns) - (index % columns);
    const y = rowOf(from) - rowOf(index);
    return play([{ translate: `${x * 100}% ${topOf(y)}` }, { translate: '0 0' }], {
      duration: MotionTokens.base,
      easing: MotionTokens.quint.css,
    });
  });
  useLayoutEffect(() => {
    const motion = move(moved.get(id));
    return () => motion?.cancel();
  }, [moved, id]);
  // Whoever does not slide away from the one who leaves there hides them.
  const background = reduce ? 'var(--card)' : undefined;
  return (
    <div ref={element} className={styles.cell} style={{ background }}>
      {children}
    </div>
  );
}

/** Fades where it stood, under those who take its place. */
function LeavingCell({
  from,
  onGone,
  children,
}: {
  from: number;
  onGone: () => void;
  children: ReactNode;
}) {
  const element = useRef<HTMLDivElement>(null);
  const { reduce, muted, play } = useElementMotion(element);
  const leave = useEffectEvent(() => {
    const motion = play([{}, { opacity: 0, scale: reduce ? 1 : 0.85 }], {
      duration: reduce ? MotionTokens.quick : MotionTokens.exit,
      easing: MotionTokens.quint.css,
      fill: 'forwards',
    });
    if (muted.value) motion?.finish();
    return motion;
  });
  const gone = useEffectEvent(onGone);
  useLayoutEffect(() => {
    let waiting = true;
    leave()?.finished.then(
      () => waiting && gone(),
      () => {},
    );
    return () => {
      waiting = false;
    };
  }, []);
  const style = { left: `${(from % columns) * (100 / columns)}%`, top: topOf(rowOf(from)) };
  return (
    <div ref={element} className={`${styles.cell} ${styles.leaving}`} style={style} inert>
      {children}
    </div>
  );
}

function rowOf(index: number): number {
  return Math.floor(index / columns);
}
