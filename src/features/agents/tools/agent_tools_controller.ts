import { apiMessage } from '../../../core/fail_text';
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { ValueNotifier } from '../../../core/notifier';
import { type AgentArchiveView, toolSelfManaged } from '../../../protocol/agent_archive';
import type { AgentArchiveCell } from '../archive/agent_archive_cell';
import { type ArchiveOutcome, done } from '../archive/archive_outcome';
import { PendingChange } from '../archive/pending_change';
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

interface ToolsChange {
  readonly enabled: ReadonlySet<string>;
  /** What happens to single tools. */
  readonly notes: ReadonlyMap<string, string>;
}

/** Which tools an agent may use. Each switch is saved at once, one at a time; it turns back when that fails. */
export class AgentToolsController {
  /** Why there is no agent yet. `offline`: no answer came. */
  readonly missing = new ValueNotifier<'loading' | 'failed' | 'offline'>('loading');
  readonly change = new PendingChange<ToolsChange>();
  readonly #setup: ToolsSetup;
  #confirming = false;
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
    if (!agent || toolSelfManaged(agent) || this.#confirming || this.change.running) return;
    const enabled = enabledTools(agent);
    if (enabled.has(group.id)) return this.#save(group, false);
    if (isLocked(group, enabled)) return done(requiresText(group));
    if (group.warning && !(await this.#confirm(group))) return;
    return this.#save(group, true);
  }

  dispose(): void {
    this.#disposed = true;
    this.missing.dispose();
    this.change.dispose();
  }

  async #confirm(group: AgentToolGroup): Promise<boolean> {
    this.#confirming = true;
    const agreed = await this.#setup.confirm(group);
    this.#confirming = false;
    return agreed && !this.#disposed;
  }

  async #save(group: AgentToolGroup, on: boolean): Promise<ArchiveOutcome | undefined> {
    const { cell } = this.#setup;
    const { id, label } = group;
    const { allowedTools: before = defaultTools } = cell.value ?? {};
    const dependants = on ? [] : dependantsOf(group, new Set(before));
    const off = on ? [] : [id, ...dependants.map((dependant) => dependant.id)];
    // The rest stays as it is, also tools that only a newer version knows.
    const switched = (tools: readonly string[]) =>
      on ? [...new Set([...tools, id])] : tools.filter((tool) => !off.includes(tool));
    const notes = new Map(on ? [[id, '正在开启…']] : off.map((tool) => [tool, '正在关闭…']));
    try {
      await this.change.run({ enabled: new Set(switched(before)), notes }, async () => {
        // The server takes the whole list: what was forbidden on another device must not be allowed again.
        const { allowedTools: now = defaultTools } = await cell.read();
        await cell.save({ allowedTools: switched(now) });
      });
    } catch (error) {
      return { message: apiMessage(error) ?? '没能保存，请稍后重试', failed: true };
    }
    if (on) return done(`已开启「${label}」`);
    const also = dependants.map((dependant) => `「${dependant.label}」`).join('');
    return done(`已关闭「${label}」${also && `，${also}已一并关闭`}`);
  }
}

export function enabledTools({ allowedTools = defaultTools }: AgentArchiveView) {
  return new Set(allowedTools);
}
