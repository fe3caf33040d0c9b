/*
 * Returns a function that opens the bind sheet for a project and reports how many groups were
 * bound. The setup it builds connects the sheet's form to the server, to the project's repository
 * and to the mosaic directory, so the form itself knows none of them.
 */
import { useProvider } from '../../../../core/use_provider';
import * as DataProviders from '../../../../data/data_providers';
import { useOverlays } from '../../../../widgets/overlays/kelvo_overlays';
import { useReports } from '../../../../widgets/overlays/use_reports';
import type { ProjectDetailController } from '../../detail/project_detail_controller';
import { wantMosaics } from './group_badge';
import type { ProjectBindSetup } from './project_bind_form';
import { ProjectBindSheet } from './project_bind_sheet';

/** Lets the member choose groups, and binds them to the project. */
export function useBindGroups({ projectId, repository, channels, home }: ProjectDetailController) {
  const client = useProvider(DataProviders.restClient);
  const mosaics = useProvider(DataProviders.channelMosaicDirectory);
  const { memberId = '' } = useProvider(DataProviders.authStore).value;
  const overlays = useOverlays();
  const reports = useReports();
  return async () => {
    // Does nothing until the project's home has arrived.
    if (!home.value) return;
    // `bound` is taken when the sheet opens and covers the pages loaded by then. A group of this
    // project from a later page is still left out by the form if its summary carries the project's
    // id.
    const setup: ProjectBindSetup = {
      projectId,
      bound: channels.items.map(({ channelId }) => channelId),
      groupPage: (cursor) => client.fetchChannelPage({ memberId, cursor, type: 'group' }),
      channelBatch: (ids) => client.fetchChannelBatch(memberId, ids),
      bind: (channelId) => repository.bindProjectChannel(projectId, channelId),
      onGroups: (groups) => void wantMosaics(mosaics, groups),
    };
    const bound = await overlays.showSheet<number>(() => <ProjectBindSheet setup={setup} />);
    // Closing the sheet without a completed run yields no number, and so no report.
    if (bound) reports.done(`已绑定 ${bound} 个群`);
  };
}
