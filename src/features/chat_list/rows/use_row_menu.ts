/*
 * Opens the row menu from code that is loaded on demand. The hooks collect the page stack, the
 * metrics and the reports while rendering, and the returned function uses them when a menu is
 * asked for. It only passes on the choice and does not carry it out.
 */
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { useRootStack } from '../../../motion/pages/page_context';
import type { ChatListDensity } from '../../../widgets/chat_row/chat_list_density';
import type { ChatRowVm } from '../../../widgets/chat_row/chat_row_vm';
import type { AvatarPicture } from '../../../widgets/chat_row/group_mosaic';
import { codeForTap } from '../../../widgets/code_for_tap';
import type { ContextMenuLift } from '../../../widgets/overlays/context_menu/context_menu_lift';
import { useOverlayHost } from '../../../widgets/overlays/overlay_context';
import { useReports } from '../../../widgets/overlays/use_reports';
import type { ChatRowMenuAction } from './row_action_looks';

/**
 * Made once for the module, so the rows share one loader. A static import of the menu would load
 * its code along with the list.
 */
const loadMenu = codeForTap(() => import('./row_menu'));

/** Lets the member choose what to do with a conversation; undefined when they chose nothing. */
export function useRowMenu(look: { density: ChatListDensity; picture: AvatarPicture }) {
  const stack = useRootStack();
  const { metrics } = useOverlayHost();
  const reports = useReports();
  return async (row: ChatRowVm, lift: ContextMenuLift): Promise<ChatRowMenuAction | undefined> => {
    // A failed load is reported here and leaves no code to call, so the caller gets undefined,
    // just as when nothing was chosen.
    const code = await loadMenu(stack).catch(() => reports.failed(KelvoApiError.noReply().error));
    return code?.showRowMenu(row, { ...look, stack, metrics, lift });
  };
}
