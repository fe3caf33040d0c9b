import * as FailText from '../../../core/fail_text';
import { type Unsubscribe, ValueNotifier } from '../../../core/notifier';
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
  readonly kept: Pick<KeptEdits, 'resume' | 'keep' | 'putAside' | 'forget' | 'forgetAll'>;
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
  /** What the member can have in the editor instead: an old edit, or what is saved. */
  readonly other = new ValueNotifier<string | undefined>(undefined);
  readonly save = new ValueNotifier<AgentPromptSave>('idle');
  /** The member has just tried to save what is saved. */
  readonly nothingToSave = new ValueNotifier(false);
  /** The preview has come back by itself, after a save. */
  readonly cameBack = new ValueNotifier(false);
  readonly #setup: AgentPromptSetup;
  readonly #keptId: string;
  readonly #stopFollowing: Unsubscribe;
  /** What of the saved prompt the member has had in the editor. */
  #seen = '';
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

  write(text: string): void {
    this.text.value = text;
    this.#hideNothing();
    this.#typedSinceSave = true;
    this.#compare();
    this.#setup.kept.keep(this.#keptId, text, this.#seen);
  }

  /** Goes on with the other version; the one that stood in the editor is kept in its place. */
  swap(): void {
    const { value: other } = this.other;
    if (other === undefined || this.save.value !== 'idle') return;
    const { value: text } = this.text;
    this.#setup.kept.putAside(this.#keptId, text, this.#saved);
    this.other.value = text;
    this.#seen = this.#saved;
    this.write(other);
  }

  /** Answers with what went wrong. What was saved elsewhere is not replaced before the member has been offered it. */
  async commit(): Promise<string | undefined> {
    if (this.phase.value !== 'ready' || this.save.value !== 'idle') return undefined;
    this.#hideNothing();
    if (!this.dirty.value) {
      this.nothingToSave.value = true;
      this.#nothingTimer = setTimeout(() => this.#hideNothing(), nothingTime);
      return undefined;
    }
    const { cell, kept } = this.#setup;
    const { value: text } = this.text;
    const before = this.#saved;
    this.save.value = 'saving';
    try {
      // The server sends no news of a prompt.
      await cell.read();
      const isUnseen = this.dirty.value && isOther(this.#saved, before);
      const isDiscarded = this.text.value !== text;
      if (isUnseen || isDiscarded || this.#disposed) {
        this.save.value = 'idle';
        return undefined;
      }
      const agent = await cell.save({ prompt: text.trim() });
      if (this.#disposed) return undefined;
      kept.forgetAll(this.#keptId);
      this.other.value = undefined;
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
    this.#dropSameOther();
  }

  dispose(): void {
    this.#disposed = true;
    this.#stopFollowing();
    this.#loads += 1;
    clearTimeout(this.#savedTimer);
    clearTimeout(this.#nothingTimer);
    const { phase, agent, mode, text, dirty, other, save, nothingToSave, cameBack } = this;
    for (const owned of [phase, agent, mode, text, dirty, other, save, nothingToSave, cameBack]) {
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
    this.#seen = agent.prompt;
    this.#compare();
  }

  /** A new prompt comes into an untouched editor, and beside what was written. */
  #follow(agent: AgentArchiveView): void {
    if (this.phase.value !== 'ready') return;
    const { prompt } = agent;
    const isNews = isOther(prompt, this.#saved);
    this.agent.value = agent;
    if (!isNews) return;
    if (this.dirty.value && isOther(prompt, this.text.value)) {
      this.other.value = prompt;
      return;
    }
    if (!this.dirty.value) this.text.value = prompt;
    this.#seen = prompt;
    this.#dropSameOther();
    this.#compare();
  }

  /** There is no use in offering what is saved, and in the editor. */
  #dropSameOther(): void {
    const { value: other } = this.other;
    if (other !== undefined && !isOther(other, this.#saved)) this.other.value = undefined;
  }

  /** Goes on with what the member wrote last time and did not save, or offers it beside what was saved since. */
  async #restore(): Promise<void> {
    const saved = this.#saved;
    const { text, aside } = await this.#setup.kept.resume(this.#keptId, saved);
    if (this.dirty.value || this.#disposed) return;
    if (saved !== this.#saved) return this.#restore();
    this.text.value = text;
    this.other.value = aside;
    this.#compare();
    if (this.dirty.value || aside !== undefined) this.mode.value = 'edit';
  }

  /** An agent without a prompt waits for one. */
  get #restingMode(): AgentPromptMode {
    return this.#saved.trim() ? 'preview' : 'edit';
  }

  #compare(): void {
    this.dirty.value = isOther(this.text.value, this.#saved);
  }

  get #saved(): string {
    return this.agent.value?.prompt ?? '';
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
