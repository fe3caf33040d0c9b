export interface Friendship {
  readonly since: number;
  /** The own name for the friend. */
  remark?: string;
}
