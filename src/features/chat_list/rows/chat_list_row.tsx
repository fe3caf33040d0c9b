import { memo, useDeferredValue, useEffect, useState } from 'react';
import type { ValueListenable } from '../../../core/notifier';
import { useValue } from '../../../core/use_value';
import { ExitOut } from '../../../motion/exit_out';
import { useCovered } from '../../../motion/list/use_covered';
import { useMotionReduce } from '../../../motion/motion_scope';
import { type Arrival, ArrivalGate } from '../../../motion/settle_in';
import { StaleDim } from '../../../motion/stale_dim';
import type { ChatListDensity } from '../../../widgets/chat_row/chat_list_density';
import type { ChatRowVm } from '../../../widgets/chat_row/chat_row_vm';
import type { AvatarPicture } from '../../../widgets/chat_row/group_mosaic';
import type { ContextMenuLift } from '../../../widgets/overlays/context_menu/context_menu_lift';
import type { ChatListController } from '../chat_list_controller';
import type { ChatRowMenuAction } from './row_action_looks';
import { ChatListSwipeRow } from './swipe_row';

/** What all rows of the list have in common. */
export interface RowSetting {
  controller: ChatListController;
  density: ChatListDensity;
  picture?: AvatarPicture;
  onOpen: (row: ChatRowVm) => void;
  /** Answers whether it was done. */
  onAction: (row: ChatRowVm, action: ChatRowMenuAction) => Promise<boolean>;
  /** Answers what was chosen. On pads only. */
  onMenu?: (row: ChatRowVm, lift: ContextMenuLift) => Promise<ChatRowMenuAction | undefined>;
}

/**
 * One conversation of the list, with what it shows while it comes, waits for the server, and goes. A memo, because
 * the list renders whenever a row comes into view, and the others have no part in that.
 */
export const ChatListRow = memo(function ChatListRow({
  controller,
  density,
  picture,
  onOpen,
  onAction,
  onMenu,
  row,
  leaving,
  arrival,
  onGone,
}: {
  row: ValueListenable<ChatRowVm>;
  leaving: boolean;
  arrival: Arrival | undefined;
  onGone: (key: string) => void;
} & RowSetting) {
  const vm = useDeferredValue(useValue(row));
  const reduce = useMotionReduce();
  const covered = useCovered(leaving);
  const [deleting, setDeleting] = useDeleting(row);
  useOnScreen(controller, vm.key);

  const act = async (action: ChatRowMenuAction) => {
    if (action === 'delete') setDeleting(true);
    await onAction(vm, action);
    // Once it is deleted, the row leaves as it is. It stays after a failure, and when somebody has written meanwhile.
    if (controller.rowOf(vm.key) === row) setDeleting(false);
  };
  return (
    <ExitOut
      leaving={leaving && !covered}
      shape={reduce ? 'fade' : 'drop'}
      onGone={() => onGone(vm.key)}
    >
      <ArrivalGate arrival={arrival}>
        <StaleDim stale={deleting}>
          <ChatListSwipeRow
            row={vm}
            density={density}
            openSwipe={controller.openSwipe}
            picture={picture}
            onTap={() => onOpen(vm)}
            onAction={(action) => void act(action)}
            onMenu={
              onMenu &&
              (async (lift) => {
                const action = await onMenu(vm, lift);
                if (action) await act(action);
              })
            }
          />
        </StaleDim>
      </ArrivalGate>
    </ExitOut>
  );
});

/** A conversation that comes back has a new notifier, and nothing of it is being deleted. */
function useDeleting(row: ValueListenable<ChatRowVm>) {
  const [state, setState] = useState({ row, deleting: false });
  if (state.row !== row) setState({ row, deleting: false });
  const setDeleting = (deleting: boolean) =>
    setState((state) =>
      state.row === row && state.deleting !== deleting ? { row, deleting } : state,
    );
  return [state.row === row && state.deleting, setDeleting] as const;
}

function useOnScreen(controller: ChatListController, key: string) {
  useEffect(() => {
    controller.rowShown(key);
    return () => controller.rowHidden(key);
  }, [controller, key]);
}
