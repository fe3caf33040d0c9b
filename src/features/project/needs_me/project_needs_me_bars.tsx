/*
 * Draws one row for each thing that holds a project up, and keeps a row that has dropped out until
 * its closing motion ends. The list compares the bars it gets with those of the last render, puts
 * the missing ones in a leaving list and draws both together. Each row picks its content by the
 * kind of its bar, and the kinds share one layout and count their time from a start on the bar.
 * The wrap-up row also holds state, so that the result of a nudge shows without waiting for new
 * bars.
 */
import { type ReactNode, useEffect, useState } from 'react';
import { TextSwap } from '../../../motion/content_swap';
import { RowCollapse } from '../../../motion/list/row_collapse';
import { Pressable } from '../../../motion/pressable';
import type { MissionNudgeResult, MissionWrapupInfo } from '../../../protocol/mission';
import { KelvoLineIcon, type KelvoLineIconKind } from '../../../widgets/icons/line_icon';
import { useElapsed } from '../clock/use_elapsed';
import { ProjectNudgeButton } from '../missions/project_nudge_button';
import * as ProjectFlowText from '../rules/project_flow_text';
import * as NeedsMeBars from './needs_me_bars';
import styles from './project_needs_me_bars.module.css';

interface BarActions {
  readonly myId: string;
  nameOf(memberId: string): string;
  onOpen(taskId: string): void;
  /** Shows all tasks that don't get going. */
  onShowStuck(): void;
  /** Nothing for a mission that is not the member's to push. */
  nudgeOf(
    bar: NeedsMeBars.ProjectBarWrap,
  ): ((wrapup: MissionWrapupInfo) => Promise<MissionNudgeResult>) | undefined;
}

/** What keeps the project from getting on, and for how long. */
export function ProjectNeedsMeBars({
  bars,
  loaded,
  ...actions
}: {
  bars: readonly NeedsMeBars.ProjectBar[];
  /** The tasks are there: what comes later arrives. */
  loaded: boolean;
} & BarActions) {
  // Set in an effect, so it is still false in the render in which the tasks come in: the rows of
  // that render are not born, while rows added later are.
  const [settled, setSettled] = useState(false);
  const [last, setLast] = useState(bars);
  // Holds no key that is also in the current bars, so a key is never drawn twice.
  const [leaving, setLeaving] = useState<readonly NeedsMeBars.ProjectBar[]>([]);
  useEffect(() => {
    if (loaded) setSettled(true);
  }, [loaded]);
  // State is set during render, so React renders again before it draws the rows and a dropped bar
  // doesn't vanish for a frame. The check is by identity, and setLast is what ends the repetition.
  if (last !== bars) {
    const keys = new Set(bars.map(({ key }) => key));
    setLast(bars);
    // With a and b before and b and c now, a starts to leave. Should a come back while it closes,
    // the filter takes it out of the leaving ones. Before the first load has settled, bars drop
    // out without a closing motion.
    setLeaving([...leaving, ...(settled ? last : [])].filter(({ key }) => !keys.has(key)));
  }
  // A leaving bar is known by identity, here and in onGone, so withLeaving has to hand on the same
  // objects and not copies.
  return NeedsMeBars.withLeaving(bars, leaving).map((bar) => (
    <RowCollapse
      key={bar.key}
      born={settled}
      leaving={leaving.includes(bar)}
      onGone={() => setLeaving((rest) => rest.filter((one) => one !== bar))}
    >
      <div className={styles.row} data-testid={`bar-${bar.key}`}>
        <Bar bar={bar} {...actions} />
      </div>
    </RowCollapse>
  ));
}

function Bar({ bar, ...actions }: { bar: NeedsMeBars.ProjectBar } & BarActions) {
  // There is no default, so a new kind of bar needs its own case here.
  switch (bar.kind) {
    case 'host':
      return <Host bar={bar} {...actions} />;
    case 'stuck':
      return <Stuck bar={bar} {...actions} />;
    case 'many':
      return <ManyStuck bar={bar} {...actions} />;
    case 'wrap':
      return <Wrap bar={bar} {...actions} />;
  }
}

function Host({ bar, nameOf }: { bar: NeedsMeBars.ProjectBarHost } & BarActions) {
  const offlineMs = useElapsed({ workedAt: bar.since });
  // The names are what changes while the host stays the same, so the note goes through TextSwap
  // and the first line does not.
  const note = NeedsMeBars.hostNote(bar.assigneeIds.map(nameOf), bar.count);
  return (
    <Frame
      icon="monitor"
      first={NeedsMeBars.hostLine(bar.deviceName, offlineMs)}
      firstTestId="bar-host-line"
      second={<TextSwap text={note} wraps />}
    />
  );
}

