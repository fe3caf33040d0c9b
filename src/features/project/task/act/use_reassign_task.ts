/*
 * Lets the member pick another assignee beside the tapped control and sends the change through the
 * shared runner. Picking takes time, so the task is read from the controller twice: first to
 * decide whether the picker opens and how it is titled, then again to decide what the choice
 * means. If that second reading calls for a restart and a member was chosen, a confirmation comes
 * in between; otherwise the change goes out directly. Both ways end in `assign`, and backing out
 * at either step gives false.
 */
import type { ProjectMemberView } from '../../../../protocol/project';
import type { AssigneeLoad } from '../../../../protocol/project_assignee_load';
import type { ProjectTaskView } from '../../../../protocol/project_task';
import { useOverlays } from '../../../../widgets/overlays/kelvo_overlays';
import { useProjectAssigneePicker } from '../../new_task/assignee_picker';
import * as ProjectLimitRule from '../../rules/project_limit_rule';
import * as ProjectTodayText from '../../rules/project_today_text';
import type { ProjectTaskDetailController } from '../project_task_detail_controller';
import { reassignKindOf } from './task_act_rule';
import type { TaskRunner } from './task_runner';

/** Gives the task to somebody else. An agent that works on it is stopped, which the member is asked about. */
export function useReassignTask(
  controller: ProjectTaskDetailController,
  runner: TaskRunner,
): (control: Element) => Promise<boolean> {
  const pickAssignee = useProjectAssigneePicker();
  const overlays = useOverlays();
  const { repository, projectId, taskId, personOf } = controller;
  // The name 'reassign' has to match the one `isBegun` is asked about below, or a second tap could
  // open the picker while a change is running.
  const assign = (assigneeId: string, done: string, restart?: true) =>
    runner.run('reassign', () => repository.updateProjectTask(taskId, { assigneeId, restart }), {
      done,
    });

  const restartWith = async (
    { assigneeId = '', clock: { limitMinutes } }: ProjectTaskView,
    member: ProjectMemberView,
    load: AssigneeLoad | undefined,
  ) => {
    const newName = personOf.value(member.memberId).name;
    const isAgent = member.memberType === 'agent';
    // Just undefined counts as no limit here, so a limit of 0 would still be put into words.
    const lines = ProjectTodayText.restartLines({
      currentName: personOf.value(assigneeId).name,
      newName,
      isAgent,
      limit: limitMinutes === undefined ? undefined : ProjectLimitRule.minutesText(limitMinutes),
      load,
    });
    const isSure = await overlays.confirmDanger({
      title: ProjectTodayText.restartAsk(newName),
      message: lines.map((line) => `• ${line}`).join('\n'),
      confirmLabel: ProjectTodayText.restartOk(newName),
      cancelText: '不换',
    });
    // The member may take long over the dialog. If the runner is over by then, a yes no longer
    // sends anything.
    if (!isSure || runner.isOver) return false;
    return assign(member.memberId, ProjectTodayText.restartDone(newName, isAgent), true);
  };

  return async (control) => {
    const { task } = controller;
    const kind = task && reassignKindOf(task);
    if (!kind || controller.isBegun('reassign')) return false;
    const choice = await pickAssignee(control, {
      projectId,
      title: kind === 'restart' ? '换给另一位重做' : '负责人',
      currentId: task.assigneeId,
      offersNobody: task.status !== 'in_progress',
      showsLoad: task.hold.editFieldsSent,
    });
    // Its assignee may have begun meanwhile, or be another one.
    const now = controller.task;
    // A missing choice means that nothing was picked, which differs from a choice without a
    // member: that one means nobody.
    if (!choice || !now || runner.isOver) return false;
    const { member, load } = choice;
    const newId = member?.memberId ?? '';
    // Nobody is '' on both sides, so picking nobody for an unassigned task compares '' with '' and
    // sends nothing. Comparing with `now` also drops a change that somebody else has made
    // meanwhile.
    if (newId === (now.assigneeId ?? '')) return false;
    // Taking the assignee away skips this question, since there is no new member to restart with.
    if (member && reassignKindOf(now) === 'restart') return restartWith(now, member, load);
    return assign(newId, '已更换负责人');
  };
}
