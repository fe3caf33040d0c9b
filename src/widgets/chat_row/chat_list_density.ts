/** How much of each conversation the list shows on pads; phones always show all. */
export type ChatListDensity = 'full' | 'compact' | 'avatar';

/** In the order in which the button steps through them. */
export const chatListDensities: readonly ChatListDensity[] = ['full', 'compact', 'avatar'];

interface DensityMeasures {
  /** Of the list beside another pane. */
  readonly paneWidth: number;
  readonly rowHeight: number;
  /** How much of it is text, which may be set larger. */
  readonly textHeight: number;
  readonly label: string;
}

export const densityMeasures: Readonly<Record<ChatListDensity, DensityMeasures>> = {
  full: { paneWidth: 375, rowHeight: 72, textHeight: 44, label: '完整' },
  compact: { paneWidth: 216, rowHeight: 56, textHeight: 20, label: '头像 + 名字' },
  avatar: { paneWidth: 76, rowHeight: 64, textHeight: 0, label: '只有头像' },
};

export function rowHeightOf(density: ChatListDensity, textScale: number): number {
  const { rowHeight, textHeight } = densityMeasures[density];
  return rowHeight + textHeight * (textScale - 1);
}
