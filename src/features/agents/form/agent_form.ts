import * as FailText from '../../../core/fail_text';
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { ValueNotifier } from '../../../core/notifier';
import { type Provider, provider } from '../../../core/providers';
import type { NewAgents } from '../../../data/agents/new_agents';
import type { KelvoRestClient } from '../../../data/api/kelvo_rest_client';
import { onSignOut } from '../../../data/data_providers';
import { isOther, type KeptEdits } from '../../../data/kept_edits';
import {
  type AgentArchiveView,
  type AgentPatch,
  agentPatchBody,
  supportedThinkingLevels,
} from '../../../protocol/agent_archive';
import * as AgentThinkingLevels from '../../../protocol/agent_thinking_levels';
import type { DeviceView } from '../../../protocol/device';
import { AgentModelView, selfManaged } from '../../../protocol/model';
import { isEmptyBody } from '../../../protocol/request_body';
import type { ModelPickerGroupVm, ModelPickerRowVm } from '../../models/picker/model_picker_groups';
import * as ModelPickerGroups from '../../models/picker/model_picker_groups';
import type { AgentArchiveCell } from '../archive/agent_archive_cell';

interface AgentFormSetup {
  /** The one to change; a new one without it. */
  readonly cell?: Pick<AgentArchiveCell, 'value' | 'save'>;
  /** The signed-in member. */
  readonly memberId: string;
  /** They are still the one who is signed in. */
  readonly isSignedIn: () => boolean;
  readonly client: Pick<
    KelvoRestClient,
    'listDevices' | 'listProviders' | 'listMySharedModels' | 'listPlatformModels'
  > & {
    uploadFile(upload: { file: Blob; name: string; userId: string }): Promise<{ url: string }>;
  };
  readonly agents: Pick<NewAgents, 'make'>;
  readonly kept: Pick<KeptEdits, 'resume' | 'keep' | 'forgetAll'>;
  readonly uploads: PictureUploads;
  /** Closes the form, with what to tell the member if the server has made or changed the agent. */
  readonly close: (done?: string) => void;
}

const typedFields = ['name', 'prompt'] as const;
type TypedField = (typeof typedFields)[number];
type Choices = Partial<
  Pick<AgentFormState, 'avatar' | 'model' | 'thinkingLevel' | 'thinkingLevels' | 'deviceId'>
>;

export interface AgentFormState {
  readonly name: string;
  readonly prompt: string;
  /** The picture as the server has it. */
  readonly avatar?: string;
  /** The one that the member has just chosen, as an address within this page. */
  readonly chosenPicture?: string;
  readonly uploading: boolean;
  readonly model?: AgentModelView;
  /** The agent had a model that cannot be used any more. */
  readonly modelGone: boolean;
  readonly thinkingLevel: string;
  readonly thinkingLevels: readonly string[];
  /** Why another level runs than the one that was chosen. */
  readonly thinkingNote?: string;
  /** Those that a new agent could run on, once they are known. */
  readonly devices?: readonly DeviceView[];
  readonly deviceId?: string;
  readonly lacksName: boolean;
  readonly lacksModel: boolean;
  readonly serverError?: string;
  /** The member wanted to submit while the picture was on its way. */
  readonly waitsForAvatar: boolean;
  readonly submitting: boolean;
}

const newAgent: AgentFormState = {
  name: '',
  prompt: '',
  uploading: false,
  modelGone: false,
  thinkingLevel: 'high',
  thinkingLevels: AgentThinkingLevels.supported(undefined, undefined),
  lacksName: false,
  lacksModel: false,
  waitsForAvatar: false,
  submitting: false,
};

const uploadFailed = '头像上传失败';

interface PictureUpload {
  readonly file: Blob;
  readonly answer: Promise<{ readonly url: string }>;
}

/** Pictures on their way to the server. Each is for the form that was opened last for its agent. */
type PictureUploads = Map<string, PictureUpload>;

