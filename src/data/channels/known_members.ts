import { Emitter } from '../../core/notifier';
import type { ChannelMemberLite } from '../../protocol/channel_member';
import type { UserUpdatedUser } from '../../protocol/user_card';

const channelLimit = 30;
const knownLimit = 500;

/** Every member of a channel that was seen on the way, however they were read. */
export class KnownMembers {
  /** The channel of which something new is known. */
  readonly changes = new Emitter<string>();
  /** By channel and member id, the last seen channel at the end. */
  readonly #known = new Map<string, Map<string, ChannelMemberLite>>();

  memberOf(channelId: string, userId: string): ChannelMemberLite | undefined {
    return this.#known.get(channelId)?.get(userId);
  }

  of(channelId: string): readonly ChannelMemberLite[] {
    return [...(this.#known.get(channelId)?.values() ?? [])];
  }

  /** Remembers the members; tells whether they show anything new. */
  absorb(channelId: string, members: readonly ChannelMemberLite[]): boolean {
    const known = this.#known.get(channelId) ?? new Map<string, ChannelMemberLite>();
    this.#known.delete(channelId);
    this.#known.set(channelId, known);
    let changed = false;
    for (const member of members) {
      const old = known.get(member.id);
      changed ||=
        member.name !== old?.name ||
        member.avatar !== old.avatar ||
        member.memberType !== old.memberType;
      known.set(member.id, member);
    }
    dropOldest(known, knownLimit);
    dropOldest(this.#known, channelLimit);
    return changed;
  }

  /** `onMember` hears of each channel in which the user is another by now, before everybody else. */
  applyUserUpdated(
    { id, displayName, avatar }: UserUpdatedUser,
    onMember: (channelId: string, member: ChannelMemberLite) => void,
  ): void {
    for (const [channelId, members] of this.#known) {
      const member = members.get(id);
      if (!member) continue;
      const name = displayName ?? member.name;
      if (name === member.name && avatar === member.avatar) continue;
      const next = { ...member, name, avatar };
      members.set(id, next);
      onMember(channelId, next);
      this.changes.emit(channelId);
    }
  }

  clear(): void {
    this.#known.clear();
  }
}

function dropOldest(map: Map<string, unknown>, limit: number): void {
  for (const key of map.keys()) {
    if (map.size <= limit) return;
    map.delete(key);
  }
}
