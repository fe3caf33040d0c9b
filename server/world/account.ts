/** What belongs to a person who can sign in. */
export interface Account {
  readonly userId: string;
  password: string;
  readonly registeredAt: number;
  giftUnits: number;
  promoCode?: string;
  hideNotifyDetail: boolean;
  /** Conversation partners whose notifications hide the text. */
  readonly hiddenNotifyPeers: Set<string>;
  autoCompactPct: number;
  /** Push registration ids of the person's phones. */
  readonly pushDevices: Map<string, string>;
}

export const newAccount = (userId: string, password: string, registeredAt: number): Account => ({
  userId,
  password,
  registeredAt,
  giftUnits: 0,
  hideNotifyDetail: false,
  hiddenNotifyPeers: new Set(),
  autoCompactPct: 80,
  pushDevices: new Map(),
});
