/*
 * Turns a watch over an agent's work into rows, a state to tell the user, a live flag and a count
 * of turns. Work events go to the reducer in `rows`; phase changes go through `#onWatch`, which
 * clears or closes the rows and then derives the state. A timer marks the replay window, and rows
 * that appear after it count as fresh. The listeners are set in the constructor, `start` must
 * follow to set the watch going, and `dispose` ends the watch too.
 */
import { type Listenable, type Unsubscribe, ValueNotifier } from '../../../../core/notifier';
import { sameValue } from '../../../../core/same_value';
import type { TaskFlowWatch } from '../../../../data/link/task_flow_watch';
import type { KelvoLineIconKind } from '../../../../widgets/icons/line_icon';
import { WorkObserveReducer } from '../../../work/model/work_observe_reducer';
import * as WorkToolPresenter from '../../../work/model/work_tool_presenter';

/** How the watch stands, while that has to be told. */
export interface TaskFlowState {
  readonly text: string;
  readonly icon?: KelvoLineIconKind;
  readonly spin?: boolean;
  readonly tone?: 'warn' | 'fail';
  readonly retry?: boolean;
}

type Watch = Pick<
  TaskFlowWatch,
  | 'phase'
  | 'snapshot'
  | 'failureCode'
  | 'watching'
  | 'events'
  | 'backgroundRefreshFailures'
  | 'start'
  | 'retry'
  | 'scheduleListRefresh'
  | 'dispose'
> & { readonly changes: Listenable };

/** What happened before the watch began comes in at once, within this time. */
const replayTime = 500;

/**
 * What is told when the list could not be fetched, and in notices of failed background refreshes.
 * Entries without `retry` offer none.
 */
const refusals: ReadonlyMap<string, TaskFlowState> = new Map([
  [
    'AGENT_OFFLINE',
    { text: 'Agent 已离线（宿主机器下班了），实时观测不可用', icon: 'cloudOff', retry: true },
  ],
  ['CAPABILITY_UNSUPPORTED', { text: '该 Agent 的宿主不支持工作会话观测', icon: 'ban' }],
  [
    'RELAY_TIMEOUT',
    { text: '宿主超时未回执，执行结果未知', icon: 'clock', tone: 'warn', retry: true },
  ],
  ['AGENT_DEACTIVATED', { text: '该 Agent 已注销', icon: 'ban' }],
]);
const unknownRefusal: TaskFlowState = {
  text: '无法观测执行过程：查询没有完成',
  icon: 'alert',
  tone: 'fail',
  retry: true,
};
/**
 * An absent code and one that is not listed both give `unknownRefusal`, which can be retried.
 */
const refusalOf = (code = '') => refusals.get(code) ?? unknownRefusal;

/**
 * The same codes worded as the reason an ended watch gives; `#endText` puts them after its own
 * opening words.
 */
const endings: ReadonlyMap<string, string> = new Map([
  ['AGENT_OFFLINE', 'Agent 已离线（宿主机器下班了）'],
  ['CAPABILITY_UNSUPPORTED', '该 Agent 的宿主不支持工作会话观测'],
  ['RELAY_TIMEOUT', '宿主超时未回执，执行结果未知'],
  ['AGENT_DEACTIVATED', '该 Agent 已注销'],
]);

const querying: TaskFlowState = { text: '正在查询执行会话…', spin: true };

/** The live work on a task: its steps as rows, and how the watch over it stands. Begins with `start`. */
export class TaskLiveFlow {
  readonly rows = new WorkObserveReducer();
  /**
   * Compared with `sameValue` because `#stateOf` builds new objects, which would differ by
   * identity although they say the same.
   */
  readonly state = new ValueNotifier<TaskFlowState | undefined>(querying, sameValue);
  /** False once it is known that there is nothing to watch. */
  readonly live = new ValueNotifier(true);
  /** How often the agent has set to work on the task. */
  readonly turns = new ValueNotifier<number | undefined>(undefined);
  readonly #watch: Watch;
  readonly #stops: readonly Unsubscribe[];
  /** Rows of steps that were taken while the member looked on. */
  readonly #fresh = new Set<string>();
  /**
   * Undefined until the first `#onWatch`, so the first phase always counts as new.
   */
  #phase: Watch['phase'] | undefined;
  /**
   * Undefined means that the window is closed and new rows are fresh.
   */
  #replay: ReturnType<typeof setTimeout> | undefined;

