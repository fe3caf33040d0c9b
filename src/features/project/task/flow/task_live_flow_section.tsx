import { memo, type RefObject, useEffect, useEffectEvent, useRef } from 'react';
import { afterFrame } from '../../../../core/after_frame';
import type { ValueListenable } from '../../../../core/notifier';
import { useOwned } from '../../../../core/use_owned';
import { useProvider } from '../../../../core/use_provider';
import { useValue } from '../../../../core/use_value';
import * as DataProviders from '../../../../data/data_providers';
import { TaskFlowWatch } from '../../../../data/link/task_flow_watch';
import { ArriveFade } from '../../../../motion/arrive_fade';
import { useMotionReduce } from '../../../../motion/motion_scope';
import { Pressable } from '../../../../motion/pressable';
import { ScrollFollow, scrollerOf } from '../../../../motion/scroll_follow';
import { ArrivalGate, alone } from '../../../../motion/settle_in';
import { KelvoBreatheDot } from '../../../../widgets/loaders/breathe_dot';
import type { ObserveRowVm } from '../../../work/model/observe_rows';
import { useFrameValue } from '../../../work/panel/use_frame_value';
import { ObserveRow } from '../../../work/rows/observe_row';
import type { ProjectTaskDetailController } from '../project_task_detail_controller';
import type { TaskPartProps } from '../task_part';
import { FlowCard, FlowSection, FlowStateRow } from './flow_section';
import { TaskLiveFlow } from './task_live_flow';
import styles from './task_live_flow_section.module.css';

/** The member's own agent at work on the task, step by step. Another agent needs another view: give it a `key`. */
export function TaskLiveFlowSection({ controller, agentId }: TaskPartProps & { agentId: string }) {
  const flow = useLiveFlow(controller, agentId);
  const list = useRef<HTMLDivElement>(null);
  useFollowEnd(flow, list);
  const state = useValue(flow.state);
  const turns = useValue(flow.turns);
  const isLive = useValue(flow.live);
  const isWaiting = useValue(controller.snapshot)?.task?.waitingInput;
  return (
    <FlowSection
      title="执行流"
      note={turns === undefined ? undefined : `共 ${turns} 轮`}
      aside={isLive && !isWaiting && <LiveMark />}
      testId="task-flow"
    >
      {state && (
        <FlowCard>
          <div className={styles.state}>
            <ArriveFade grace={state.spin} token={state}>
              <FlowStateRow
                {...state}
                trailing={state.retry && <Retry onClick={() => flow.retry()} />}
              />
            </ArriveFade>
          </div>
        </FlowCard>
      )}
      <div ref={list} className={styles.rows}>
        <Rows flow={flow} />
      </div>
    </FlowSection>
  );
}

function useLiveFlow(
  { projectId, taskId, snapshot }: ProjectTaskDetailController,
  agentId: string,
): TaskLiveFlow {
  const observer = useProvider(DataProviders.workObserver);
  const presence = useProvider(DataProviders.presenceRepository);
  const flow = useOwned(
    () => new TaskLiveFlow(new TaskFlowWatch({ agentId, projectId, taskId, observer, presence })),
  );
  useEffect(() => {
    flow.start();
    return snapshot.listen(() => flow.onTaskChanged());
  }, [flow, snapshot]);
  return flow;
}

/** Closer to its end than this, the page follows what is new. */
const followRange = 60;

function useFollowEnd({ rows }: TaskLiveFlow, list: RefObject<HTMLElement | null>): void {
  const reduce = useMotionReduce();
  const isReduced = useEffectEvent(() => reduce);
  useEffect(() => {
    const scroller = list.current && scrollerOf(list.current);
    if (!scroller) return;
    const follow = new ScrollFollow(scroller);
    let cancel: (() => void) | undefined;
    const stop = rows.rowKeys.listen((keys, before) => {
      if (cancel || keys.at(-1) === before.at(-1)) return;
      const { scrollHeight, clientHeight, scrollTop } = scroller;
      if (scrollHeight - clientHeight - scrollTop >= followRange) return;
      cancel = afterFrame(() => {
        cancel = undefined;
        follow.reduced = isReduced();
        void follow.toBottom();
      });
    });
    return () => {
      stop();
      cancel?.();
      follow.dispose();
    };
  }, [rows, list]);
}

function LiveMark() {
  return (
    <span className={styles.live} data-testid="flow-live">
      <KelvoBreatheDot size={8} />
      实时
    </span>
  );
}

function Retry({ onClick }: { onClick: () => void }) {
  return (
    <Pressable kind="text" className={styles.retry} onClick={onClick}>
      重试
    </Pressable>
  );
}

function Rows({ flow }: { flow: TaskLiveFlow }) {
  const keys = useFrameValue(flow.rows.rowKeys);
  return keys.map((key) => <Row key={key} flow={flow} rowKey={key} />);
}

/** A memo, because the list renders with every new row, and the others have no part in that. */
const Row = memo(function Row({ flow, rowKey }: { flow: TaskLiveFlow; rowKey: string }) {
  const row = flow.rows.rowVmOf(rowKey);
  return (
    row && (
      <div className={styles.row}>
        <ArrivalGate arrival={flow.isFresh(rowKey) ? alone : undefined}>
          <LiveRow row={row} onToggle={() => flow.rows.toggleExpanded(rowKey)} />
        </ArrivalGate>
      </div>
    )
  );
});

function LiveRow({ row, onToggle }: { row: ValueListenable<ObserveRowVm>; onToggle: () => void }) {
  return <ObserveRow row={useFrameValue(row)} onToggle={onToggle} />;
}
