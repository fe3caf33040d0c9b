import { useEffect, useRef } from 'react';
import { useValue } from '../../../core/use_value';
import { RowCollapse } from '../../../motion/list/row_collapse';
import { useMotionReduce } from '../../../motion/motion_scope';
import { KeyboardRoom } from '../../../widgets/keyboard/keyboard_room';
import { useOverlayHost } from '../../../widgets/overlays/overlay_context';
import { useReports } from '../../../widgets/overlays/use_reports';
import type { ProjectTabSlot } from '../detail/project_tab_slot';
import type { ProjectPerson } from '../people/project_people';
import type { NeedsMeQueue } from './needs_me_queue';
import * as NeedsMeText from './needs_me_text';
import { ProjectNeedsMeCard } from './project_needs_me_card';
import styles from './project_needs_me_shelf.module.css';

/** The questions to the member, one card each. */
export function ProjectNeedsMeGroup({
  queue,
  slot,
  personOf,
  onOpen,
}: {
  queue: NeedsMeQueue;
  slot: Pick<ProjectTabSlot, 'scroller'>;
  personOf: (memberId: string) => ProjectPerson;
  onOpen: (taskId: string) => void;
}) {
  const items = useValue(queue.items);
  const reports = useReports();
  const makeRoom = useKeyboardRoom(slot);
  const send = async (taskId: string) => {
    const isOut = await queue.send(taskId);
    if (isOut === false) reports.failed('没能发出回答，请检查网络后重试');
  };
  return items.map((item) => {
    const { ask, route, isBorn, isLeaving } = item;
    const { taskId, assigneeId } = ask.task;
    return (
      <RowCollapse key={taskId} born={isBorn} leaving={isLeaving} onGone={() => queue.gone(taskId)}>
        <div className={styles.card}>
          <ProjectNeedsMeCard
            item={item}
            person={assigneeId ? personOf(assigneeId) : undefined}
            via={NeedsMeText.viaOf(ask, route, (id) => personOf(id).name)}
            onOpenCard={() => queue.open(taskId)}
            onOpenTask={() => onOpen(taskId)}
            onFocus={makeRoom}
            onSend={() => void send(taskId)}
          />
        </div>
      </RowCollapse>
    );
  });
}

function useKeyboardRoom(slot: Pick<ProjectTabSlot, 'scroller'>) {
  const { metrics } = useOverlayHost();
  const reduced = useMotionReduce();
  const room = useRef<KeyboardRoom>(undefined);
  useEffect(
    () => () => {
      room.current?.dispose();
      room.current = undefined;
    },
    [],
  );
  return (face: HTMLElement) => {
    if (!slot.scroller) return;
    room.current ??= new KeyboardRoom(slot.scroller, metrics);
    room.current.reduced = reduced;
    room.current.enter(face);
  };
}