export const pictureUploads: Provider<PictureUploads> = provider('pictureUploads', (ref) => {
  const uploads: PictureUploads = new Map();
  onSignOut(ref, () => uploads.clear());
  return uploads;
});

/** What the member enters about an agent, and how it reaches the server. All of it outlives the page. */
export class AgentForm {
  readonly state: ValueNotifier<AgentFormState>;
  readonly #setup: AgentFormSetup;
  /** As it was when the form opened. */
  readonly #agent: AgentArchiveView | undefined;
  readonly #initial: AgentFormState;
  readonly #pictures: string[] = [];
  /** What the member has chosen, this time or last. */
  #choices: Choices = {};
  /** It is with the server, or the member wants none of it. */
  #settled = false;
  #disposed = false;

  constructor(setup: AgentFormSetup) {
    this.#setup = setup;
    this.#agent = setup.cell?.value;
    this.#initial = this.#agent ? stateOf(this.#agent) : newAgent;
    this.state = new ValueNotifier(this.#initial);
  }

  async start(): Promise<void> {
    await this.#restore();
    void this.#resumeUpload();
    await Promise.all([this.#checkModel(), !this.#agent && this.#loadDevices()]);
  }

  /** Who closes the form would lose what they have changed of an agent; a new one waits until next time. */
  get isAtStake(): boolean {
    if (!this.#agent) return false;
    return this.state.value.uploading || !isEmptyBody(agentPatchBody(this.#patchOf(this.#agent)));
  }

  enter(field: TypedField, text: string): void {
    this.#set({ [field]: text, serverError: undefined });
    if (this.state.value.name.trim()) this.#set({ lacksName: false });
    this.#setup.kept.keep(this.#keptId(field), text, this.#initial[field]);
  }

  /** Answers with what went wrong. The agent gets the picture with the rest of the form. */
  async uploadAvatar(file: Blob): Promise<string | undefined> {
    const { uploading, submitting } = this.state.value;
    if (uploading || submitting) return undefined;
    const { client, memberId: userId } = this.#setup;
    const answer = client.uploadFile({ file, name: 'avatar.png', userId });
    return this.#awaitPicture({ file, answer });
  }

  pickModel(row: ModelPickerRowVm, group: ModelPickerGroupVm): void {
    this.#set({ lacksModel: false, serverError: undefined });
    const { model, thinkingLevel: before } = this.state.value;
    if (row.ref === model?.modelRef) return;
    const { ref: modelRef, name: modelName, vendorId, thinkingCaps: caps } = row;
    const thinkingLevels = AgentThinkingLevels.supported(caps?.reasoning, caps?.levelMap);
    const thinkingLevel = caps ? AgentThinkingLevels.resolveLevel(before, thinkingLevels) : before;
    this.#choose({
      model: AgentModelView.of({
        modelRef,
        modelName,
        modelProvider: providerOf(row, group),
        vendorId,
        modelState: 'ok',
      }),
      thinkingLevels,
      thinkingLevel,
    });
    this.#set({
      thinkingNote:
        thinkingLevel === before
          ? undefined
          : AgentThinkingLevels.thinkSwitchedNote(before, thinkingLevel),
    });
  }

  pickThinking(thinkingLevel: string): void {
    this.#choose({ thinkingLevel });
    this.#set({ thinkingNote: undefined });
  }

  pickDevice(deviceId: string): void {
    this.#choose({ deviceId });
  }

  async submit(): Promise<void> {
    const { submitting, uploading, name } = this.state.value;
    if (submitting) return;
    const { cell } = this.#setup;
    if (uploading) this.#set({ serverError: undefined, waitsForAvatar: true });
    else if (!name.trim()) this.#set({ lacksName: true });
    else if (cell && this.#agent) await this.#change(cell, this.#agent);
    else await this.#create();
  }

  /** What was entered does not come back. */
  forget(): void {
    this.#settled = true;
    this.#setup.uploads.delete(this.#keptId('choices'));
    for (const part of [...typedFields, 'choices'] as const) {
      this.#setup.kept.forgetAll(this.#keptId(part));
    }
  }

  dispose(): void {
    this.#disposed = true;
    for (const picture of this.#pictures) URL.revokeObjectURL(picture);
    this.state.dispose();
  }

  async #create(): Promise<void> {
    const { name, prompt, devices = [], avatar, model, thinkingLevel, deviceId } = this.state.value;
    const { modelRef } = model ?? {};
    if (!modelRef) {
      this.#set({ lacksModel: true });
      return;
    }
    const agent = {
      name: name.trim(),
      prompt: prompt.trim(),
      modelRef,
      thinkingLevel,
      avatar,
      deviceId: devices.length > 1 ? deviceId : undefined,
    };
    // Should the page go before the answer comes, the next one sends the same: that is not made again.
    this.#choose({ deviceId });
    await this.#send(
      () => this.#setup.agents.make(agent),
      (created) => `Agent「${created.name}」已创建`,
      '创建没有完成，请稍后重试',
    );
  }

  async #change(cell: Pick<AgentArchiveCell, 'save'>, agent: AgentArchiveView): Promise<void> {
    const patch = this.#patchOf(agent);
    if (isEmptyBody(agentPatchBody(patch))) {
      this.forget();
      this.#setup.close();
      return;
    }
    await this.#send(
      () => cell.save(patch),
      () => '已保存',
      '保存没有完成，请稍后重试',
    );
  }

