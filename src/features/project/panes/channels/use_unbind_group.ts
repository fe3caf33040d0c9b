/*
 * Asks the member to confirm, then has the repository unbind the group and reports how that went.
 * The swipe row state is returned along with `unbind`, so the list that draws the rows and this
 * flow work on the same one, keyed by channel id. A row is begun only once the member agrees, and
 * is ended after a refusal, a success or a failed request.
 */
import * as FailText from '../../../../core/fail_text';
import { useOverlays } from '../../../../widgets/overlays/kelvo_overlays';
import { useReports } from '../../../../widgets/overlays/use_reports';
import type { ProjectDetailController } from '../../detail/project_detail_controller';
import { useSwipeRows } from '../swipe_rows';
import type { GroupToUnbind } from './channel_row';

/** Takes a group out of the project, once the member is sure. */
export function useUnbindGroup({ projectId, repository }: ProjectDetailController) {
  const swipeRows = useSwipeRows();
  const overlays = useOverlays();
  const reports = useReports();
  const unbind = async (group: GroupToUnbind) => {
    const { channelId, name } = group;
    if (!(await overlays.confirmDanger({ ...questionOf(group), confirmLabel: '解绑' }))) {
      swipeRows.end(channelId);
      return;
    }
    swipeRows.begin(channelId);
    try {
      await repository.unbindProjectChannel(projectId, channelId);
      reports.done(name === undefined ? '已解绑这个群聊' : `已解绑「${name}」`);
    } catch (error) {
      reports.failed(FailText.apiMessage(error) ?? '没能解绑群聊，请检查网络后重试');
    }
    // Reached after success and failure alike, since the catch above keeps the error; otherwise a
    // failed row would stay begun.
    swipeRows.end(channelId);
  };
  return { unbind, swipeRows };
}

function questionOf({ name, binder, boundAt }: GroupToUnbind) {
  if (name === undefined) {
    return {
      title: '解绑这个群聊？',
      message: `你不在这个群里，看不到群名；它由${binder}绑定于 ${boundAt}。解绑后，群里的数字同事不再带上这个项目的背景，没有来源会话的任务，进展卡也不再发到这个群。`,
    };
  }
  return {
    title: `解绑「${name}」？`,
    message:
      '群里的数字同事不再带上这个项目的背景，没有来源会话的任务，进展卡也不再发到这个群。只经这个群看到项目的人，解绑后就看不到了。',
  };
}
