/*
 * Exercises the sections controller against a fake client, and the small text builders beside it.
 * A fixture answers each call with fixed pages, and single tests then override one mock to refuse
 * a request or lose its reply. The controller tests read the outcome objects that the member would
 * be told, while the text tests compare whole strings. The reads object is a real SteadyReads, so
 * the lists page as they do in the app.
 */
import { expect, test, vi } from 'vitest';
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { SteadyReads } from '../../../data/link/steady_reads';
import {
  AgentCronJobView,
  AgentFriendsPage,
  AgentSkillPage,
  EffectiveSkill,
} from '../../../protocol/agent_admin';
import { AgentModelView } from '../../../protocol/model';
import { AgentArchiveSectionsController } from './agent_archive_sections_controller';
import { cronCancelTitle, cronPlace, shadowNote } from './archive_texts';

/**
 * Builds a new controller with new mocks for each test, so that an override in one does not leak
 * into another. The friends come in two pages: without a cursor "me" and "a" with the cursor "c",
 * then "me" and "b" with no cursor. The job list is one page that holds "kept" whatever was
 * cancelled, and the server's default answer to a deletion is false.
 */
function sections() {
  const client = {
    pageAgentCronJobs: vi.fn(async () => ({
      items: [AgentCronJobView.of({ jobId: 'kept' })],
      nextCursor: undefined,
    })),
    pageAgentFriends: vi.fn(async (_: string, { cursor }: { cursor?: string }) =>
      AgentFriendsPage.fromJson({
        friends: [{ id: 'me' }, { id: cursor ? 'b' : 'a' }],
        nextCursor: cursor ? undefined : 'c',
      }),
    ),
    pageAgentSkills: vi.fn(async () => AgentSkillPage.fromJson({ skills: [], total: 7 })),
    cancelAgentCronJob: vi.fn(async () => 'j'),
    deleteAgent: vi.fn(async () => false),
    getAgent: vi.fn(async () => AgentModelView.of({ status: 'deleted' })),
  };
  const contacts = { forgetAgent: vi.fn() };
  const setup = { agentId: 'agent_1', viewerId: 'me', client, contacts, reads: new SteadyReads() };
  return { client, controller: new AgentArchiveSectionsController(setup) };
}

test('the member is not among the agent’s friends, on no page', async () => {
  const { friends } = sections().controller;
  // The viewer "me" is put on both pages, so this fails if the filter is applied to the first page
  // only.
  await friends.ensure();
  await friends.more();
  expect(friends.items.map(({ user }) => user.id)).toEqual(['a', 'b']);
});

test('a job is cancelled once, and a refusal is told in our words', async () => {
  const { client, controller } = sections();
  const error = new KelvoApiError({ status: 502, error: 'x', code: 'AGENT_OFFLINE' });
  client.cancelAgentCronJob.mockRejectedValueOnce(error);
  // Not awaited on purpose: the call marks "kept" as being cancelled before it first waits, so the
  // second call finds the mark and returns undefined. The single rejection is used up by the first
  // call.
  const cancel = controller.cancelJob('kept');
  expect(await controller.cancelJob('kept')).toBeUndefined();
  expect(await cancel).toEqual({ message: '宿主离线，无法取消', failed: true });
  // The mark is cleared after a failure too, which is what lets the third attempt reach the client
  // and succeed.
  expect(controller.cancelling.value.size).toBe(0);
  expect(await controller.cancelJob('kept')).toMatchObject({ failed: false });
});

test('an agent that the server keeps is not reported as deleted', async () => {
  const { controller } = sections();
  expect(await controller.deleteAgent()).toEqual({ message: '删除失败', failed: true });
});

test('what was deleted counts as deleted when only the answer got lost', async () => {
  const { client, controller } = sections();
  const lost = KelvoApiError.noReply();
  // With the reply lost, the job list decides: "j" is not on it and counts as cancelled, "kept" is
  // still there and so the error's own words are told.
  client.cancelAgentCronJob.mockRejectedValue(lost);
  expect(await controller.cancelJob('j')).toEqual({ message: '定时任务已取消', failed: false });
  expect(await controller.cancelJob('kept')).toEqual({ message: lost.error, failed: true });

  client.deleteAgent.mockRejectedValue(lost);
  expect(await controller.deleteAgent()).toEqual({ message: 'Agent 已删除', failed: false });
  // A 404 on reading the agent proves the deletion just as well as the status "deleted" does; an
  // active agent leaves the error standing.
  client.getAgent.mockRejectedValueOnce(new KelvoApiError({ status: 404, error: '' }));
  expect(await controller.deleteAgent()).toMatchObject({ failed: false });
  client.getAgent.mockResolvedValue(AgentModelView.of({ status: 'active' }));
  expect(await controller.deleteAgent()).toEqual({ message: lost.error, failed: true });
});

test.each([
  [{ kind: 'recurring', channelName: '大群' }, '大群'],
  [{ nextRunAtMs: 1, runAtMs: 1, channelName: ' ' }, '一次性 · 未知会话'],
  [{ runAtMs: new Date(2026, 0, 2, 3, 4, 5).getTime() }, '一次性 · 2026-01-02 03:04:05 · 未知会话'],
])('the line under the job %o', (job, line) => {
  expect(cronPlace(AgentCronJobView.fromJson(job))).toBe(line);
});

test('a long job is cut in the question, and a skill names those that it hides', () => {
  // Forty characters are the longest name kept whole; the forty-first makes it forty and an
  // ellipsis.
  expect(cronCancelTitle('字'.repeat(40))).toBe(`取消定时任务「${'字'.repeat(40)}」？`);
  expect(cronCancelTitle('字'.repeat(41))).toBe(`取消定时任务「${'字'.repeat(40)}…」？`);
  const [skill] = EffectiveSkill.listFromJson([
    { dirName: 's', level: 'agent', shadowedLevels: ['machine', 'builtin'] },
  ]);
  expect(skill && shadowNote(skill)).toBe('另有同名共享、内置版被私有版遮蔽');
});