  #patchOf(agent: AgentArchiveView): AgentPatch {
    const { name, avatar, model, thinkingLevel } = this.state.value;
    const changed = <T>(next: T, before: T) => (next === before ? undefined : next);
    return {
      name: isOther(name, agent.name) ? name.trim() : undefined,
      avatar: changed(avatar, agent.avatar || undefined),
      modelRef: model && changed(model.modelRef, agent.model.modelRef),
      thinkingLevel: changed(thinkingLevel, agent.thinkingLevel),
    };
  }

  async #send(
    run: () => Promise<AgentArchiveView>,
    tell: (agent: AgentArchiveView) => string,
    otherwise: string,
  ): Promise<void> {
    this.#set({ submitting: true, serverError: undefined });
    try {
      const agent = await run();
      if (this.#setup.isSignedIn()) this.forget();
      // A notification may have led away from it.
      if (this.#disposed) return;
      this.#set({ submitting: false });
      this.#setup.close(tell(agent));
    } catch (error) {
      this.#set({ submitting: false, serverError: FailText.wordsOf(error) ?? otherwise });
    }
  }

  /** What the member entered last time and did not submit, or what nobody knows to have arrived. */
  async #restore(): Promise<void> {
    const { kept } = this.#setup;
    for (const field of typedFields) {
      const { text } = await kept.resume(this.#keptId(field), this.#initial[field]);
      if (this.state.value[field] === this.#initial[field]) this.#set({ [field]: text });
    }
    const { text } = await kept.resume(this.#keptId('choices'), this.#choicesBasis);
    if (text === this.#choicesBasis) return;
    this.#choices = { ...JSON.parse(text), ...this.#choices };
    this.#set(this.#choices);
  }

  /** The form can be closed and opened again before a picture has arrived. */
  async #resumeUpload(): Promise<void> {
    const upload = this.#setup.uploads.get(this.#keptId('choices'));
    const failure = upload && !this.#disposed && (await this.#awaitPicture(upload));
    if (failure) this.#set({ serverError: uploadFailed });
  }

  /** Answers with what went wrong. */
  async #awaitPicture({ file, answer }: PictureUpload): Promise<string | undefined> {
    const upload = { file, answer };
    const { uploads } = this.#setup;
    const id = this.#keptId('choices');
    uploads.set(id, upload);
    // Not once the form was sent or given up, or opened anew, nor after a sign-out.
    const isAwaited = () => uploads.get(id) === upload;
    const { chosenPicture: before } = this.state.value;
    const chosenPicture = URL.createObjectURL(file);
    this.#pictures.push(chosenPicture);
    this.#set({ chosenPicture, uploading: true, serverError: undefined });
    try {
      const { url: avatar } = await answer;
      if (!isAwaited()) return undefined;
      uploads.delete(id);
      this.#set({ uploading: false, waitsForAvatar: false });
      this.#choose({ avatar });
      return undefined;
    } catch (error) {
      // Who has closed the form is told when it is open again.
      if (!isAwaited() || this.#disposed) return undefined;
      uploads.delete(id);
      this.#set({ chosenPicture: before, uploading: false, waitsForAvatar: false });
      return error instanceof KelvoApiError ? FailText.reason(error) : uploadFailed;
    }
  }

  /** One that was chosen last time may be gone by now. */
  async #checkModel(): Promise<void> {
    const { model } = this.#choices;
    if (!model) return;
    const { client } = this.#setup;
    const offered = await Promise.all([
      client.listPlatformModels(),
      client.listProviders(),
      client.listMySharedModels(),
    ]).catch(() => undefined);
    if (!offered || this.state.value.model !== model) return;
    const rows = ModelPickerGroups.build(...offered).flatMap((group) => group.rows);
    if (rows.some(({ ref }) => ref === model.modelRef)) return;
    const { model: before, thinkingLevels } = this.#initial;
    const { thinkingLevel: chosen } = this.state.value;
    const thinkingLevel = AgentThinkingLevels.resolveLevel(chosen, thinkingLevels);
    this.#choose({ model: before, thinkingLevels, thinkingLevel });
    this.#set({ modelGone: true });
  }

  /** Without an answer, the server chooses. */
  async #loadDevices(): Promise<void> {
    const all = await this.#setup.client.listDevices().catch(() => undefined);
    const devices = all?.filter(({ online }) => online);
    if (!devices) return;
    const [latest] = devices.toSorted((a, b) => b.lastSeenAt - a.lastSeenAt);
    const last = devices.find(({ deviceId }) => deviceId === this.state.value.deviceId);
    this.#set({ devices, deviceId: (last ?? latest)?.deviceId });
  }

  /** It waits as what is typed does. */
  #choose(choices: Choices): void {
    this.#set(choices);
    if (this.#settled || !this.#setup.isSignedIn()) return;
    this.#choices = { ...this.#choices, ...choices };
    const text = JSON.stringify(this.#choices);
    this.#setup.kept.keep(this.#keptId('choices'), text, this.#choicesBasis);
  }

  /** What the agent had before the member chose something else. */
  get #choicesBasis(): string {
    const { avatar, model, thinkingLevel } = this.#initial;
    return JSON.stringify([avatar, model?.modelRef, thinkingLevel]);
  }

  /** Not the one under which the page for an agent's prompt keeps what is typed there. */
  #keptId(part: TypedField | 'choices'): string {
    return `agentForm.${this.#agent?.id ?? 'new'}.${part}`;
  }

  #set(changes: Partial<AgentFormState>): void {
    if (!this.#disposed) this.state.value = { ...this.state.value, ...changes };
  }
}

function stateOf(agent: AgentArchiveView): AgentFormState {
  const { name, avatar, thinkingLevel, model } = agent;
  const thinkingLevels = supportedThinkingLevels(agent);
  // The host of some agents sees to their model: there is none to choose again.
  const hasModel = model.modelState === 'ok' || selfManaged(model);
  return {
    ...newAgent,
    name,
    avatar: avatar || undefined,
    model: hasModel ? model : undefined,
    modelGone: !hasModel && model.modelState === 'missing',
    thinkingLevel,
    thinkingLevels,
    thinkingNote: AgentThinkingLevels.runsAsNote(thinkingLevel, thinkingLevels),
  };
}

/** Who offers the model, as the agent's record will say it. */
function providerOf({ subtitle }: ModelPickerRowVm, { kind, badge }: ModelPickerGroupVm): string {
  if (kind === 'official') return '启屿官方';
  return kind === 'corp' ? (badge ?? '企业共享') : subtitle;
}
