/*
 * Turns a stream of session events into list rows and keeps at most 200 steps and tools. `append`
 * makes room first, then `#fold` sends the event by its type to a turn, a tool or a step. The map
 * `#rows` holds the rows in list order, and `#publish` copies its keys to `rowKeys`; a change
 * within a row goes to that row's notifier instead. `#turn` and `#running` hold what is still
 * open, and `endWork` closes both.
 */
import { Emitter, type ValueListenable, ValueNotifier } from '../../../core/notifier';
import { sameValue } from '../../../core/same_value';
import { stripMarkdown } from '../../../core/strip_markdown';
import { nowMs } from '../../../core/time_stamp_util';
import type { WorkSessionEvent } from '../../../protocol/work_session';
import {
  artifactRowOf,
  endedTool,
  isPicture,
  runningText,
  startedTool,
  stepRowOf,
  toolOutcome,
  toolRowOf,
} from './event_rows';
import type { ObserveRowVm, ObserveTurnStatus } from './observe_rows';

/** Steps and tools; headers, files and notices don't count. */
const mostSteps = 200;

interface Turn {
  readonly headerKey: string;
  /** Of its rows, the header's first. */
  readonly keys: Set<string>;
  /**
   * Counted when the turn begins, even if the header can't show it yet.
   */
  readonly number: number;
}

/**
 * Spread over the header row as it is, so the field names must match those of
 * `ObserveTurnHeaderVm`.
 */
interface TurnEnd {
  readonly status: ObserveTurnStatus;
  readonly statusText: string;
}

const goodEnd: TurnEnd = { status: 'ok', statusText: '完成' };
const unknownEnd: TurnEnd = { status: 'unknown', statusText: '结果未知' };

/**
 * Two clocks, because the host's may differ from ours: `eventTs` is set against the stamp of the
 * end event, `startedAt` against `#now` while the tool runs.
 */
interface RunningTool {
  readonly rowKey: string;
  readonly name: string;
  /** By the clock of the agent's host. */
  readonly eventTs: number;
  /** By ours. */
  readonly startedAt: number;
}

/**
 * Folds the events of an agent's work session into the rows of a list: turns with their steps, tools and files. Each
 * row has a notifier of its own, so that a tool that runs renders one row a second.
 */
export class WorkObserveReducer {
  /** In the order of the list. A key never comes back for another row. */
  readonly rowKeys = new ValueNotifier<readonly string[]>([]);
  /** An event or a notice was taken in. */
  readonly appended = new Emitter();
  readonly #now: () => number;
  readonly #rows = new Map<string, ValueNotifier<ObserveRowVm>>();
  /**
   * Notices are not in here, so they outlive the turns around them.
   */
  readonly #turnOf = new Map<string, Turn>();
  #turn: Turn | undefined;
  /** The oldest first. */
  #running: RunningTool[] = [];
  #ticker: ReturnType<typeof setInterval> | undefined;
  /**
   * Must match the number of step and tool rows in `#rows`, since `append` drops rows by it.
   */
  #steps = 0;
  #turns = 0;
  #images = 0;
  /**
   * `reset` leaves it alone, or an old key could come to mean a new row.
   */
  #nextKey = 0;
  #disposed = false;

  constructor(now: () => number = nowMs) {
    this.#now = now;
  }

  get isEmpty(): boolean {
    return this.#rows.size === 0;
  }

  rowVmOf(key: string): ValueListenable<ObserveRowVm> | undefined {
    return this.#rows.get(key);
  }

