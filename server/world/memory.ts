/** What an agent has learned and done. */
export interface AgentMemory {
  /**
   * The array itself cannot be replaced, but entries can still be added to it or removed in place.
   */
  readonly entries: MemoryEntry[];
  readonly diary: DiaryEntry[];
}

interface MemoryEntry {
  readonly id: string;
  readonly content: string;
  readonly createdAt: number;
  readonly category?: string;
  readonly sourceChannelId?: string;
  readonly sourceChannelName?: string;
  readonly aboutUserId?: string;
}

interface DiaryEntry {
  readonly at: number;
  readonly trigger: string;
  readonly text: string;
}
