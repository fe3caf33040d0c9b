/*
 * Opens the sheet for adding members and reports a success once it closes. The hook collects the
 * client, the repositories and the signed-in member while rendering; the function it returns wraps
 * them into a setup of callbacks, so the sheet's form needs to know none of them. It then pushes
 * the sheet and waits for the count it pops with.
 */
import * as FailText from '../../../../core/fail_text';
import { useProvider } from '../../../../core/use_provider';
import * as DataProviders from '../../../../data/data_providers';
import * as MotionRoutes from '../../../../motion/pages/motion_routes';
import { useRootStack } from '../../../../motion/pages/page_context';
import { useReports } from '../../../../widgets/overlays/use_reports';
import type { ProjectDetailController } from '../../detail/project_detail_controller';
import type { MemberAddSetup } from './member_add_form';
import { MemberAddSheet } from './member_add_sheet';
import { findCandidates } from './member_candidates';

/** Lets the member choose people and agents, and adds them to the project. */
export function useAddMembers({ projectId, repository, members, home }: ProjectDetailController) {
  const stack = useRootStack();
  const client = useProvider(DataProviders.restClient);
  const contacts = useProvider(DataProviders.contactsRepository);
  const myAgents = useProvider(DataProviders.myAgents);
  const { memberId } = useProvider(DataProviders.authStore).value;
  const reports = useReports();
  // Narrows the given ids to those that are members according to the server.
  const inProject = async (ids: readonly string[]) => {
    const { items } = await client.pageProjectMembers(projectId, { ids });
    return items.map((member) => member.memberId);
  };
  return async () => {
    // Read when called rather than while rendering; without a project nothing opens.
    const project = home.value?.project;
    if (!project) return;
    // Without a `nextCursor` every member is loaded and `existing` is complete, so no lookup is
    // passed. With further pages it covers the loaded ones only, and `inProject` can settle the
    // rest.
    const setup: MemberAddSetup = {
      existing: members.items.map((member) => member.memberId),
      inProject: members.nextCursor === undefined ? undefined : inProject,
      candidates: (query) => findCandidates({ client, contacts, myAgents, memberId }, query),
      add: (id) => repository.addProjectMember(projectId, id),
      failTextOf: (error) => FailText.apiMessage(error) ?? '没能添加成员，请检查网络后重试',
    };
    const added = await stack.push(
      MotionRoutes.sheet<number>(() => <MemberAddSheet project={project} setup={setup} />, {
        barrierLabel: '添加成员',
        barrierColor: 'var(--scrim)',
      }),
    );
    // Closing the sheet without adding gives no count, and nothing is reported.
    if (added) reports.done('已添加成员');
  };
}
