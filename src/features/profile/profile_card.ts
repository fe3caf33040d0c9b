import * as FailText from '../../core/fail_text';
import { KelvoApiError } from '../../core/kelvo_api_error';
import { ValueNotifier } from '../../core/notifier';
import type { EditedText } from '../../data/edited_text';
import * as MotionTokens from '../../motion/motion_tokens';
import type { PageEntry } from '../../motion/pages/page_stack';
import type { AgentModelView } from '../../protocol/model';
import type { KelvoOverlays } from '../../widgets/overlays/kelvo_overlays';
import type { KelvoToast } from '../../widgets/overlays/kelvo_toast';
import type { ModelPickerRequest, PickedModel } from '../models/open';
import { displayNameOf, type ProfileController, type ProfileHumanData } from './profile_controller';

/** The screen that the card was opened from, where some of its actions end. */
export interface ProfileOpener {
  isShown(): boolean;
  /** Whether the member who opened it still is. */
  isSignedIn(): boolean;
  isInSight(): boolean;
  openChat(chat: { channelId: string; title: string }): void;
  openArchive(agentId: string): void;
}

interface ProfileCardSetup {
  readonly controller: ProfileController;
  readonly opener: ProfileOpener;
  /** Stands beside what was tapped. */
  readonly popover: boolean;
  readonly overlays: Pick<KelvoOverlays, 'confirmDanger'>;
  readonly toast: Pick<KelvoToast, 'show'>;
  readonly contacts: { openDm(userId: string): Promise<string> };
  readonly channels: { clearMentioned(channelId: string): void };
}

/** So long the card's changed words take their time after a new remark. */
const renamedTime = 1000;
/** The model changes on the card once the picker has gone. */
const modelSwapDelay = 370;

/** One open profile card, and what the member does on it. Each action runs once at a time. */
export class ProfileCard {
  readonly controller: ProfileController;
  readonly popover: boolean;
  /** The page on which the member writes the remark is open. */
  readonly remarkOpen = new ValueNotifier(false);
  /** The remark has just been stored. */
  readonly justRenamed = new ValueNotifier(false);
  /** A further sheet lies over the card. */
  readonly behind = new ValueNotifier(false);
  readonly adding = new ValueNotifier(false);
  readonly removing = new ValueNotifier(false);
  readonly saving = new ValueNotifier(false);
  readonly #setup: ProfileCardSetup;
  #renamedTimer?: ReturnType<typeof setTimeout>;
  #closed = false;

  constructor(setup: ProfileCardSetup) {
    this.#setup = setup;
    this.controller = setup.controller;
    this.popover = setup.popover;
  }

  back(): void {
    if (this.remarkOpen.value) this.remarkOpen.value = false;
    else void this.controller.back();
  }

  async saveRemark(edit: EditedText): Promise<void> {
    if (this.saving.value) return;
    if (!edit.dirty.value) return this.back();
    await this.#run(this.saving, '设置备注失败', async () => {
      await edit.save(edit.text.value.trim(), (remark) => this.controller.setRemark(remark));
      if (this.#closed) return;
      this.justRenamed.value = true;
      this.remarkOpen.value = false;
      clearTimeout(this.#renamedTimer);
      this.#renamedTimer = setTimeout(() => {
        this.justRenamed.value = false;
      }, renamedTime);
    });
  }

  async addFriend(): Promise<void> {
    if (this.controller.view.value.reqSent) return;
    await this.#run(this.adding, '申请失败', async () => {
      const accepted = await this.controller.addFriend();
      if (accepted && !this.#closed) this.#tell('你们已互为好友');
    });
  }

  async removeFriend(data: ProfileHumanData, page: PageEntry): Promise<void> {
    const { overlays, opener } = this.#setup;
    const confirmed = await overlays.confirmDanger({
      title: `删除好友「${displayNameOf(data)}」？`,
      message: '对方会从你的通讯录里移除，聊天记录保留。',
      confirmLabel: '删除',
    });
    if (!confirmed || this.#closed) return;
    await this.#run(this.removing, '删除失败，请稍后重试', async () => {
      await this.controller.removeFriend();
      if (this.#closed) return;
      page.pop();
      await page.gone;
      await wait(MotionTokens.base);
      if (opener.isShown()) this.#tell('已删除好友');
    });
  }

  /** Closes the card and opens the direct chat with its subject. */
  async openDm(title: string, page: PageEntry): Promise<void> {
    const { contacts, channels, opener } = this.#setup;
    const { subjectId } = this.controller.view.value;
    page.pop();
    try {
      const channelId = await contacts.openDm(subjectId);
      if (!opener.isInSight()) return;
      channels.clearMentioned(channelId);
      opener.openChat({ channelId, title });
    } catch (error) {
      if (opener.isShown()) this.#tellFailure(error, '发起私聊失败，请稍后重试');
    }
  }

  /** `pickModel` is the choice that `useModelPicker` gives; `anchor` the tapped row, on tablets. */
  async switchModel(
    agent: AgentModelView,
    pickModel: (request: ModelPickerRequest) => Promise<PickedModel | undefined>,
    anchor: DOMRect | undefined,
  ): Promise<void> {
    const { id: agentId } = agent;
    if (!agentId || this.behind.value) return;
    this.behind.value = true;
    try {
      const picked = await pickModel({ agentId, current: agent, anchor });
      this.behind.value = false;
      if (!picked) return;
      await wait(modelSwapDelay);
      if (this.#closed) return;
      this.controller.applyModelUpdate(picked.agent);
      this.#tell(`已切换到 ${picked.agent.modelName ?? picked.name}，立即生效`);
    } catch {
      // The code of the picker could not be loaded.
      this.behind.value = false;
      if (!this.#closed) this.#tellFailure(KelvoApiError.noReply(), '');
    }
  }

  /** Closes the card and opens all that there is to know about the agent. */
  async openArchive(page: PageEntry): Promise<void> {
    const { opener, popover } = this.#setup;
    const { subjectId } = this.controller.view.value;
    page.pop();
    if (!popover) await wait(MotionTokens.base);
    if (opener.isInSight()) opener.openArchive(subjectId);
  }

  /** The card has been closed: what is still on its way no longer concerns it. */
  dispose(): void {
    this.#closed = true;
    clearTimeout(this.#renamedTimer);
    this.controller.dispose();
  }

  async #run(
    busy: ValueNotifier<boolean>,
    fallback: string,
    action: () => Promise<void>,
  ): Promise<void> {
    if (busy.value) return;
    busy.value = true;
    try {
      await action();
    } catch (error) {
      if (!this.#closed) this.#tellFailure(error, fallback);
      // The server's words alone would not say what they are about.
      else if (this.#setup.opener.isSignedIn()) this.#tellFailure(undefined, fallback);
    } finally {
      busy.value = false;
    }
  }

  #tell(text: string): void {
    this.#setup.toast.show('check', text);
  }

  #tellFailure(error: unknown, fallback: string): void {
    const text = FailText.wordsOf(error) ?? fallback;
    this.#setup.toast.show('alert', text, { failed: true });
  }
}

function wait(ms: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, ms));
}
