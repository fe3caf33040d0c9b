/** How much of each conversation the list shows on pads; phones always show all. */
export type ChatListDensity = 'full' | 'compact' | 'avatar';

/** In the order in which the button steps through them. */
export const chatListDensities: readonly ChatListDensity[] = ['full', 'compact', 'avatar'];

interface DensityMeasures {
  /** Of the list beside another pane. */
  readonly paneWidth: number;
  readonly rowHeight: number;
  readonly label: string;
}

export const densityMeasures: Readonly<Record<ChatListDensity, DensityMeasures>> = {
  full: { paneWidth: 375, rowHeight: 72, label: '完整' },
  compact: { paneWidth: 216, rowHeight: 56, label: '头像 + 名字' },
  avatar: { paneWidth: 76, rowHeight: 64, label: '只有头像' },
};
