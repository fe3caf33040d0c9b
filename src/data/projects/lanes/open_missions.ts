/** `default`: it has room, something goes on there, and the member has never touched it. */
type WhyOpen = 'member' | 'default';

/** Which missions of a board show their tasks, and why. */
export class OpenMissions {
  /** The one opened last is the last. */
  readonly #open = new Map<string, WhyOpen>();

  /** Undefined while it is folded. */
  whyOpen(missionId: string): WhyOpen | undefined {
    return this.#open.get(missionId);
  }

  /** Those that matter most to the member come last. */
  get all(): readonly string[] {
    const because = (why: WhyOpen) =>
      [...this.#open.keys()].filter((id) => this.whyOpen(id) === why);
    return [...because('default'), ...because('member')];
  }

  open(missionId: string, why: WhyOpen): void {
    this.#open.delete(missionId);
    this.#open.set(missionId, why);
  }

  close(missionId: string): void {
    this.#open.delete(missionId);
  }

  closeDefault(): void {
    for (const [id, why] of this.#open) if (why === 'default') this.close(id);
  }
}