  append(event: WorkSessionEvent): void {
    if (this.#disposed) return;
    // Room is made beforehand. An event adds one step at most, so the count does not pass
    // `mostSteps`.
    while (this.#steps >= mostSteps) this.#dropOldestStep();
    this.#fold(event);
    this.appended.emit();
  }

  /** `stopped`: it tells of a stop. */
  appendNotice(text: string, { stopped = false } = {}): void {
    if (this.#disposed) return;
    // Stands outside the turn, which stays open: later steps follow below the notice and still
    // join the same card.
    this.#add({ kind: 'notice', chrome: 'none', text, stopped });
    this.#publish();
    this.appended.emit();
  }

  /** Nothing goes on any more: how the turn ended, and what to say of tools that did not tell of their end. */
  endWork(toolText: string, turn = unknownEnd): void {
    const toolStatus = turn.status === 'stopped' ? 'stopped' : 'unknown';
    for (const { rowKey } of this.#running) {
      this.#change(rowKey, 'tool', { status: toolStatus, statusText: toolText });
    }
    this.#setRunning([]);
    // With no open turn the last header keeps its outcome, so a `turn_end` that comes after a stop
    // does not overwrite it.
    if (!this.#turn) return;
    const { headerKey, number } = this.#turn;
    this.#turn = undefined;
    // One whose beginning was missed has not shown its number until now.
    this.#change(headerKey, 'turnHeader', { numText: numberText(number), ...turn });
  }

  toggleExpanded(key: string): void {
    const row = this.#rows.get(key);
    if (row?.value.kind !== 'step' && row?.value.kind !== 'tool') return;
    row.value = { ...row.value, expanded: !row.value.expanded };
  }

  reset(): void {
    this.#steps = 0;
    this.#turns = 0;
    this.#images = 0;
    this.#turn = undefined;
    this.#clear();
    this.#publish();
  }

  dispose(): void {
    this.#disposed = true;
    this.#clear();
    this.appended.dispose();
    this.rowKeys.dispose();
  }

  #fold(event: WorkSessionEvent): void {
    const detail = event.detail?.trim();
    switch (event.type) {
      case 'turn_start':
        // A turn still open here has missed its end. The next one has begun, so it counts as
        // finished well, while its open tools are marked as unanswered.
        this.endWork('未回执（轮次已切换）', goodEnd);
        this.#beginTurn(detail ? stripMarkdown(detail) : '（无触发详情）');
        break;
      case 'turn_end':
        // A detail on the end is the reason of a failure; a missing or blank one means success.
        this.endWork(
          '未回执（轮次已结束）',
          detail ? { status: 'fail', statusText: detail } : goodEnd,
        );
        break;
      case 'tool_start':
      case 'tool_call':
        this.#beginTool(event);
        break;
      case 'tool_end':
      case 'tool_result':
        this.#endTool(event);
        break;
      default:
        // Unknown types land here too and show as steps.
        this.#addStep(stepRowOf(event));
    }
  }

  #beginTurn(triggerText: string, numText?: string): Turn {
    const number = ++this.#turns;
    const headerKey = this.#add({
      kind: 'turnHeader',
      chrome: 'solo',
      numText: numText ?? numberText(number),
      triggerText,
      status: 'run',
      statusText: '进行中',
    });
    const turn = { headerKey, keys: new Set([headerKey]), number };
    this.#turnOf.set(headerKey, turn);
    this.#turn = turn;
    this.#publish();
    return turn;
  }

