/*
 * Draws the switches for an agent's hosting and its right to manage projects, both through one
 * shared row. That row joins the value held by the agent with the target of a change under way,
 * and keeps no position of its own. A tap runs the controller's toggle, and its outcome goes to a
 * toast. When the target is cleared, the switch shows the agent's value again, changed or not.
 */
import { useValue } from '../../../../core/use_value';
import { ContentSwap } from '../../../../motion/content_swap';
import { MobileSwitch } from '../../../../widgets/controls/mobile_switch';
import { KelvoSpinLoader } from '../../../../widgets/loaders/spin_loader';
import { KelvoGroupSection } from '../../../../widgets/rows/group_section';
import { KelvoPressableRow } from '../../../../widgets/rows/pressable_row';
import type { ArchiveOutcome } from '../archive_outcome';
import type { PendingChange } from '../pending_change';
import { useOutcomeToast } from '../use_outcome_toast';
import styles from './archive_switches.module.css';
import type { SettingProps } from './use_row_anchor';

/** Whether the agent is on duty at all. */
export function HostingSwitch({ controller, agent }: SettingProps) {
  return (
    <ArchiveSwitch
      title="在线服务"
      value={agent.hostingEnabled}
      change={controller.hosting}
      state={{ on: '在岗服务中 · 关闭后下线休息', off: '已停用 · 开启后上岗服务' }}
      working={{ on: '正在开启…', off: '正在停用…' }}
      onToggle={() => controller.toggleHosting()}
    />
  );
}

/** Whether the agent may run projects in its owner's name. */
export function ProjectManageSection({ controller, agent }: SettingProps) {
  // The value is compared with true, so an agent without projectManage counts as not authorized.
  return (
    <KelvoGroupSection footer="允许此 Agent 创建与管理项目（代理你的身份）">
      <ArchiveSwitch
        title="项目管理"
        value={agent.projectManage === true}
        change={controller.projectManage}
        state={{ on: '已授权', off: '未授权' }}
        working={{ on: '正在授权…', off: '正在收回…' }}
        onToggle={() => controller.toggleProjectManage()}
      />
    </KelvoGroupSection>
  );
}

/**
 * For `state`, the words for a value that holds; for `working`, `on` is the way to on and `off`
 * the way to off.
 */
interface OnOff {
  readonly on: string;
  readonly off: string;
}

/** A switch that tells in words what it does; it turns at once, and back when that fails. */
function ArchiveSwitch({
  title,
  value,
  change,
  state,
  working,
  onToggle,
}: {
  title: string;
  value: boolean;
  /**
   * Read twice by the row: its own value is the target, undefined while there is none, and its
   * `slow` tells when to show the working words.
   */
  change: PendingChange<boolean>;
  state: OnOff;
  /** While the change takes its time. */
  working: OnOff;
  onToggle: () => Promise<ArchiveOutcome | undefined>;
}) {
  const target = useValue(change);
  const slow = useValue(change.slow);
  const tell = useOutcomeToast();
  // `??` matters here, because a target of false is a real one. With value true and target false
  // the switch shows off; with no target it shows true.
  const shown = target ?? value;
  const toggle = async () => tell(await onToggle());
  // The switch follows `shown`, but the words follow `value`. On the way from off to on the switch
  // turns at once, the words for off stay until the change is slow, then the working words come,
  // and the words for on appear once the agent itself has changed. A quick change thus never shows
  // the spinner.
  return (
    <KelvoPressableRow
      role="switch"
      aria-checked={shown}
      aria-label={title}
      onClick={() => void toggle()}
    >
      <span className={styles.row}>
        <span className={styles.texts}>
          <span className={styles.title}>{title}</span>
          <ContentSwap swapKey={slow ? 'working' : value} className={styles.state}>
            {slow ? (
              <span className={styles.working}>
                <KelvoSpinLoader size={12} stillOnReduce />
                {shown ? working.on : working.off}
              </span>
            ) : (
              <span className={styles.line}>{value ? state.on : state.off}</span>
            )}
          </ContentSwap>
        </span>
        <MobileSwitch value={shown} />
      </span>
    </KelvoPressableRow>
  );
}
