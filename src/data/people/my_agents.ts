import { LateAnswers } from '../../core/late_answers';
import { Emitter } from '../../core/notifier';
import type { GuideAgentLite, MyAgentsPage } from '../../protocol/guide_agent';
import type { UserUpdatedUser } from '../../protocol/user_card';

/** The member's own agents, as `MyAgentsLoader` read them last. */
export class MyAgents {
  readonly changes = new Emitter();
  /** For all who read them from the server. */
  readonly late = new LateAnswers<GuideAgentLite>();
  #byId: ReadonlyMap<string, GuideAgentLite> = new Map();
  #guides: readonly GuideAgentLite[] = [];
  #page?: MyAgentsPage;

  /** The agents of `page` and the guides, all of them the member's. */
  set(page: MyAgentsPage, guides: readonly GuideAgentLite[]): void {
    this.#page = page;
    this.#guides = guides;
    this.#byId = new Map([...page.agents, ...guides].map((agent) => [agent.id, agent]));
    this.changes.emit();
  }

  applyUserUpdated({ id, displayName, avatar }: UserUpdatedUser): void {
    const update = (agent: GuideAgentLite) => ({
      ...agent,
      name: displayName ?? agent.name,
      avatar,
    });
    this.late.note(id, (agent) => agent && update(agent));
    if (!this.#page || !this.#byId.has(id)) return;
    const updateIn = (agents: readonly GuideAgentLite[]) =>
      agents.map((agent) => (agent.id === id ? update(agent) : agent));
    this.set({ ...this.#page, agents: updateIn(this.#page.agents) }, updateIn(this.#guides));
  }

  get ids(): Iterable<string> {
    return this.#byId.keys();
  }

  has(agentId: string): boolean {
    return this.#byId.has(agentId);
  }

  get(agentId: string): GuideAgentLite | undefined {
    return this.#byId.get(agentId);
  }

  /** The agents that stand for the member's devices. */
  get guides(): readonly GuideAgentLite[] {
    return this.#guides;
  }

  /** Their direct chats. */
  get guideChannelIds(): ReadonlySet<string> {
    return new Set(this.#guides.flatMap((agent) => agent.dmChannelId || []));
  }

  /** The page that the agents came with, for the contacts. */
  get page(): MyAgentsPage | undefined {
    return this.#page;
  }

  clearOnLogout(): void {
    this.#byId = new Map();
    this.#guides = [];
    this.#page = undefined;
    this.changes.emit();
  }
}
