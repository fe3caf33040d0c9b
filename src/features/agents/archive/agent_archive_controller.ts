import { KelvoApiError } from '../../../core/kelvo_api_error';
import { ValueNotifier } from '../../../core/notifier';
import type { OwnReads } from '../../../data/link/steady_reads';
import { askForFriendship } from '../../../data/people/ask_for_friendship';
import { BusyGrace } from '../../../motion/busy_grace';
import { type AgentArchiveView, type AgentPatch, isOwnedBy } from '../../../protocol/agent_archive';
import * as AgentThinkingLevels from '../../../protocol/agent_thinking_levels';
import type { DeviceView } from '../../../protocol/device';
import type { AgentModelView } from '../../../protocol/model';
import { AgentArchiveCell } from './agent_archive_cell';
import { type ArchiveOutcome, done, failure } from './archive_outcome';
import { PendingChange } from './pending_change';

/** `gone`: its owner has deleted the agent. */
export type AgentArchiveStatus = 'loading' | 'loaded' | 'error' | 'gone';

/** What the member can do about their friendship with the agent: `message` when there is one. */
export type ArchiveFriendAction = 'checking' | 'message' | 'add' | 'adding' | 'sent';

interface ArchiveClient {
  getAgentArchive(agentId: string): Promise<AgentArchiveView>;
  updateAgent(agentId: string, patch: AgentPatch): Promise<AgentArchiveView>;
  listDevices(): Promise<readonly DeviceView[]>;
  fetchUserDetail(userId: string): Promise<{ readonly isFriend?: boolean }>;
  createFriendRequest(userId: string, toUserId: string): Promise<boolean>;
  uploadFile(upload: { file: Blob; name: string; userId: string }): Promise<{ url: string }>;
}

interface ArchiveSetup {
  readonly agentId: string;
  /** The signed-in member. */
  readonly viewerId: string;
  readonly client: ArchiveClient;
  /** Fetches a picture, so that it can show at once. */
  readonly warmPicture: (url: string) => Promise<unknown>;
  readonly reads: OwnReads;
}

const longestWarming = 5000;

const friendErrors: Readonly<Record<string, string>> = {
  ALREADY_FRIENDS: '你们已经是好友了',
  DUPLICATE_PENDING: '已发送过申请，等待审批',
  FRIEND_TARGET_INVALID: '对方不能被添加为好友',
};

/**
 * One agent's archive. What the member asks for ends in an outcome to tell them, or in none when there was nothing to
 * do. The record changes only to what the server answers; until then a setting's `PendingChange` has the new value.
 */
export class AgentArchiveController {
  readonly status = new ValueNotifier<AgentArchiveStatus>('loading');
  readonly cell: AgentArchiveCell;
  readonly friendAction = new ValueNotifier<ArchiveFriendAction>('checking');
  readonly hosting = new PendingChange<boolean>();
  readonly projectManage = new PendingChange<boolean>();
  readonly host = new PendingChange<DeviceView>();
  readonly thinking = new PendingChange<string>();
  readonly devicesLoading = new BusyGrace();
  readonly avatarBusy = new BusyGrace();
  readonly #setup: ArchiveSetup;
  #friendChecks = 0;

  constructor(setup: ArchiveSetup) {
    this.#setup = setup;
    this.cell = new AgentArchiveCell(setup.agentId, setup.client);
  }

  get agentId(): string {
    return this.#setup.agentId;
  }

  get viewerId(): string {
    return this.#setup.viewerId;
  }

  get isOwner(): boolean {
    const { value: agent } = this.cell;
    return agent !== undefined && isOwnedBy(agent, this.viewerId);
  }

