import { ApiError, notFound } from '../core/api_error';
import { Ids } from '../core/ids';
import type { Mission, Project, Task } from '../projects/records';
import type { Account } from './account';
import type { Agent, Device } from './agent';
import type { Approval } from './approval';
import type { CronJob, OfferedModel, Provider, Skill } from './catalogue';
import type { Channel } from './channel';
import type { Decision } from './decision';
import { Files } from './files';
import type { Friendship } from './friendship';
import type { AgentMemory } from './memory';
import type { Message } from './message';
import type { Org } from './org';
import type { BackgroundWork, WorkSession } from './presence';
import type { User } from './user';

/** Sends one envelope to every socket of these members, except to the one it came from. */
export type Push = (
  userIds: Iterable<string>,
  kind: string,
  fields: Readonly<Record<string, unknown>>,
  except?: object,
) => void;

interface Product {
  readonly url: string;
  readonly fileName: string;
  /** The conversation or the task that it was made for. */
  readonly placeId: string;
}

/** Everything the service knows, in memory. The modules beside this one hold the rules over it. */
export class World {
  readonly ids = new Ids();
  readonly users = new Map<string, User>();
  readonly agents = new Map<string, Agent>();
  readonly accounts = new Map<string, Account>();
  readonly channels = new Map<string, Channel>();
  readonly devices = new Map<string, Device>();
  readonly sessions: WorkSession[] = [];
  readonly backgroundWork: BackgroundWork[] = [];
  readonly decisions = new Map<string, Decision>();
  /** By person, then by friend. */
  readonly friends = new Map<string, Map<string, Friendship>>();
  readonly approvals = new Map<string, Approval>();
  readonly orgs = new Map<string, Org>();
  readonly memories = new Map<string, AgentMemory>();
  /** What members sent, by member and client message id: a repeated send posts nothing new. */
  readonly sentByMember = new Map<string, Message>();
  readonly files = new Files();
  /** Files that agents produced while they worked. */
  readonly attachments = new Map<string, Product>();
  readonly models: OfferedModel[] = [];
  readonly providers = new Map<string, Provider>();
  readonly skills: Skill[] = [];
  readonly cronJobs: CronJob[] = [];
  readonly projects = new Map<string, Project>();
  readonly tasks = new Map<string, Task>();
  readonly missions = new Map<string, Mission>();
  /** Told of every message that was posted, after its members were. */
  readonly posted = new Set<(channel: Channel, message: Message) => void>();

  constructor(readonly push: Push) {}

  user(id: string): User {
    const user = this.users.get(id);
    if (!user) throw notFound('用户');
    return user;
  }

  account(userId: string): Account {
    const account = this.accounts.get(userId);
    if (!account) throw notFound('账号');
    return account;
  }

  agent(id: string): Agent {
    const agent = this.agents.get(id);
    if (!agent) throw notFound('Agent ');
    return agent;
  }

  /** A conversation as one of its members may reach it; to everybody else it does not exist. */
  channel(id: string, viewerId: string): Channel {
    const channel = this.channels.get(id);
    if (!channel?.members.has(viewerId)) throw notFound('会话');
    return channel;
  }

  /** Whether a member belongs to a conversation, or to the project of a task under its pseudo channel id. */
  isIn(placeId: string, memberId: string): boolean {
    const [, projectId] = /^project:([^:]+)/.exec(placeId) ?? [];
    const place = projectId ? this.projects.get(projectId) : this.channels.get(placeId);
    return place?.members.has(memberId) ?? false;
  }

  project(id: string, viewerId: string): Project {
    const project = this.projects.get(id);
    if (!project) throw notFound('项目');
    if (!project.members.has(viewerId)) {
      throw new ApiError(403, 'PROJECT_FORBIDDEN', '你不在这个项目里');
    }
    return project;
  }
}
