import type { ChatViewDelta } from './chat_item_vms';

/** What has happened to an open chat since its rows were last worked out. */
export class ChatNews {
  /** Something changed that any row may show. */
  ofAnyRow = false;
  ofPresence = false;
  /** The messages that came or changed. */
  readonly messageIds = new Set<string>();
  deltas: readonly ChatViewDelta[] = [];

  /** What the member does not see happen is told as one "reset". */
  add(delta: ChatViewDelta, seen: boolean): void {
    this.deltas = [...this.deltas, delta];
    if (seen) return;
    const missed = this.deltas.reduce((sum, one) => sum + missedIn(one), 0);
    this.deltas = [{ type: 'reset', appendedIsMine: false, missed }];
  }
}

function missedIn({ type, appendedIsMine, missed = 0 }: ChatViewDelta): number {
  return type === 'append' && !appendedIsMine ? 1 : missed;
}
