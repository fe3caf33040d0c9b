/*
 * Holds the friends, skills and scheduled jobs of one agent as paged lists, and carries out the
 * two changes that cannot be undone: cancelling a job and deleting the agent. The lists fetch
 * through the client when they are asked to, with load() starting all three. Both changes turn
 * success and failure alike into an outcome to be told, and give undefined when the same change is
 * already under way. When a reply is lost, they ask the server whether the thing still exists
 * before they call it a failure. The controller owns its lists and notifiers, and dispose() ends
 * them together.
 */
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { ValueNotifier } from '../../../core/notifier';
import { answerOnce } from '../../../data/answer_once';
import type { OwnReads } from '../../../data/link/steady_reads';
import { ProjectPagedList } from '../../../data/project_paged_list';
import { BusyGrace } from '../../../motion/busy_grace';
import type {
  AgentCronJobView,
  AgentFriendsPage,
  AgentFriendView,
  AgentSkillPage,
  EffectiveSkill,
} from '../../../protocol/agent_admin';
import { type AgentModelView, deactivated } from '../../../protocol/model';
import type { ProjectPage } from '../../../protocol/page';
import { type ArchiveOutcome, done, failure } from './archive_outcome';

interface SectionsSetup {
  readonly agentId: string;
  /** The signed-in member. */
  readonly viewerId: string;
  readonly client: {
    pageAgentCronJobs(agentId: string, cursor?: string): Promise<ProjectPage<AgentCronJobView>>;
    pageAgentFriends(
      agentId: string,
      page: { cursor?: string; limit: number },
    ): Promise<AgentFriendsPage>;
    pageAgentSkills(agentId: string, cursor?: string): Promise<AgentSkillPage>;
    cancelAgentCronJob(agentId: string, jobId: string): Promise<string>;
    deleteAgent(agentId: string): Promise<boolean>;
    getAgent(agentId: string): Promise<AgentModelView>;
  };
  readonly contacts: { forgetAgent(agentId: string): void };
  readonly reads: OwnReads;
}

/**
 * Counted before the viewer is filtered out, so a full page may yield 49 friends.
 */
const friendsPage = 50;
/**
 * One empty set can be shared as the start value because the sets here are replaced and never
 * changed in place.
 */
const nothing: ReadonlySet<string> = new Set();

/**
 * These codes get words of their own, ahead of whatever the server wrote. Other codes, and errors
 * without one, go through failure().
 */
const cancelErrors: Readonly<Record<string, string>> = {
  AGENT_OFFLINE: '宿主离线，无法取消',
  CAPABILITY_UNSUPPORTED: '该 Agent 宿主不支持定时任务管理',
  RELAY_TIMEOUT: '操作超时，请重试',
};

/** What only its owner sees of an agent: its friends, skills and jobs. They end it here, too. */
export class AgentArchiveSectionsController {
  readonly friends: ProjectPagedList<AgentFriendView>;
  readonly skills: ProjectPagedList<EffectiveSkill>;
  /** How many there are, with those that are not loaded yet. */
  readonly skillsTotal = new ValueNotifier(0);
  readonly jobs: ProjectPagedList<AgentCronJobView>;
  /** The jobs that are being cancelled. */
  readonly cancelling = new ValueNotifier(nothing);
  readonly deleting = new BusyGrace();
  readonly #setup: SectionsSetup;

  constructor(setup: SectionsSetup) {
    const { agentId, viewerId, client, reads } = setup;
    this.#setup = setup;
    this.friends = new ProjectPagedList({
      reads,
      idOf: ({ user }) => user.id,
      fetch: async ({ cursor }) => {
        const page = await client.pageAgentFriends(agentId, { cursor, limit: friendsPage });
        // The viewer is dropped here, page by page, while the cursor is passed on untouched. A
        // page that held the viewer alone thus yields no items but still leads to the next.
        const items = page.friends.filter(({ user }) => user.id !== viewerId);
        return { items, nextCursor: page.nextCursor };
      },
    });
    this.skills = new ProjectPagedList({
      reads,
      idOf: ({ skill }) => skill.name,
      fetch: async ({ cursor }) => {
        const page = await client.pageAgentSkills(agentId, cursor);
        // Each page brings the total anew, so the count follows the latest page fetched and not
        // the number of loaded skills.
        this.skillsTotal.value = page.total;
        return { items: page.skills, nextCursor: page.nextCursor };
      },
    });
    this.jobs = new ProjectPagedList({
      reads,
      idOf: ({ jobId }) => jobId,
      fetch: ({ cursor }) => client.pageAgentCronJobs(agentId, cursor),
    });
  }

