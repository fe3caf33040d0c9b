import { Emitter } from '../../core/notifier';
import { nowMs } from '../../core/time_stamp_util';
import type { ChannelMosaic, MosaicMember } from '../../protocol/channel';
import type { UserUpdatedUser } from '../../protocol/user_card';

export interface ChannelMosaicClient {
  fetchChannelMosaics(channelIds: readonly string[]): Promise<ReadonlyMap<string, ChannelMosaic>>;
}

const mostTiles = 9;
const retryPause = 30_000;

/** Stand-ins for the members of a mosaic that is not known yet; other ones for another count. */
export function pendingIdsOf(memberCount: number): readonly string[] {
  const length = Math.min(Math.max(memberCount, 1), mostTiles);
  return Array.from({ length }, (_, i) => `#${memberCount}.${i}`);
}

/** Whose pictures make up the picture of each group. */
export class ChannelMosaicDirectory {
  /** The channels whose mosaic changed. */
  readonly changes = new Emitter<ReadonlySet<string>>();

  readonly #client: ChannelMosaicClient;
  readonly #mosaics = new Map<string, ChannelMosaic>();
  /** By channel, the lists of ids that were asked for. A new set: the channel is asked for anew. */
  readonly #asked = new Map<string, Set<string>>();
  #retryAt = 0;

  constructor(client: ChannelMosaicClient) {
    this.#client = client;
  }

  /** Nothing while the mosaic is not known, or when it was made for another number of members. */
  idsOf(channelId: string, memberCount: number): readonly string[] | undefined {
    const mosaic = this.#mosaics.get(channelId);
    if (!mosaic?.members.length || mosaic.memberCount !== memberCount) return undefined;
    return mosaic.members.map((member) => member.id);
  }

  memberOf(channelId: string, userId: string): MosaicMember | undefined {
    return this.#mosaics.get(channelId)?.members.find((member) => member.id === userId);
  }

  agentIdsOf(channelId: string): readonly string[] {
    const members = this.#mosaics.get(channelId)?.members ?? [];
    return members.filter((member) => member.memberType === 'agent').map((member) => member.id);
  }

  /** Whether these missing members of a mosaic are worth a request. */
  wants(channelId: string, ids: readonly string[]): boolean {
    if (ids.length === 0 || this.#asked.get(channelId)?.has(ids.join())) return false;
    return nowMs() >= this.#retryAt;
  }

  /** Reads the mosaics of channels whose members are missing. Never fails: a pause follows instead. */
  async fetch(wanted: ReadonlyMap<string, readonly string[]>): Promise<void> {
    const asked = new Map<string, Set<string>>();
    for (const [channelId, ids] of wanted) {
      const gaps = this.#asked.get(channelId) ?? new Set();
      this.#asked.set(channelId, gaps.add(ids.join()));
      asked.set(channelId, gaps);
    }
    const isCurrent = (channelId: string) => this.#asked.get(channelId) === asked.get(channelId);
    try {
      const mosaics = await this.#client.fetchChannelMosaics([...wanted.keys()]);
      this.seed(new Map([...mosaics].filter(([channelId]) => isCurrent(channelId))));
    } catch {
      for (const [channelId, ids] of wanted) {
        if (!isCurrent(channelId)) continue;
        asked.get(channelId)?.delete(ids.join());
        this.#retryAt = nowMs() + retryPause;
      }
    }
  }

  seed(mosaics: ReadonlyMap<string, ChannelMosaic>): void {
    for (const [channelId, mosaic] of mosaics) this.#mosaics.set(channelId, mosaic);
    this.#tell(new Set(mosaics.keys()));
  }

  /** The members changed; with a count, only when the mosaic was made for another one. */
  invalidate(channelId: string, memberCount?: number): void {
    const mosaic = this.#mosaics.get(channelId);
    if (memberCount !== undefined && mosaic?.memberCount === memberCount) return;
    this.#asked.delete(channelId);
    if (this.#mosaics.delete(channelId)) this.#tell(new Set([channelId]));
  }

  applyUserUpdated({ id, displayName, avatar }: UserUpdatedUser): void {
    const changed = new Set<string>();
    for (const [channelId, mosaic] of this.#mosaics) {
      const member = this.memberOf(channelId, id);
      const name = displayName ?? member?.displayName ?? '';
      if (!member || (name === member.displayName && avatar === member.avatar)) continue;
      const next = { ...member, displayName: name, avatar };
      const members = mosaic.members.map((other) => (other === member ? next : other));
      this.#mosaics.set(channelId, { ...mosaic, members });
      changed.add(channelId);
    }
    this.#tell(changed);
  }

  clearOnLogout(): void {
    this.#mosaics.clear();
    this.#asked.clear();
    this.#retryAt = 0;
  }

  #tell(channelIds: ReadonlySet<string>): void {
    if (channelIds.size > 0) this.changes.emit(channelIds);
  }
}