  #beginTool(event: WorkSessionEvent): void {
    const tool = {
      rowKey: this.#addStep(toolRowOf(event)),
      name: startedTool(event),
      eventTs: event.ts,
      startedAt: this.#now(),
    };
    this.#setRunning([...this.#running, tool]);
  }

  #endTool(event: WorkSessionEvent): void {
    const name = endedTool(event);
    // An end without a name goes to the oldest running tool, whatever that is called.
    const tool = this.#running.find((tool) => name === '' || tool.name === name);
    if (tool) {
      // Off the list first, so that the ticker can't write its seconds over the outcome.
      this.#setRunning(this.#running.filter((other) => other !== tool));
      this.#change(tool.rowKey, 'tool', toolOutcome(event, tool.eventTs));
    } else {
      this.#addStep(stepRowOf(event));
    }
    const file = event.tool?.attachment;
    if (!file?.id) return;
    if (isPicture(file)) this.#images++;
    // Files are not counted in `#steps`; they leave with a step or with their turn.
    this.#addToTurn(artifactRowOf(file, this.#images));
  }

  #setRunning(running: RunningTool[]): void {
    this.#running = running;
    if (running.length > 0) {
      // `??=` keeps a ticker that already runs, so a second tool neither doubles it nor shifts its
      // beat.
      this.#ticker ??= setInterval(() => this.#tick(), 1000);
    } else {
      clearInterval(this.#ticker);
      this.#ticker = undefined;
    }
  }

  #tick(): void {
    for (const { rowKey, startedAt } of this.#running) {
      // Reckoned from the start, not by counting ticks, so a late tick shows the right time.
      this.#change(rowKey, 'tool', { statusText: runningText(this.#now() - startedAt) });
    }
  }

  #addStep(row: ObserveRowVm): string {
    this.#steps++;
    return this.#addToTurn(row);
  }

  #addToTurn(row: ObserveRowVm): string {
    // The watch may have begun in the middle of a turn.
    const turn = this.#turn ?? this.#beginTurn('观测接入前开始，触发详情未知', '进行中轮次');
    const last = [...turn.keys].at(-1) ?? turn.headerKey;
    // The row that was last stops being the end of the card: a header turns from `solo` to `head`,
    // another row from `tail` to `body`. This must come before the new row's key joins the turn.
    this.#update(last, (row) => ({ ...row, chrome: last === turn.headerKey ? 'head' : 'body' }));
    const key = this.#add(row);
    turn.keys.add(key);
    this.#turnOf.set(key, turn);
    this.#publish();
    return key;
  }

  /**
   * Does not publish; the caller does that once its own records are in order.
   */
  #add(row: ObserveRowVm): string {
    const key = `r${this.#nextKey++}`;
    this.#rows.set(key, new ValueNotifier(row, sameValue));
    return key;
  }

  #change<K extends ObserveRowVm['kind']>(
    key: string,
    kind: K,
    changes: Partial<Extract<ObserveRowVm, { kind: K }>>,
  ): void {
    this.#update(key, (row) => (row.kind === kind ? { ...row, ...changes } : row));
  }

  /**
   * A key whose row is gone is passed over.
   */
  #update(key: string, next: (row: ObserveRowVm) => ObserveRowVm): void {
    const row = this.#rows.get(key);
    if (row) row.value = next(row.value);
  }

  /** With the files that it made; the last one takes its turn along. */
  #dropOldestStep(): void {
    const keys = [...this.#rows.keys()];
    // For the rows header, tool, file, notice this gives `first` = 1 and `next` = 3, so the tool
    // and its file go. The append loop calls only at the limit, so there is a step to find.
    const first = keys.findIndex((key) => this.#isStep(key));
    const next = keys.findIndex((key, i) => i > first && this.#kindOf(key) !== 'artifact');
    // Looked up before the removal, which also deletes the entry in `#turnOf`.
    const turn = this.#turnOf.get(keys[first] ?? '');
    for (const key of keys.slice(first, next < 0 ? undefined : next)) this.#remove(key);
    this.#steps--;
    // Takes the header and files that a notice had parted from their step. The open turn can't be
    // hit: the other steps at the limit are younger, so they belong to later turns.
    if (turn && ![...turn.keys].some((key) => this.#isStep(key))) {
      for (const key of turn.keys) this.#remove(key);
    }
    this.#publish();
  }

  #kindOf(key: string): ObserveRowVm['kind'] | undefined {
    return this.#rows.get(key)?.value.kind;
  }

  #isStep(key: string): boolean {
    const kind = this.#kindOf(key);
    return kind === 'step' || kind === 'tool';
  }

  #remove(key: string): void {
    this.#rows.get(key)?.dispose();
    this.#rows.delete(key);
    this.#turnOf.get(key)?.keys.delete(key);
    this.#turnOf.delete(key);
    // A running tool may be dropped as well. Its end then finds no match and shows as a step.
    this.#setRunning(this.#running.filter(({ rowKey }) => rowKey !== key));
  }

  #clear(): void {
    this.#setRunning([]);
    for (const row of this.#rows.values()) row.dispose();
    this.#rows.clear();
    this.#turnOf.clear();
  }

  #publish(): void {
    this.rowKeys.value = [...this.#rows.keys()];
  }
}

function numberText(turn: number): string {
  return `轮次 ${turn}`;
}
