import { ChannelBadge, type ChannelSummary } from '../../protocol/channel';

/** Unread counts stop here; a badge that reached it is capped. */
export const unreadLimit = 100;

/** What the row adds to the badge. */
function badgeWeight(row: ChannelSummary | undefined): number {
  if (!row || row.muted) return 0;
  return row.unreadCount >= 1 ? row.unreadCount : Number(row.markedUnread);
}

/** What the badge asks of whoever reads the server's count. */
export interface UnreadCountHooks {
  /** The count here can't be told any more: read the server's. */
  badgeStale(): void;
  /** The count moved here or at the server: a reading that is on its way may not know it. */
  badgeShifted(): void;
}

/** The app-wide unread badge: the server's count, kept in step with the rows between readings. */
export class UnreadCount {
  #value = ChannelBadge.of({});
  #known = false;
  hooks?: UnreadCountHooks;

  get value(): ChannelBadge {
    return this.#value;
  }

  /** A reading of the server has arrived. */
  get known(): boolean {
    return this.#known;
  }

  /** Takes the server's reading; tells whether anything changed. */
  set(reading: ChannelBadge): boolean {
    const next = limited(reading.unread, reading.capped);
    const same = next.unread === this.#value.unread && next.capped === this.#value.capped;
    if (this.#known && same) return false;
    this.#known = true;
    this.#value = next;
    return true;
  }

  /** Follows one row's change; tells whether it counts. */
  shift(before: ChannelSummary | undefined, after: ChannelSummary | undefined): boolean {
    const change = badgeWeight(after) - badgeWeight(before);
    if (change === 0) return false;
    if (this.#value.capped) {
      // How many lie beyond the limit is not known here.
      if (change < 0) this.hooks?.badgeStale();
      return true;
    }
    const unread = this.#value.unread + change;
    if (unread < 0) this.hooks?.badgeStale();
    this.#value = limited(Math.max(0, unread));
    this.hooks?.badgeShifted();
    return true;
  }

  clear(): void {
    this.#value = ChannelBadge.of({});
    this.#known = false;
  }
}

function limited(unread: number, capped = false): ChannelBadge {
  return { unread: Math.min(unread, unreadLimit), capped: capped || unread >= unreadLimit };
}
