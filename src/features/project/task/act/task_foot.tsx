import { type CSSProperties, useEffect } from 'react';
import { useProvider } from '../../../../core/use_provider';
import { useValue } from '../../../../core/use_value';
import { ContentSwap } from '../../../../motion/content_swap';
import { ExitHold } from '../../../../motion/exit_out';
import type { ProjectTaskView } from '../../../../protocol/project_task';
import { useTextScale } from '../../../../widgets/overlays/overlay_context';
import { useOverlayFrame } from '../../../../widgets/overlays/overlay_frame';
import { askOf, coordinatorNameOf } from '../project_task_ask';
import type { ProjectTaskDetailController } from '../project_task_detail_controller';
import type { TaskPartProps } from '../task_part';
import { useTaskPeople } from '../use_task_people';
import { type TaskDraft, taskDrafts } from './task_draft';
import styles from './task_foot.module.css';
import {
  type FootBoxProps,
  NoteFullBar,
  OverBox,
  ReadOnlyBar,
  WaitCoordinatorBar,
} from './task_foot_bars';
import { TaskSummaryBox } from './task_summary_box';
import { TaskWritingBox } from './task_writing_box';
import { type FootPurpose, useFootPurpose } from './use_foot_purpose';
import { type FootWriting, useFootWriting } from './use_foot_writing';
import { useTaskActions } from './use_task_actions';

const mostLines = 6;

/** Stays at the lower edge of the page: answers, notes, the summary. */
export function ProjectTaskFoot({ controller }: TaskPartProps) {
  const task = useValue(controller.snapshot)?.task;
  const draft = useProvider(taskDrafts).of(controller.taskId);
  useFollowedTask(controller, draft);
  // Here it outlives the boxes, which go with what they did.
  const actions = useTaskActions(controller);
  const { height, bottom, keyboard, tight } = useOverlayFrame();
  const covered = Math.max(bottom, keyboard);
  const free = height - covered;
  const textScale = useTextScale();
  const room = roomOf(free, textScale);
  const purpose = useFootPurpose(controller, task);
  const writing = useFootWriting(controller, draft, purpose);
  const hasContent = boxOf(purpose.kind, writing) !== undefined;
  return (
    <div
      ref={controller.foot}
      className={styles.foot}
      style={room as CSSProperties}
      data-tight={tight || undefined}
      // Large text on a phone on its side: the question above needs the room more than what is said under the field.
      data-low={free < 240 * textScale || undefined}
    >
      <ExitHold value={task && hasContent ? { task, purpose, writing } : undefined} shape="drop">
        {(shown) => (
          <>
            <FootContent controller={controller} actions={actions} draft={draft} {...shown} />
            <div style={{ height: covered }} />
          </>
        )}
      </ExitHold>
    </div>
  );
}

/** What the foot may take of the free height, for the answers that are offered and for whole lines of text. */
function roomOf(free: number, textScale: number) {
  const options = Math.max(4 + 40 * textScale, Math.min(free - 270 * textScale, free * 0.35));
  const linesBelow = (above: number) => {
    const lines = Math.floor((free - above - 132 - 140 * textScale) / (22 * textScale));
    return Math.max(1, Math.min(lines, mostLines));
  };
  return {
    '--options': `${options}px`,
    '--lines': linesBelow(0),
    '--lines-below-options': linesBelow(options + 8),
  };
}

function FootContent({
  task,
  purpose,
  writing,
  ...parts
}: Omit<FootBoxProps, 'name'> & {
  task: ProjectTaskView;
  purpose: FootPurpose;
  writing: FootWriting;
}) {
  const { controller, draft } = parts;
  const people = useTaskPeople(controller);
  const events = useValue(controller.snapshot)?.events ?? [];
  const ask = askOf(task, events, controller.memberId);
  const { assigneeId = '', waitingTargetId: targetId, inputOptions } = task;
  const name = people.nameOf(assigneeId, ask?.latestAsk?.actorName);
  const coordinatorName = ask && coordinatorNameOf(ask, people.nameOf);
  const targetName = targetId && people.nameOf(targetId, ask?.latestAsk?.inputTargetName);
  const awaited = purpose.kind === 'readOnly' ? targetName || '人工' : coordinatorName || '协调者';
  const boxes = {
    writing: () => (
      <TaskWritingBox
        {...parts}
        name={name}
        purpose={purpose}
        writing={writing}
        options={inputOptions}
        awaited={awaited}
      />
    ),
    over: () => {
      const { over, endOver } = writing;
      return over && <OverBox key={over} written={draft[over]} onDone={endOver} />;
    },
    waitCoordinator: () => (
      <WaitCoordinatorBar name={coordinatorName} onTakeOver={purpose.takeOver} />
    ),
    readOnly: () => <ReadOnlyBar name={targetName} />,
    summary: () => <TaskSummaryBox {...parts} writing={writing} />,
    noteFull: () => <NoteFullBar />,
  };
  const shown = boxOf(purpose.kind, writing);
  return (
    <ContentSwap swapKey={shown} className={styles.boxes}>
      {shown && boxes[shown]()}
    </ContentSwap>
  );
}

/** Answers and notes are written in the same field. */
function boxOf(kind: FootPurpose['kind'], { kept, over }: FootWriting) {
  if (over) return 'over';
  return kept || kind === 'reply' || kind === 'note' ? 'writing' : kind;
}

/** What the member has begun to answer belongs to one question of the task. */
function useFollowedTask(controller: ProjectTaskDetailController, draft: TaskDraft): void {
  useEffect(() => {
    const follow = () => {
      if (controller.task) draft.follow(controller.task, controller.memberId);
    };
    follow();
    return controller.snapshot.listen(follow);
  }, [controller, draft]);
}
