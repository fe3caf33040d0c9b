import { apiMessage } from '../../../core/fail_text';
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { ValueNotifier } from '../../../core/notifier';
import { nowMs } from '../../../core/time_stamp_util';
import { BusyGrace } from '../../../motion/busy_grace';
import { toolSelfManaged } from '../../../protocol/agent_archive';
import { plainTime } from '../../../widgets/overlays/kelvo_toast';
import type { AgentArchiveCell } from '../archive/agent_archive_cell';
import { type ArchiveOutcome, done } from '../archive/archive_outcome';
import {
  type AgentToolGroup,
  defaultTools,
  dependantsOf,
  isLocked,
  requiresText,
} from './agent_tool_groups';

interface ToolsSetup {
  readonly cell: AgentArchiveCell;
  /** Asks the member whether they want to allow it in spite of its warning. */
  readonly confirm: (group: AgentToolGroup) => Promise<boolean>;
}

/** What the member has switched, until the server has answered. */
export interface ToolChange {
  readonly on: boolean;
  /** The tool, and those that go off with it. */
  readonly ids: readonly string[];
}

/** Which tools an agent may use. Each switch is saved at once, one after another; it turns back when that fails. */
export class AgentToolsController {
  /** Why there is no agent yet. `offline`: no answer came. */
  readonly missing = new ValueNotifier<'loading' | 'failed' | 'offline'>('loading');
  readonly changes = new ValueNotifier<readonly ToolChange[]>([]);
  /** They take long enough to be told. */
  readonly slow = new BusyGrace();
  readonly #setup: ToolsSetup;
  #lastSave: Promise<unknown> = Promise.resolve();
  #confirming = false;
  /** The switch that failed last. */
  #failed: { readonly id: string; readonly at: number } | undefined;
  #disposed = false;

  constructor(setup: ToolsSetup) {
    this.#setup = setup;
  }

  /** When the agent is not known yet; again after a failure, which stays on screen meanwhile. */
  async load(): Promise<void> {
    const { cell } = this.#setup;
    if (cell.value) return;
    try {
      await cell.read();
    } catch (error) {
      const answered = error instanceof KelvoApiError && error.status !== 0;
      this.missing.value = answered ? 'failed' : 'offline';
    }
  }

  /** Undefined when there is nothing to tell. */
  async toggle(group: AgentToolGroup): Promise<ArchiveOutcome | undefined> {
    const { value: agent } = this.#setup.cell;
    if (!agent || toolSelfManaged(agent) || this.#confirming) return;
    const enabled = this.#enabled;
    if (enabled.has(group.id)) return this.#save(group, false);
    if (isLocked(group, enabled)) return done(requiresText(group));
    if (group.warning && !(await this.#confirm(group))) return;
    return this.#save(group, true);
  }

  dispose(): void {
    this.#disposed = true;
    this.missing.dispose();
    this.changes.dispose();
    this.slow.dispose();
  }

  get #enabled(): ReadonlySet<string> {
    return enabledTools(this.#setup.cell.value ?? {}, this.changes.value);
  }

  async #confirm(group: AgentToolGroup): Promise<boolean> {
    this.#confirming = true;
    const agreed = await this.#setup.confirm(group);
    this.#confirming = false;
    return agreed && !this.#disposed;
  }

  async #save(group: AgentToolGroup, on: boolean): Promise<ArchiveOutcome | undefined> {
    const { id, label } = group;
    const dependants = on ? [] : dependantsOf(group, this.#enabled);
    const change = { on, ids: [id, ...dependants.map((dependant) => dependant.id)] };
    this.changes.value = [...this.changes.value, change];
    this.slow.start();
    const saving = this.#lastSave.then(() => this.#send(change));
    this.#lastSave = saving.catch(() => {});
    try {
      await saving;
    } catch (error) {
      this.#failed = { id, at: nowMs() };
      return { message: apiMessage(error) ?? '没能保存，请稍后重试', failed: true };
    } finally {
      this.changes.value = this.changes.value.filter((other) => other !== change);
      if (this.changes.value.length === 0) this.slow.stop();
    }
    // It would take the place of another one's failure before that is read.
    const failed = this.#failed;
    if (failed && failed.id !== id && nowMs() - failed.at < plainTime) return undefined;
    if (on) return done(`已开启「${label}」`);
    const also = dependants.map((dependant) => `「${dependant.label}」`).join('');
    return done(`已关闭「${label}」${also && `，${also}已一并关闭`}`);
  }

  /** The server takes the whole list: what was forbidden on another device must not be allowed again. */
  async #send(change: ToolChange): Promise<void> {
    const { cell } = this.#setup;
    const { allowedTools = defaultTools } = await cell.read();
    await cell.save({ allowedTools: changed(allowedTools, change) });
  }
}

/** As the member sees them, with what is still on its way. */
export function enabledTools(
  { allowedTools = defaultTools }: { readonly allowedTools?: readonly string[] },
  changes: readonly ToolChange[],
): ReadonlySet<string> {
  return new Set(changes.reduce(changed, allowedTools));
}

/** The rest stays as it is, also tools that only a newer version knows. */
function changed(tools: readonly string[], { on, ids }: ToolChange): readonly string[] {
  return on ? [...new Set([...tools, ...ids])] : tools.filter((tool) => !ids.includes(tool));
}