  load(): void {
    for (const list of [this.friends, this.skills, this.jobs]) void list.ensure();
  }

  /** The job stays in the list, for its row to leave. */
  async cancelJob(jobId: string): Promise<ArchiveOutcome | undefined> {
    const { value: others } = this.cancelling;
    // The check and the mark below run without a wait between them, so two quick calls for one job
    // cannot both get through. Different jobs may be cancelled side by side.
    if (others.has(jobId)) return undefined;
    this.cancelling.value = new Set([...others, jobId]);
    try {
      const { client, agentId } = this.#setup;
      const cancelling = client.cancelAgentCronJob(agentId, jobId);
      // The second argument tells whether the job still exists, for when the request's own answer
      // is lost. If it is gone, the cancelling counts as done.
      await this.jobs.changing(answerOnce(cancelling, () => this.#hasJob(jobId)));
      return done('定时任务已取消');
    } catch (error) {
      const known = cancelErrors[codeOf(error)];
      if (known) return { message: known, failed: true };
      return failure(error, '取消没有完成，请稍后重试');
    } finally {
      // Reads the set afresh instead of restoring `others`, because it may have changed during the
      // wait. If "a" and then "b" are being cancelled and "a" ends first, {a, b} becomes {b};
      // restoring would lose the mark of "b".
      this.cancelling.value = new Set([...this.cancelling.value].filter((id) => id !== jobId));
    }
  }

  async deleteAgent(): Promise<ArchiveOutcome | undefined> {
    if (this.deleting.busy) return undefined;
    this.deleting.start();
    try {
      const { client, contacts, agentId } = this.#setup;
      const deleting = client.deleteAgent(agentId);
      // No value at all counts as deleted, which is how a lost answer with the agent gone comes
      // out. A plain false from the server passes through `??` unchanged and is told as a failure.
      const deleted = (await answerOnce(deleting, () => this.#isThere())) ?? true;
      // The contact is dropped only once the deletion is established; a refusal leaves it in
      // place.
      if (deleted) contacts.forgetAgent(agentId);
      return deleted ? done('Agent 已删除') : { message: '删除失败', failed: true };
    } catch (error) {
      return failure(error, '删除失败');
    } finally {
      this.deleting.stop();
    }
  }

  async #hasJob(wanted: string): Promise<boolean> {
    const { client, agentId } = this.#setup;
    const { items, nextCursor } = await client.pageAgentCronJobs(agentId);
    // Only the first page is read. If there are more, the job may be on one of them, so the answer
    // is "still there": better to tell of a failure than to claim a cancelling that did not
    // happen.
    return nextCursor !== undefined || items.some(({ jobId }) => jobId === wanted);
  }

  async #isThere(): Promise<boolean> {
    const { client, agentId } = this.#setup;
    try {
      return !deactivated(await client.getAgent(agentId));
    } catch (error) {
      // Only an error that says the agent is gone proves its absence. After any other, such as a
      // second lost reply, the agent counts as still there and the deletion is not claimed.
      return !(error instanceof KelvoApiError && error.isGone);
    }
  }

  dispose(): void {
    const { friends, skills, skillsTotal, jobs, cancelling, deleting } = this;
    for (const owned of [friends, skills, skillsTotal, jobs, cancelling, deleting]) owned.dispose();
  }
}

/** The server's word for a failure; empty when it gave none. */
export function codeOf(error: unknown): string {
  return error instanceof KelvoApiError ? (error.code ?? '') : '';
}
