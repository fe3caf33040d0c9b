import * as FailText from '../../../core/fail_text';
import { type Unsubscribe, ValueNotifier } from '../../../core/notifier';
import { EditedText } from '../../../data/edited_text';
import { isOther, type KeptEdits } from '../../../data/kept_edits';
import { type AgentArchiveView, isOwnedBy } from '../../../protocol/agent_archive';
import type { AgentArchiveCell } from '../archive/agent_archive_cell';

/** `denied`: the agent is somebody else's. */
export type AgentPromptPhase = 'loading' | 'ready' | 'denied' | 'failed';
export type AgentPromptMode = 'preview' | 'edit';
/** `saved` lasts for a moment. */
export type AgentPromptSave = 'idle' | 'saving' | 'saved';

interface AgentPromptSetup {
  /** The signed-in member. */
  readonly memberId: string;
  readonly cell: AgentArchiveCell;
  readonly kept: KeptEdits;
}

const failText = '保存没有完成，请稍后重试';
const savedTime = 1600;
const nothingTime = 2400;

/** What an agent is told to be, for its owner to read and to rewrite. What is not saved outlives the page. */
export class AgentPromptController {
  readonly phase = new ValueNotifier<AgentPromptPhase>('loading');
  /** The agent as it was last read or saved; there once the phase is `ready`. */
  readonly agent = new ValueNotifier<AgentArchiveView | undefined>(undefined);
  readonly mode = new ValueNotifier<AgentPromptMode>('preview');
  readonly edit: EditedText;
  readonly save = new ValueNotifier<AgentPromptSave>('idle');
  /** The member has just tried to save what is saved. */
  readonly nothingToSave = new ValueNotifier(false);
  /** The preview has come back by itself, after a save. */
  readonly cameBack = new ValueNotifier(false);
  readonly #setup: AgentPromptSetup;
  readonly #stopFollowing: Unsubscribe;
  #loads = 0;
  #savedTimer: ReturnType<typeof setTimeout> | undefined;
  #nothingTimer: ReturnType<typeof setTimeout> | undefined;
  #typedSinceSave = false;
  #isLeft = false;

  constructor(setup: AgentPromptSetup) {
    this.#setup = setup;
    const { value: known } = setup.cell;
    this.edit = new EditedText(`agent.${setup.cell.agentId}.prompt`, '', setup.kept);
    this.edit.text.listen(() => this.#onText());
    this.edit.arrived.listen(() => this.#onSaved());
    if (known && isOwnedBy(known, setup.memberId)) this.#adopt(known);
    this.#stopFollowing = setup.cell.listen((agent) => agent && this.#follow(agent));
  }

  async start(): Promise<void> {
    if (this.phase.value === 'ready') await this.#restore();
    else await this.load();
  }

  /** Also after a failure, which stays on screen meanwhile. */
  async load(): Promise<void> {
    const { memberId, cell } = this.#setup;
    this.#loads += 1;
    const load = this.#loads;
    const agent = await cell.read().catch(() => undefined);
    if (load !== this.#loads) return;
    if (!agent) {
      this.phase.value = 'failed';
    } else if (!isOwnedBy(agent, memberId)) {
      this.phase.value = 'denied';
    } else {
      this.#adopt(agent);
      await this.#restore();
    }
  }

  switchMode(mode: AgentPromptMode): void {
    if (this.phase.value !== 'ready') return;
    this.cameBack.value = false;
    this.mode.value = mode;
  }

  /**
   * Answers with what went wrong. What was saved elsewhere is not replaced before the member has been offered it. It goes
   * on when the page is left.
   */
  async commit(): Promise<string | undefined> {
    if (this.phase.value !== 'ready' || this.save.value !== 'idle') return undefined;
    this.#hideNothing();
    const { text, saved, dirty } = this.edit;
    if (!dirty.value) {
      this.nothingToSave.value = true;
      this.#nothingTimer = setTimeout(() => this.#hideNothing(), nothingTime);
      return undefined;
    }
    const { cell } = this.#setup;
    const [written, seen] = [text.value, saved.value];
    this.save.value = 'saving';
    try {
      // The server sends no news of a prompt.
      const { prompt } = await cell.read();
      const isUnseen = isOther(prompt, seen) && isOther(prompt, written);
      // Thrown away meanwhile, or saved by an earlier try whose answer was lost.
      const isSettled = text.value !== written || this.save.value !== 'saving';
      // Who has left can't be offered it.
      if (isUnseen && this.#isLeft) return failText;
      if (isUnseen || isSettled) return undefined;
      await this.edit.save(written.trim(), (prompt) => cell.save({ prompt }));
      return undefined;
    } catch (error) {
      return FailText.apiMessage(error) ?? failText;
    } finally {
      if (this.save.value === 'saving') this.save.value = 'idle';
    }
  }

  /** Goes back to what is saved. */
  discard(): void {
    this.edit.discard();
    this.mode.value = this.#restingMode;
  }

  dispose(): void {
    this.#isLeft = true;
    this.#stopFollowing();
    this.#loads += 1;
    clearTimeout(this.#savedTimer);
    clearTimeout(this.#nothingTimer);
    const { phase, agent, mode, edit, save, nothingToSave, cameBack } = this;
    for (const owned of [phase, agent, mode, edit, save, nothingToSave, cameBack]) {
      owned.dispose();
    }
  }

  #adopt(agent: AgentArchiveView): void {
    this.agent.value = agent;
    this.edit.follow(agent.prompt);
    this.mode.value = this.#restingMode;
    this.phase.value = 'ready';
  }

  #follow(agent: AgentArchiveView): void {
    if (this.phase.value !== 'ready') return;
    this.agent.value = agent;
    this.edit.follow(agent.prompt);
  }

  async #restore(): Promise<void> {
    await this.edit.resume();
    if (this.edit.dirty.value || this.edit.other.value !== undefined) this.mode.value = 'edit';
  }

  /** An agent without a prompt waits for one. */
  get #restingMode(): AgentPromptMode {
    return this.edit.saved.value.trim() ? 'preview' : 'edit';
  }

  #onText(): void {
    this.#hideNothing();
    this.#typedSinceSave = true;
  }

  #onSaved(): void {
    this.#typedSinceSave = false;
    this.save.value = 'saved';
    clearTimeout(this.#savedTimer);
    this.#savedTimer = setTimeout(() => this.#goOn(), savedTime);
  }

  /** The member has seen that the text is saved. */
  #goOn(): void {
    this.save.value = 'idle';
    if (this.#typedSinceSave) return;
    this.cameBack.value = true;
    this.mode.value = this.#restingMode;
  }

  #hideNothing(): void {
    clearTimeout(this.#nothingTimer);
    this.nothingToSave.value = false;
  }
}
