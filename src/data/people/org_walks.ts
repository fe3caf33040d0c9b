import { nowMs } from '../../core/time_stamp_util';
import type { OrgSummaryLite } from '../../protocol/organisation';
import { OrgMemberWalk, type OrgNodeClient } from './org_member_walk';

interface Entry {
  readonly walk: OrgMemberWalk;
  /** When its last refresh began, and the organisation's counts by then. */
  refreshedAt?: number;
  counts?: string;
}

const walkLimit = 8;
const freshFor = 5 * 60_000;

/** The member walks of the organisations that were looked at last. */
export class OrgWalks {
  readonly #client: OrgNodeClient;
  /** By organisation id, the last used at the end. */
  readonly #entries = new Map<string, Entry>();

  constructor(client: OrgNodeClient) {
    this.#client = client;
  }

  get isEmpty(): boolean {
    return this.#entries.size === 0;
  }

  walkOf(orgId: string): OrgMemberWalk {
    return this.#use(orgId).walk;
  }

  /** Refreshes the walk unless it is recent and the organisation still has as many members. */
  async enter(orgId: string, org: OrgSummaryLite | undefined): Promise<void> {
    const entry = this.#use(orgId);
    const counts = `${org?.memberCount} ${org?.deptCount}`;
    const isRecent = entry.refreshedAt !== undefined && nowMs() - entry.refreshedAt < freshFor;
    const { loaded, failed } = entry.walk;
    if (loaded && !failed && isRecent && entry.counts === counts) return;
    entry.refreshedAt = nowMs();
    entry.counts = counts;
    await entry.walk.refresh();
  }

  /** Forgets the walks of other organisations; a page that still shows one keeps it. */
  keepOnly(orgs: readonly OrgSummaryLite[]): void {
    const ids = new Set(orgs.map((org) => org.id));
    for (const id of [...this.#entries.keys()]) if (!ids.has(id)) this.#entries.delete(id);
  }

  clear(): void {
    for (const { walk } of this.#entries.values()) walk.dispose();
    this.#entries.clear();
  }

  #use(orgId: string): Entry {
    const entry = this.#entries.get(orgId) ?? { walk: new OrgMemberWalk(this.#client, orgId) };
    this.#entries.delete(orgId);
    this.#entries.set(orgId, entry);
    for (const [id, { walk }] of this.#entries) {
      if (this.#entries.size <= walkLimit) break;
      this.#entries.delete(id);
      walk.dispose();
    }
    return entry;
  }
}
