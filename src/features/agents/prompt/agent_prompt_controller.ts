import * as FailText from '../../../core/fail_text';
import { ValueNotifier } from '../../../core/notifier';
import type { KeptEdits } from '../../../data/kept_edits';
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
  readonly kept: Pick<KeptEdits, 'of' | 'keep' | 'forget'>;
}

const savedTime = 1600;
const nothingTime = 2400;

/** What an agent is told to be, for its owner to read and to rewrite. What is not saved outlives the page. */
export class AgentPromptController {
  readonly phase = new ValueNotifier<AgentPromptPhase>('loading');
  /** The agent as it was last read or saved; there once the phase is `ready`. */
  readonly agent = new ValueNotifier<AgentArchiveView | undefined>(undefined);
  readonly mode = new ValueNotifier<AgentPromptMode>('preview');
  /** What stands in the editor. */
  readonly text = new ValueNotifier('');
  /** It is not what is saved. */
  readonly dirty = new ValueNotifier(false);
  readonly save = new ValueNotifier<AgentPromptSave>('idle');
  /** The member has just tried to save what is saved. */
  readonly nothingToSave = new ValueNotifier(false);
  /** The preview has come back by itself, after a save. */
  readonly cameBack = new ValueNotifier(false);
  readonly #setup: AgentPromptSetup;
  readonly #keptId: string;
  #loads = 0;
  #savedTimer: ReturnType<typeof setTimeout> | undefined;
  #nothingTimer: ReturnType<typeof setTimeout> | undefined;
  #typedSinceSave = false;
  #disposed = false;

  constructor(setup: AgentPromptSetup) {
    this.#setup = setup;
    this.#keptId = `agent.${setup.cell.agentId}.prompt`;
    const { value: known } = setup.cell;
    if (known && isOwnedBy(known, setup.memberId)) this.#adopt(known);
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

  write(text: string): void {
    this.text.value = text;
    this.#hideNothing();
    this.#typedSinceSave = true;
    this.#compare();
    if (this.dirty.value) this.#setup.kept.keep(this.#keptId, text);
    else this.#setup.kept.forget(this.#keptId);
  }

  /** Answers with what went wrong. */
  async commit(): Promise<string | undefined> {
    if (this.phase.value !== 'ready' || this.save.value !== 'idle') return undefined;
    this.#hideNothing();
    if (!this.dirty.value) {
      this.nothingToSave.value = true;
      this.#nothingTimer = setTimeout(() => this.#hideNothing(), nothingTime);
      return undefined;
    }
    const { cell, kept } = this.#setup;
    this.save.value = 'saving';
    try {
      const agent = await cell.save({ prompt: this.text.value.trim() });
      if (this.#disposed) return undefined;
      kept.forget(this.#keptId);
      this.#take(agent);
      this.#typedSinceSave = false;
      this.save.value = 'saved';
      this.#savedTimer = setTimeout(() => this.#goOn(), savedTime);
      return undefined;
    } catch (error) {
      this.save.value = 'idle';
      return FailText.apiMessage(error) ?? '保存没有完成，请稍后重试';
    }
  }

  /** Goes back to what is saved. */
  discard(): void {
    const { value: agent } = this.agent;
    if (!agent) return;
    this.#hideNothing();
    this.#setup.kept.forget(this.#keptId);
    this.#adopt(agent);
  }

  dispose(): void {
    this.#disposed = true;
    this.#loads += 1;
    clearTimeout(this.#savedTimer);
    clearTimeout(this.#nothingTimer);
    const { phase, agent, mode, text, dirty, save, nothingToSave, cameBack } = this;
    for (const owned of [phase, agent, mode, text, dirty, save, nothingToSave, cameBack]) {
      owned.dispose();
    }
  }

  #adopt(agent: AgentArchiveView): void {
    this.#take(agent);
    this.mode.value = this.#restingMode;
    this.phase.value = 'ready';
  }

  #take(agent: AgentArchiveView): void {
    this.agent.value = agent;
    this.text.value = agent.prompt;
    this.#compare();
  }

  /** What the member wrote last time and did not save. */
  async #restore(): Promise<void> {
    const { kept } = this.#setup;
    const text = await kept.of(this.#keptId);
    if (text === undefined || this.dirty.value || this.#disposed) return;
    this.text.value = text;
    this.#compare();
    if (this.dirty.value) this.mode.value = 'edit';
    // It did reach the server last time, though the answer was lost.
    else kept.forget(this.#keptId);
  }

  /** An agent without a prompt waits for one. */
  get #restingMode(): AgentPromptMode {
    return this.agent.value?.prompt.trim() ? 'preview' : 'edit';
  }

  #compare(): void {
    this.dirty.value = this.text.value.trim() !== this.agent.value?.prompt.trim();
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
