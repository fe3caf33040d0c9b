/*
 * Confirms and carries out the removal of a member, keeping the row's busy state in step. `remove`
 * marks the row, calls the repository and reports; the returned `swipeRows` lets the list share
 * that state.
 */
import * as FailText from '../../../../core/fail_text';
import type { Person } from '../../../../widgets/chat_row/person_avatar';
import { useOverlays } from '../../../../widgets/overlays/kelvo_overlays';
import { useReports } from '../../../../widgets/overlays/use_reports';
import type { ProjectDetailController } from '../../detail/project_detail_controller';
import { useSwipeRows } from '../swipe_rows';
import * as MemberText from './member_text';

/** Takes somebody out of the project. The row is at work until it has collapsed: call `swipeRows.end` then. */
export function useRemoveMember({ projectId, repository }: ProjectDetailController) {
  const swipeRows = useSwipeRows();
  const overlays = useOverlays();
  const reports = useReports();
  const remove = async ({ id, name, isAgent }: Person) => {
    const isSure = await overlays.confirmDanger({
      title: MemberText.removeTitle(name),
      message: MemberText.removeMessage(isAgent),
      confirmLabel: '移出',
    });
    if (!isSure) {
      swipeRows.end(id);
      return;
    }
    // Begun only after the confirmation, so the row isn't busy while the dialog is open.
    swipeRows.begin(id);
    try {
      await repository.removeProjectMember(projectId, id);
      reports.done('已移出成员');
    } catch (error) {
      // After a failure the row stays in the list, so no collapse will come to end its busy state.
      swipeRows.end(id);
      reports.failed(FailText.apiMessage(error) ?? '没能移出成员，请检查网络后重试');
    }
  };
  return { swipeRows, remove };
}