function Stuck({ bar, nameOf, onOpen }: { bar: NeedsMeBars.ProjectBarStuck } & BarActions) {
  const stuckMs = useElapsed({ workedAt: bar.since });
  const { taskId, assigneeId, title } = bar.task;
  return (
    <Pressable
      kind="text"
      className={styles.button}
      data-testid={`bar-stuck-tap:${taskId}`}
      onClick={() => onOpen(taskId)}
    >
      <Frame
        icon="retry"
        first={
          <>
            {assigneeId ? nameOf(assigneeId) : '未指派'} · <em>卡住了</em>
            {NeedsMeBars.stuckTail(stuckMs)}
          </>
        }
        firstTestId={`bar-stuck-line:${taskId}`}
        second={title}
        trailing={<Chevron />}
      />
    </Pressable>
  );
}

function ManyStuck({
  bar,
  nameOf,
  onShowStuck,
}: { bar: NeedsMeBars.ProjectBarManyStuck } & BarActions) {
  const stuckMs = useElapsed({ workedAt: bar.since });
  // An entry may be empty, for a stuck task that nobody has; it then gets the same word as in the
  // bar of a single task.
  const names = bar.assigneeIds.map((id) => (id ? nameOf(id) : '未指派'));
  return (
    <Pressable
      kind="text"
      className={styles.button}
      aria-label="看全部卡住的"
      data-testid="bar-stuck-many-tap"
      onClick={onShowStuck}
    >
      <Frame
        icon="retry"
        first={
          <>
            {bar.count} 张<em>卡住了</em>
          </>
        }
        firstTestId="bar-stuck-many-line"
        second={NeedsMeBars.stuckManyLine(names, stuckMs)}
        trailing={<Chevron />}
      />
    </Pressable>
  );
}

function Wrap({ bar, myId, nameOf, nudgeOf }: { bar: NeedsMeBars.ProjectBarWrap } & BarActions) {
  // The wrap-up from the member's own nudge. The initial value is read once, so later changes of
  // the bar come in through newerWrapup and not through this state.
  const [nudged, setNudged] = useState(bar.wrapup);
  // Chosen anew in each render between what the bar says and what the nudge returned, so neither
  // has to be copied over the other.
  const wrapup = NeedsMeBars.newerWrapup(bar.wrapup, nudged);
  const { pendingSince } = wrapup;
  const waitedMs = useElapsed({ workedAt: pendingSince });
  // The start plus the time since gives the present: from 1000 with 500 waited it is 1500. Note
  // and waiting time thus rest on the same reading of the clock.
  const note = ProjectFlowText.nudgeNote(wrapup, myId, pendingSince + waitedMs);
  // Without a function there is no button, and the row only informs.
  const nudge = nudgeOf(bar);
  return (
    <Frame
      icon="flag"
      first={
        <>
          {bar.name} · <strong>等收口</strong>
        </>
      }
      second={
        <span className={styles.waited} data-testid={`bar-wrap-waited:${bar.missionId}`}>
          {ProjectFlowText.waited(waitedMs)}
          {note && ' · '}
          {note && <TextSwap text={note} className={styles.note} />}
        </span>
      }
      trailing={
        nudge && (
          <ProjectNudgeButton
            wrapup={wrapup}
            coordinatorName={nameOf(bar.coordinatorId)}
            onNudge={async () => {
              // A failure is not caught here; it goes to ProjectNudgeButton as a rejected promise.
              const { mission } = await nudge(wrapup);
              // An answer without a wrap-up leaves the last known one in place.
              if (mission.wrapup) setNudged(mission.wrapup);
            }}
          />
        )
      }
    />
  );
}

function Frame({
  icon,
  first,
  firstTestId,
  second,
  trailing,
}: {
  icon: KelvoLineIconKind;
  /** An `<em>` in it is an alarm, a `<strong>` a warning. */
  first: ReactNode;
  firstTestId?: string;
  second: ReactNode;
  trailing?: ReactNode;
}) {
  // Built of spans, which may also stand inside a button: two of the kinds wrap this layout in a
  // Pressable.
  return (
    <span className={styles.bar}>
      <span className={styles.icon}>
        <KelvoLineIcon kind={icon} size={20} />
      </span>
      <span className={styles.texts}>
        <span className={styles.first} data-testid={firstTestId}>
          {first}
        </span>
        <span className={styles.second}>{second}</span>
      </span>
      {trailing}
    </span>
  );
}

function Chevron() {
  return (
    <span className={styles.chevron}>
      <KelvoLineIcon kind="chevRight" size={14} />
    </span>
  );
}
