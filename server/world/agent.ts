/** How one agent is set up; its name and picture are those of its user. */
export interface Agent {
  readonly id: string;
  readonly ownerId: string;
  /** "guide" for the helper that comes with a computer. */
  readonly builtinRole?: 'guide';
  readonly createdAt: number;
  prompt: string;
  status: 'active' | 'disabled' | 'deleted';
  modelRef: string;
  thinkingLevel: string;
  /** Absent: all tools. */
  allowedTools?: readonly string[];
  /** The agent's host decides which tools it has. */
  toolManaged?: 'self';
  hostingEnabled: boolean;
  projectManage: boolean;
  hostDeviceId?: string;
  /** The agent's own share of the context at which it compacts; absent: the member's default. */
  autoCompactPct?: number;
}

/** A computer on which a member's agents run. */
export interface Device {
  readonly deviceId: string;
  readonly ownerId: string;
  deviceName: string;
  online: boolean;
  readonly firstSeenAt: number;
  lastSeenAt: number;
  readonly dataDirPath?: string;
  /** The member is signed in there, too. */
  selfOnline: boolean;
}
