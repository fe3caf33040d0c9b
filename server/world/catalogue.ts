/** A model that members can choose for their agents. */
export interface OfferedModel {
  readonly id: string;
  readonly name: string;
  readonly vendorId: string;
  readonly remark?: string;
  readonly sellInputPointsPer1M?: number;
  readonly sellOutputPointsPer1M?: number;
  readonly orgId?: string;
  readonly orgName?: string;
  /** Only this agent can use it. */
  readonly subscription?: { agentId: string; familyKey: string; familyName: string };
  readonly reasoning?: boolean;
  readonly thinkingLevelMap?: Readonly<Record<string, string | null>>;
}

/** A member's own way to models: an address and a key. */
export interface Provider {
  readonly id: string;
  readonly ownerId: string;
  name: string;
  baseUrl: string;
  apiKey: string;
  authHeader: boolean;
  readonly models: Map<string, ProviderModel>;
  readonly createdAt: number;
  updatedAt: number;
}

export interface ProviderModel {
  readonly id: string;
  readonly settings: Readonly<Record<string, unknown>>;
  readonly apiKey?: string;
}

/** A package of instructions that agents can read. */
export interface Skill {
  readonly ownerId: string;
  readonly dirName: string;
  readonly name: string;
  readonly description: string;
  readonly level: 'machine' | 'agent' | 'builtin';
  readonly agentId?: string;
  readonly content: string;
  readonly readCount: number;
  archived: boolean;
}

export interface CronJob {
  readonly jobId: string;
  readonly agentId: string;
  readonly kind: 'delay' | 'recurring';
  readonly text: string;
  readonly notify: boolean;
  readonly enabled: boolean;
  readonly cron?: string;
  readonly runAtMs?: number;
  readonly nextRunAtMs?: number;
  readonly lastRunAtMs?: number;
  readonly channelName?: string;
  readonly createdAtMs: number;
}
