/** A company or team with its departments and members. */
export interface Org {
  readonly id: string;
  readonly name: string;
  /**
   * Once dissolved, the organisation is passed over by orgLineOf, though orgsOf still lists it.
   */
  status: 'active' | 'dissolved';
  readonly departments: readonly Department[];
  /**
   * Keyed by user id.
   */
  readonly members: Map<string, OrgMembership>;
  readonly joinRequests: Map<string, JoinRequest>;
}

export interface Department {
  readonly id: string;
  readonly name: string;
  /**
   * Absent at the top level. Following parents has to come to an end, since orgLineOf climbs until
   * it finds no further department.
   */
  readonly parentId?: string;
}

export interface OrgMembership {
  readonly role: 'owner' | 'admin' | 'member';
  /** Absent: directly in the organisation. */
  readonly departmentId?: string;
  readonly title?: string;
}

interface JoinRequest {
  readonly id: string;
  readonly requestType: 'join' | 'agent_join' | 'invite';
  readonly applicantId: string;
  readonly initiatorId?: string;
  readonly title?: string;
  readonly createdAt: number;
}
