import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { afterFrame } from '../../../core/after_frame';
import { useValue } from '../../../core/use_value';
import { TextSwap } from '../../../motion/content_swap';
import { useMotionReduce } from '../../../motion/motion_scope';
import { Pressable } from '../../../motion/pressable';
import { ScrollFollow } from '../../../motion/scroll_follow';
import { SkeletonSwap } from '../../../motion/skeleton';
import type { ProjectHome } from '../../../protocol/project';
import { useReduceTransparency } from '../../../widgets/glass/kelvo_glass';
import type { ProjectDetailController } from './project_detail_controller';
import { type ProjectTab, projectTabs } from './project_tab';
import styles from './project_view_bar.module.css';

interface Chip {
  readonly text: string;
  readonly count?: (home: ProjectHome) => number;
}

const chips: Readonly<Record<ProjectTab, Chip>> = {
  tasks: {
    text: '任务',
    count: ({ counts }) =>
      counts.todo + counts.queued + counts.inProgress + counts.done + counts.cancelled,
  },
  missions: {
    text: 'Mission',
    count: ({ missionCounts: { active, completed, cancelled } }) => active + completed + cancelled,
  },
  feed: { text: '动态' },
  members: { text: '成员', count: ({ project }) => project.memberCount },
  channels: { text: '绑定群', count: ({ project }) => project.channelCount },
  background: { text: '背景' },
  localEnv: { text: '本地环境' },
};

/** The tabs of a project, with how much is in each. */
export function ProjectViewBar({ controller }: { controller: ProjectDetailController }) {
  const loading = useValue(controller.phase) === 'loading';
  const stuck = useValue(controller.slot.stuck);
  const solid = useReduceTransparency();
  return (
    <div className={styles.bar}>
      <div
        className={styles.backdrop}
        data-shown={stuck || undefined}
        data-solid={solid || undefined}
      />
      <SkeletonSwap loading={loading} skeleton={<Skeleton />} className={styles.content}>
        <Chips controller={controller} />
      </SkeletonSwap>
    </div>
  );
}

function Skeleton() {
  return (
    <div className={styles.skeleton} aria-hidden>
      {[56, 92, 64, 68, 80].map((width) => (
        <span key={width} style={{ width }} />
      ))}
    </div>
  );
}

function Chips({ controller }: { controller: ProjectDetailController }) {
  const selected = useValue(controller.slot.tab);
  const { member } = useValue(controller.access);
  const row = useRef<HTMLDivElement>(null);
  const fades = useEdgeFades(row);
  useReveal(row, selected);
  return (
    <div ref={row} className={styles.row} {...fades}>
      {projectTabs.map(
        (tab) =>
          (tab !== 'localEnv' || member) && (
            <Pressable
              key={tab}
              kind="chrome"
              className={styles.chip}
              aria-pressed={tab === selected}
              data-testid={`project-chip-${tab}`}
              onClick={() => controller.selectTab(tab)}
            >
              {chips[tab].text}
              <Count tab={tab} controller={controller} />
            </Pressable>
          ),
      )}
    </div>
  );
}

function Count({
  tab,
  controller,
}: {
  tab: ProjectTab;
  controller: ProjectDetailController;
}): ReactNode {
  const home = useValue(controller.home);
  const count = home && chips[tab].count?.(home);
  if (count === undefined) return null;
  return (
    <span data-testid={`project-count-${tab}`}>
      <TextSwap text={String(count)} className={styles.count} />
    </span>
  );
}

/** Which ends of the row have more behind them. */
function useEdgeFades(row: React.RefObject<HTMLElement | null>) {
  const [fades, setFades] = useState({ start: false, end: false });
  useLayoutEffect(() => {
    const element = row.current;
    if (!element) return;
    const update = () => {
      const { scrollLeft, scrollWidth, clientWidth } = element;
      const most = scrollWidth - clientWidth;
      setFades((old) => {
        const now = { start: scrollLeft > 2, end: most > 1 && scrollLeft < most - 2 };
        return old.start === now.start && old.end === now.end ? old : now;
      });
    };
    const sizes = new ResizeObserver(update);
    for (const part of [element, ...element.children]) sizes.observe(part);
    element.addEventListener('scroll', update, { passive: true });
    return () => {
      sizes.disconnect();
      element.removeEventListener('scroll', update);
    };
  }, [row]);
  return { 'data-more-start': fades.start || undefined, 'data-more-end': fades.end || undefined };
}

const clearOfEdge = 24;

/** Keeps the selected chip in sight, clear of the faded ends. */
function useReveal(row: React.RefObject<HTMLElement | null>, selected: ProjectTab) {
  const reduce = useMotionReduce();
  const follow = useRef<ScrollFollow>(undefined);
  useEffect(() => {
    if (!row.current) return;
    const ownFollow = new ScrollFollow(row.current, 'scrollLeft');
    follow.current = ownFollow;
    return () => ownFollow.dispose();
  }, [row]);
  useEffect(() => {
    return afterFrame(() => {
      const element = row.current;
      const chip = element?.querySelector(`[data-testid="project-chip-${selected}"]`);
      if (!element || !chip || !follow.current) return;
      const view = element.getBoundingClientRect();
      const { left, right } = chip.getBoundingClientRect();
      const before = clearOfEdge - (left - view.left);
      const after = right - (view.right - clearOfEdge);
      follow.current.reduced = reduce;
      const { scrollLeft } = element;
      if (before > 0) void follow.current.toOffset(scrollLeft - before, { force: true });
      else if (after > 0) void follow.current.toOffset(scrollLeft + after, { force: true });
    });
  }, [row, selected, reduce]);
}