  /** At first, and again after a failure, which stays on screen meanwhile. */
  async load(): Promise<void> {
    if (this.status.value === 'loaded' || this.status.value === 'gone') return;
    try {
      if (!(await this.#read())) return;
    } catch {
      this.status.value = 'error';
      return;
    }
    this.status.value = 'loaded';
    const isFriend = this.isOwner || (await this.#isFriend().catch(() => false));
    this.friendAction.value = isFriend ? 'message' : 'add';
  }

  /** Resolves after the first try, however it ended; what failed is tried again. */
  async refreshSilently(): Promise<void> {
    if (this.cell.value) await this.#setup.reads.readFor(this, () => this.#read());
  }

  /** The agent may have been changed elsewhere; fails with the server's error. */
  async onNews(): Promise<void> {
    if (!this.cell.value) return this.load();
    // A new picture is news as well, but is not to show before it is there.
    if (!this.avatarBusy.busy) await this.#read();
  }

  /** The member's friends are not the same any more. */
  async onFriendChanged(): Promise<void> {
    const { value: before } = this.friendAction;
    if (this.isOwner || before === 'checking' || before === 'adding') return;
    this.#friendChecks += 1;
    const check = this.#friendChecks;
    const isFriend = await this.#isFriend().catch(() => undefined);
    if (isFriend === undefined || check !== this.#friendChecks) return;
    if (this.friendAction.value !== before) return;
    if (isFriend) this.friendAction.value = 'message';
    else if (before === 'message') this.friendAction.value = 'add';
  }

  async toggleHosting(): Promise<ArchiveOutcome | undefined> {
    const target = !this.cell.value?.hostingEnabled;
    return this.#save(this.hosting, target, { hostingEnabled: target }, (agent) =>
      agent.hostingEnabled ? '在线服务已开启，Agent 恢复在岗' : '在线服务已停用，Agent 下线休息',
    );
  }

  async toggleProjectManage(): Promise<ArchiveOutcome | undefined> {
    const target = !this.cell.value?.projectManage;
    return this.#save(this.projectManage, target, { projectManage: target }, (agent) =>
      agent.projectManage ? '已授权：Agent 可创建与管理项目' : '已关闭项目管理权限',
    );
  }

  /** The devices that the agent can run on, or why there are none to choose from. */
  async loadDevices(): Promise<{
    devices?: readonly DeviceView[];
    outcome?: ArchiveOutcome;
  }> {
    if (this.devicesLoading.busy || this.host.running) return {};
    this.devicesLoading.start();
    try {
      const devices = await this.#setup.client.listDevices();
      if (devices.length > 0) return { devices };
      return { outcome: done('还没有已登记的设备——在电脑上启动数字同事服务后会自动登记') };
    } catch (error) {
      return { outcome: failure(error, '设备列表拉取失败') };
    } finally {
      this.devicesLoading.stop();
    }
  }

  async rehost(device: DeviceView): Promise<ArchiveOutcome | undefined> {
    const { deviceId: hostDeviceId } = device;
    const before = this.cell.value?.hostDeviceId;
    if (hostDeviceId === before) return undefined;
    const label = deviceLabel(device);
    const text = before ? `宿主已改绑到「${label}」` : `已绑定宿主设备「${label}」`;
    return this.#save(this.host, device, { hostDeviceId }, () => text, '改绑失败');
  }

  async setThinking(level: string): Promise<ArchiveOutcome | undefined> {
    const isNews = level !== this.cell.value?.thinkingLevel;
    if (!isNews || !AgentThinkingLevels.isLevel(level)) return undefined;
    return this.#save(this.thinking, level, { thinkingLevel: level }, () => '思考等级已更新');
  }

  /** The agent has another model now. */
  applyModelUpdate(model: AgentModelView): void {
    this.cell.change({ model });
    // What the model can do comes only with the whole record.
    void this.refreshSilently();
  }

  async addFriend(): Promise<ArchiveOutcome | undefined> {
    const { value: agent } = this.cell;
    if (!agent || this.friendAction.value !== 'add') return undefined;
    this.friendAction.value = 'adding';
    try {
      const { client } = this.#setup;
      const accepted = await askForFriendship(client, this.viewerId, this.agentId);
      this.friendAction.value = accepted ? 'message' : 'sent';
      return done(accepted ? `你和 ${agent.name} 已互为好友` : '好友申请已发送，等待其所属人审批');
    } catch (error) {
      this.friendAction.value = 'add';
      const known = error instanceof KelvoApiError ? friendErrors[error.code ?? ''] : undefined;
      if (known) return { message: known, failed: true };
      return failure(error, '没能发送好友申请，请稍后重试');
    }
  }

  async saveAvatar(file: Blob): Promise<ArchiveOutcome | undefined> {
    if (!this.cell.value || this.avatarBusy.busy) return undefined;
    this.avatarBusy.start();
    try {
      const { client } = this.#setup;
      const upload = { file, name: 'avatar.png', userId: this.viewerId };
      const { url: avatar } = await client.uploadFile(upload);
      await this.cell.save({ avatar }, (agent) => this.#warm(agent.avatar));
      return done('已保存');
    } catch (error) {
      return failure(error, '换头像失败');
    } finally {
      this.avatarBusy.stop();
    }
  }

  dispose(): void {
    this.#setup.reads.stopTrying(this);
    this.#friendChecks += 1;
    const { status, cell, friendAction, devicesLoading, avatarBusy } = this;
    const { hosting, projectManage, host, thinking } = this;
    for (const owned of [status, cell, friendAction, devicesLoading, avatarBusy]) owned.dispose();
    for (const change of [hosting, projectManage, host, thinking]) change.dispose();
  }

  /** Whether the agent is still there; fails with the server's error. */
  async #read(): Promise<boolean> {
    const agent = await this.cell.read().catch((error: unknown) => {
      if (!tellsOfDeletion(error)) throw error;
    });
    if (agent && agent.status !== 'deleted') return true;
    this.status.value = 'gone';
    return false;
  }

  async #save<T>(
    change: PendingChange<T>,
    target: T,
    patch: AgentPatch,
    tell: (agent: AgentArchiveView) => string,
    otherwise = '保存失败',
  ): Promise<ArchiveOutcome | undefined> {
    if (!this.cell.value || change.running) return undefined;
    try {
      const agent = await change.run(target, () => this.cell.save(patch));
      return done(tell(agent));
    } catch (error) {
      return failure(error, otherwise);
    }
  }

  /** Until the new picture is there the old one stays, though not for ever. */
  async #warm(picture: string | undefined): Promise<void> {
    if (!picture) return;
    const enough = new Promise((resolve) => setTimeout(resolve, longestWarming));
    await Promise.race([this.#setup.warmPicture(picture).catch(() => {}), enough]);
  }

  async #isFriend(): Promise<boolean> {
    const { isFriend = false } = await this.#setup.client.fetchUserDetail(this.agentId);
    return isFriend;
  }
}

function tellsOfDeletion(error: unknown): boolean {
  const { status, code } = error instanceof KelvoApiError ? error : {};
  return status === 404 || code === 'AGENT_DEACTIVATED';
}

export function deviceLabel({ deviceName, deviceId }: DeviceView): string {
  return deviceName || deviceId;
}
