import { useLayoutEffect, useRef, useState } from 'react';
import { useRead, useValue } from '../../../core/use_value';
import { useMotionReduce } from '../../../motion/motion_scope';
import { SkeletonSwap } from '../../../motion/skeleton';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { OnDemand } from '../../../widgets/on_demand';
import { ContactsStateZone } from '../../../widgets/pages/contacts_state_zone';
import { type ProjectPaneProps, projectPanes } from './project_panes';
import styles from './project_tabs.module.css';
import { ProjectViewBar } from './project_view_bar';
import { UnderBarContext } from './under_bar';

export const goneText = '项目不存在或已不可见';

/** The bar with the tabs, which sticks under the top bar, and what the selected tab shows. */
export function ProjectTabs({ controller, embedded }: ProjectPaneProps) {
  const { slot } = controller;
  const phase = useValue(controller.phase);
  const bar = useRef<HTMLDivElement>(null);
  const [underBar, setUnderBar] = useState<HTMLElement | null>(null);
  const reduce = useMotionReduce();
  useLayoutEffect(() => {
    if (bar.current) return slot.attach(bar.current);
  }, [slot]);
  useLayoutEffect(() => {
    slot.reduced = reduce;
  }, [slot, reduce]);

  const hasBar = phase === 'loading' || phase === 'ready';
  return (
    <>
      <div ref={bar} className={styles.bar}>
        {hasBar && <ProjectViewBar controller={controller} />}
        <div ref={setUnderBar} className={styles.underBar} />
      </div>
      <div className={styles.content}>
        {hasBar && (
          <SkeletonSwap loading={phase === 'loading'} skeleton={<Skeleton />}>
            <UnderBarContext value={underBar}>
              <Pane controller={controller} embedded={embedded} />
            </UnderBarContext>
          </SkeletonSwap>
        )}
        {phase === 'failed' && <ProjectFailZone controller={controller} />}
      </div>
    </>
  );
}

function Pane(props: ProjectPaneProps) {
  const { slot, home } = props.controller;
  const tab = useValue(slot.tab);
  const hasToday = useRead(home, (home) => home.value?.today !== undefined);
  return (
    <>
      <OnDemand key={tab} of={projectPanes[tab]} props={props} />
      {tab === 'tasks' && hasToday && <div className={styles.todayRoom} />}
    </>
  );
}

function Skeleton() {
  return (
    <div className={styles.skeleton} role="status" aria-label="正在载入项目…">
      {[62, 46, 74, 34, 62].map((width, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: they never change
        <div key={i} style={{ width: `${width}%` }} />
      ))}
    </div>
  );
}

function ProjectFailZone({ controller }: Pick<ProjectPaneProps, 'controller'>) {
  const isMissing = useValue(controller.missing);
  return (
    <div data-testid="project-fail">
      <ContactsStateZone
        failed
        icon={<KelvoLineIcon kind="alert" size={26} />}
        title={isMissing ? goneText : '项目详情没有载入'}
        text={
          isMissing
            ? undefined
            : '网络或服务暂时不可用，任务和动态没能取回。重试不会丢失任何已有进展。'
        }
        top={64}
        onRetry={isMissing ? undefined : () => controller.retry()}
      />
    </div>
  );
}