  constructor(watch: Watch) {
    this.#watch = watch;
    this.#stops = [
      watch.changes.listen(() => this.#onWatch()),
      watch.events.listen((event) => {
        // A turn counts in the list of sessions.
        if (event.type === 'turn_start' || event.type === 'turn_end') watch.scheduleListRefresh();
        // Changes `rowKeys` when it adds rows, and that leads on to `#onRows`.
        this.rows.append(event);
      }),
      watch.backgroundRefreshFailures.listen((code) =>
        this.rows.appendNotice(`后台刷新会话失败：${refusalOf(code).text}`),
      ),
      this.rows.rowKeys.listen((keys, before) => this.#onRows(keys, before)),
    ];
  }

  start(): void {
    // The window opens before the watch starts, so that events sent during the start do not count
    // as fresh. The call to `#onWatch` then takes in the phase even if the watch announced no
    // change.
    this.#beginReplay();
    this.#watch.start();
    this.#onWatch();
  }

  retry(): void {
    // A query is already under way in that phase, so a second one is not asked for.
    if (this.#watch.phase !== 'querying') this.#watch.retry();
  }

  /** The task has changed: its agent may be at work again. */
  onTaskChanged(): void {
    // Only where no session was found or the last one ended can a changed task mean new work to
    // look for.
    const { watching, phase } = this.#watch;
    if (!watching && (phase === 'noSession' || phase === 'sessionEnded')) {
      this.#watch.scheduleListRefresh();
    }
  }

  isFresh(rowKey: string): boolean {
    return this.#fresh.has(rowKey);
  }

  dispose(): void {
    // Listening stops first, so nothing that the watch or the rows send while closing reaches the
    // notifiers.
    for (const stop of this.#stops) stop();
    clearTimeout(this.#replay);
    this.#watch.dispose();
    this.rows.dispose();
    this.state.dispose();
    this.live.dispose();
    this.turns.dispose();
  }

  #onWatch(): void {
    const { phase, snapshot } = this.#watch;
    // The watch also announces changes within a phase, such as a new snapshot. Those must not
    // clear the rows or repeat the closing notice.
    const isNew = phase !== this.#phase;
    this.#phase = phase;
    this.turns.value = snapshot && WorkToolPresenter.displayTurnCount(snapshot);
    this.live.value = ['querying', 'subscribing', 'subscribed'].includes(phase);
    if (isNew) this.#enter(phase);
    // Comes after `#enter`, because the state depends on whether rows are left: an ended session
    // with rows gives undefined, one without gives the closing text.
    this.state.value = this.#stateOf(phase);
  }

  #enter(phase: Watch['phase']): void {
    // Keeps the rows and the window from 'subscribing', as steps may have come in before the
    // subscription was confirmed.
    if (phase === 'subscribed') return;
    if (phase !== 'sessionEnded' && phase !== 'watchEnded') {
      if (!this.rows.isEmpty) this.rows.reset();
      this.#beginReplay();
    } else if (!this.rows.isEmpty) {
      // What was seen stays, and its end is told below it.
      const isOver = phase === 'sessionEnded';
      // Closes the open steps before the notice is added. An ended watch does not show how the
      // work went on, so its wording leaves the outcome open.
      this.rows.endWork(isOver ? '会话已结束' : '观测已终止，执行结果未知');
      this.rows.appendNotice(this.#endText(phase));
    }
  }

  #stateOf(phase: Watch['phase']): TaskFlowState | undefined {
    switch (phase) {
      case 'querying':
        return querying;
      case 'notReady':
        return { ...unknownRefusal, text: '连接未就绪：与服务器的连接还没建立' };
      case 'listFailed':
        return refusalOf(this.#watch.failureCode);
      case 'noSession':
        return {
          text: '当前没有存活的执行会话——轮次间歇或宿主离线时段；关键事件见下方「活动」',
          icon: 'activity',
        };
    }
    // From here on rows speak for themselves, and a state is given only while there are none.
    if (!this.rows.isEmpty) return undefined;
    if (phase === 'subscribing') return { text: '正在订阅执行过程…', spin: true };
    if (phase === 'subscribed') {
      return { text: '已订阅，实时执行过程将显示在这里', icon: 'activity' };
    }
    const text = this.#endText(phase);
    return phase === 'sessionEnded'
      ? { text, icon: 'activity' }
      : { text, icon: 'alert', tone: 'warn' };
  }

  #endText(phase: 'sessionEnded' | 'watchEnded'): string {
    if (phase === 'sessionEnded') return '执行会话已结束；新轮次开始后自动续接';
    return `观测已终止：${endings.get(this.#watch.failureCode ?? '') ?? '执行结果未知'}`;
  }

  #beginReplay(): void {
    // Drops an earlier timer, so the window runs from the latest beginning: begun at 0 and again
    // at 300, it closes at 800 and not at 500.
    clearTimeout(this.#replay);
    this.#replay = setTimeout(() => {
      this.#replay = undefined;
    }, replayTime);
  }

  #onRows(keys: readonly string[], before: readonly string[]): void {
    // Starts with all former keys and loses those still there. From a, b to b, c it ends with a,
    // which is forgotten, while c is the new one.
    const gone = new Set(before);
    for (const key of keys) {
      // `delete` must stand first: it has to run for each key, within the window too, or rows that
      // remain would be taken for gone.
      if (!gone.delete(key) && this.#replay === undefined) this.#fresh.add(key);
    }
    for (const key of gone) this.#fresh.delete(key);
    // The first row arrives without a change of phase, so the waiting text has to be taken away
    // here.
    const isFirst = before.length === 0 && keys.length > 0;
    if (isFirst && (this.#phase === 'subscribed' || this.#phase === 'subscribing')) {
      this.state.value = undefined;
    }
  }
}
