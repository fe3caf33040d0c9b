/*
 * Pairs each write with a read of what it changes and a test of whether that state shows the
 * change, and hands the three to `answerOrRead`. The helpers at the top are the reads that several
 * writes share. Most tests compare with what was asked for, not with the state before, so a change
 * that was already in place counts as made. A nudge is different: it has to be newer than those
 * the member had seen.
 */
import { KelvoApiError } from '../../core/kelvo_api_error';
import type { MissionWrapupInfo } from '../../protocol/mission';
import { isDoneWith, type ProjectTaskView } from '../../protocol/project_task';
import type { ProjectTaskContentPatch, ProjectTaskPatch } from '../../protocol/project_task_edit';
import { answerOrRead } from '../answer_once';
import type { KelvoRestClient } from '../api/kelvo_rest_client';

/**
 * What the member changes in projects. Where only the server's confirmation was lost, the change has not failed: what it
 * changed is read again and tells.
 */
export function projectChanges(client: KelvoRestClient, memberId: () => string | undefined) {
  const taskNow = (taskId: string) => client.getProjectTask(taskId, { detail: true });
  const missionNow = async (missionId: string) =>
    (await client.getMissionPage(missionId, { limit: 1 })).mission;
  // Undefined means that the id is not among the members, or that the project is gone for this
  // member.
  const memberNow = async (projectId: string, id: string) => {
    try {
      return (await client.pageProjectMembers(projectId, { ids: [id] })).items[0];
    } catch (error) {
      // Who has left may not see the project any more.
      if (error instanceof KelvoApiError && error.isGone) return undefined;
      // Thrown on, because undefined would make `removeMember` take a failed read for a removal.
      throw error;
    }
  };
  // Follows the cursor until the channel turns up or no page is left, so a channel on the third
  // page takes three requests. Undefined comes only after the last page.
  const channelNow = async (projectId: string, channelId: string) => {
    let cursor: string | undefined;
    do {
      const page = await client.pageProjectChannels(projectId, { cursor, limit: 200 });
      const channel = page.items.find((one) => one.channelId === channelId);
      if (channel) return channel;
      cursor = page.nextCursor;
    } while (cursor);
    return undefined;
  };

  return {
    // A field that was not changed is compared with itself and so passes. A missing background
    // reads as '', so clearing it with '' is recognised too.
    updateProject: (projectId: string, changes: { name?: string; background?: string }) =>
      answerOrRead(
        client.updateProject(projectId, changes),
        () => client.getProjectCard(projectId),
        ({ name, background = '' }) =>
          name === (changes.name ?? name) && background === (changes.background ?? background),
      ),

    // A missing prompt equals '', which is how a cleared one is recognised.
    putMyProjectLocalEnv: (projectId: string, prompt: string) =>
      answerOrRead(
        client.putMyProjectLocalEnv(projectId, prompt),
        () => client.getMyProjectLocalEnv(projectId),
        ({ localEnvPrompt = '' }) => localEnvPrompt === prompt,
      ),

    // Being listed is what counts, so the test compares no field.
    addMember: (projectId: string, id: string) =>
      answerOrRead(
        client.addProjectMember(projectId, id),
        () => memberNow(projectId, id),
        () => true,
      ),

    // The read yields a boolean, so that absence is an answer of its own: true once the member is
    // no longer found.
    removeMember: (projectId: string, id: string) =>
      answerOrRead(
        client.removeProjectMember(projectId, id),
        async () => !(await memberNow(projectId, id)),
        (isGone) => isGone,
      ),

    // A member without a duty matches ''.
    putDuty: (projectId: string, id: string, duty: string) =>
      answerOrRead(
        client.putProjectMemberDuty({ projectId, memberId: id, duty }),
        () => memberNow(projectId, id),
        (member) => duty === (member.duty ?? ''),
      ),

    bindChannel: (projectId: string, channelId: string) =>
      answerOrRead(
        client.bindProjectChannel(projectId, channelId),
        () => channelNow(projectId, channelId),
        () => true,
      ),

    // Absence is certain only after every page has been read, unlike in `bindChannel`, where the
    // search can stop at the channel.
    unbindChannel: (projectId: string, channelId: string) =>
      answerOrRead(
        client.unbindProjectChannel(projectId, channelId),
        async () => !(await channelNow(projectId, channelId)),
        (isGone) => isGone,
      ),

    updateTask: (taskId: string, patch: ProjectTaskPatch | ProjectTaskContentPatch) =>
      answerOrRead(
        client.updateProjectTask(taskId, patch),
        () => taskNow(taskId),
        (task) => isPatched(task, patch),
      ),

    completeTask: (taskId: string, summary: string) =>
      answerOrRead(
        client.completeProjectTask(taskId, summary),
        () => taskNow(taskId),
        (task) => isDoneWith(task, summary),
      ),

    // The read knows only the task itself, so `releasedDownstream` stays empty here, whatever was
    // released. A task that is no longer held but not done does not pass.
    releaseHeldTask: (taskId: string) =>
      answerOrRead(
        client.releaseHeldTask(taskId),
        async () => ({ task: await taskNow(taskId), releasedDownstream: [] }),
        ({ task }) => task.status === 'done' && !task.hold.held,
      ),

    // The sum is 0 only if both lists are empty; waiting for one task or one resource is still
    // waiting.
    stopWaiting: (taskId: string) =>
      answerOrRead(
        client.stopWaiting(taskId),
        () => taskNow(taskId),
        ({ waitingOn, waitingResources }) => waitingOn.length + waitingResources.length === 0,
      ),

    releaseResources: (taskId: string) =>
      answerOrRead(
        client.releaseResources(taskId),
        () => taskNow(taskId),
        ({ heldResources }) => heldResources.length === 0,
      ),

    cancelMission: (missionId: string) =>
      answerOrRead(
        client.cancelMission(missionId),
        () => missionNow(missionId),
        ({ status }) => status === 'cancelled',
      ),

    setMissionSwarm: (missionId: string, swarm: boolean) =>
      answerOrRead(
        client.patchMissionSwarm(missionId, swarm),
        () => missionNow(missionId),
        (mission) => mission.swarm === swarm,
      ),

    /** `known` are the nudges that the member has seen. */
    nudgeMissionWrapup: (missionId: string, { nudges: known }: MissionWrapupInfo) =>
      answerOrRead(
        client.nudgeMissionWrapup(missionId),
        async () => ({ mission: await missionNow(missionId) }),
        ({ mission: { wrapup } }) => {
          // The member's own latest nudge must be later than the last one seen, whoever sent that.
          // With the last seen at 50, an own nudge at 70 passes and one at 50 does not; if none
          // was seen, the limit is 0.
          const own = wrapup?.nudges.findLast(({ byId }) => byId === memberId());
          return own !== undefined && own.at > (known.at(-1)?.at ?? 0);
        },
      ),
  };
}

/** Whether a task is as these changes were to make it. */
function isPatched(task: ProjectTaskView, patch: ProjectTaskPatch): boolean {
  // Fields left out of the patch pass unchecked, so a patch with only a title is judged by the
  // title alone.
  const { title, content, assigneeId, action, parallel, limitMinutes, holdAfterDone } = patch;
  const isOver = ['done', 'cancelled'].includes(task.status);
  // Every entry must hold. The asked title is trimmed first, so ' Plan ' matches 'Plan', while
  // content must match to the letter. An assignee of '' matches a task without one, and null
  // matches a missing `parallel` or `limitMinutes`. Reopening passes with any status but done and
  // cancelled.
  return [
    title === undefined || title.trim() === task.title,
    content === undefined || content === task.content,
    assigneeId === undefined || assigneeId === (task.assigneeId ?? ''),
    action !== 'cancel' || task.status === 'cancelled',
    action !== 'reopen' || !isOver,
    parallel === undefined || parallel === (task.parallel ?? null),
    limitMinutes === undefined || limitMinutes === (task.clock.limitMinutes ?? null),
    holdAfterDone === undefined || holdAfterDone === task.hold.holdAfterDone,
  ].every(Boolean);
}
