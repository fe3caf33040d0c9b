/*
 * Draws the top bar of a chat: the way back, a title with a status under it, and a glass strip of
 * actions. A tap on the title leads to the details, or to the session switch when `switchVm` is
 * given, which then also supplies the status text. Handlers that need an anchor get the window
 * rectangle of the pressed button. `headerNeeds` computes the room that the bar asks for and has
 * to count the same actions that `ChatHeaderBar` draws.
 */
import { useState } from 'react';
import { keepInStep } from '../../../motion/ai_clock';
import { TextSwap } from '../../../motion/content_swap';
import { MotionBadge } from '../../../motion/motion_badge';
import { useMotionReduce } from '../../../motion/motion_scope';
import { usePage } from '../../../motion/pages/page_context';
import { PopScale } from '../../../motion/pop_scale';
import { Pressable } from '../../../motion/pressable';
import type { ChatPresenceDot } from '../../../widgets/chat_row/chat_row_vm';
import { KelvoTag } from '../../../widgets/controls/tag';
import { KelvoGlassButton } from '../../../widgets/glass/glass_button';
import { KelvoGlassSurface } from '../../../widgets/glass/glass_surface';
import { KelvoLineIcon, type KelvoLineIconKind } from '../../../widgets/icons/line_icon';
import {
  type ChatHeaderSwitchVm,
  switchLabel,
  switchSemantics,
} from '../model/chat_header_switch_feed';
import type { ChatHeaderVm } from '../model/chat_item_vms';
import styles from './chat_header_bar.module.css';

interface ChatHeaderActions {
  /** Absent where there is nothing to go back to. */
  readonly onBack?: () => void;
  /** These get the place of what was tapped, in the window. */
  readonly onInfo: (anchor: DOMRect) => void;
  readonly onSwitch: (anchor: DOMRect) => void;
  /**
   * `Action` passes its rectangle to this one and to `onWork` too; handlers without parameters
   * ignore it.
   */
  readonly onSearch: () => void;
  readonly onWork: () => void;
}

/** What the bar asks of the place that it gets; see `useDuoTopBar`. */
export function headerNeeds(header: ChatHeaderVm | undefined, hasBack: boolean) {
  // The details button is drawn even without a header, hence the 1. The other two follow the same
  // flags as in the bar, so an action added there must be counted here. For one's own agent this
  // is 1 + 1 + 0 = 2, which makes `trailWidth` 88.
  const actions = 1 + Number(header?.isMyAgent ?? false) + Number(header?.isGroup ?? false);
  return {
    barHeight: 44,
    minTitleWidth: 72,
    leadPad: hasBack ? 68 : 16,
    trailWidth: 44 * actions,
  };
}

/** Who the chat is with and what they do, between the way back and the chat's actions. */
export function ChatHeaderBar({
  header,
  switchVm,
  compact = false,
  onBack,
  onInfo,
  onSwitch,
  onSearch,
  onWork,
}: {
  /**
   * While this is undefined there is no title and no work or search button; the way back and the
   * details do not depend on it.
   */
  header: ChatHeaderVm | undefined;
  /** The device and the session on show, when there is more than one. */
  switchVm: ChatHeaderSwitchVm | undefined;
  /** There is little room for the title. */
  compact?: boolean;
} & ChatHeaderActions) {
  // Without `switchVm` the title gets no `aria-label` and is named by its own text. The `||
  // undefined` on `data-first` matters: React would write a false as the word "false", and a style
  // that looks for the attribute would still match.
  return (
    <header className={styles.bar}>
      {onBack && (
        <KelvoGlassButton
          label="返回"
          icon={<KelvoLineIcon kind="back" size={22} />}
          onClick={onBack}
        />
      )}
      {header && (
        <Pressable
          kind="chrome"
          className={styles.title}
          aria-label={switchVm && switchSemantics(switchVm)}
          data-switch={switchVm && true}
          data-first={!onBack || undefined}
          onClick={({ currentTarget }) =>
            (switchVm ? onSwitch : onInfo)(currentTarget.getBoundingClientRect())
          }
        >
          <TitleLine header={header} compact={compact} />
          <StatusLine header={header} switchVm={switchVm} />
        </Pressable>
      )}
      <KelvoGlassSurface glassKind="regular" radius={22} className={styles.actions}>
        {header?.isMyAgent && <Action icon="pulse" label="工作状态" onClick={onWork} />}
        {header?.isGroup && <Action icon="search" label="查找聊天记录" onClick={onSearch} />}
        <Action icon="more" label="聊天信息" onClick={onInfo} />
      </KelvoGlassSurface>
    </header>
  );
}

function TitleLine({
  header: { title, isAgent, projectName },
  compact,
}: {
  header: ChatHeaderVm;
  compact: boolean;
}) {
  // For `data-tag` the agent goes before the project, although both tags are drawn when both are
  // given.
  return (
    <span className={styles.line} data-tag={isAgent ? 'agent' : projectName && 'project'}>
      <h1>{title}</h1>
      {isAgent && <KelvoTag label="Agent" size={compact ? 'small' : 'regular'} />}
      {projectName && (
        <span className={styles.project}>
          <KelvoTag label={projectName} look="accent" />
        </span>
      )}
    </span>
  );
}

function StatusLine({
  header: { subtitle, dot },
  switchVm,
}: {
  header: ChatHeaderVm;
  switchVm: ChatHeaderSwitchVm | undefined;
}) {
  // The device and session take the place of the subtitle, while the lamp still follows `dot`.
  // Without any text the whole line is left out, lamp included.
  const text = switchVm ? switchLabel(switchVm) : subtitle;
  if (!text) return null;
  return (
    <span className={styles.status}>
      {dot !== 'none' && <Lamp dot={dot} />}
      <StatusText text={text} />
      {switchVm && (
        <>
          <KelvoLineIcon kind="down" size={10} />
          <MotionBadge count={switchVm.otherUnread ? 1 : 0} steady>
            {() => <span role="img" className={styles.unread} aria-label="其他会话有新消息" />}
          </MotionBadge>
        </>
      )}
    </span>
  );
}

/** Cross-fades when it changes. What becomes known while the page is still coming in is just there. */
export function StatusText({ text }: { text: string }) {
  const page = usePage();
  // `view` is the key of `TextSwap`. As long as it stays the same, the mounted one gets the new
  // text and can fade; a higher number throws it away and starts one that knows just the new text.
  const [last, setLast] = useState({ text, view: 0 });
  if (text !== last.text) {
    // Without a page there is no entrance to wait for, so a change then fades as well.
    const isComing = page !== undefined && page.driver.status !== 'completed';
    // Setting state while rendering makes React render again before it shows anything, so text and
    // key change together. It ends there, because `last.text` now equals `text`. A change during
    // the entrance takes `view` from 0 to 1; one after it leaves `view` at 1.
    setLast({ text, view: last.view + Number(isComing) });
  }
  return <TextSwap key={last.view} text={text} />;
}

function Lamp({ dot }: { dot: ChatPresenceDot }) {
  const reduce = useMotionReduce();
  // The key joins `dot` and `reduce`, so a change of either replaces the element. A busy lamp is
  // then handed to `keepInStep` anew, as a fresh element that has not been aligned yet.
  return (
    <PopScale play={false} bumpOn={dot}>
      <span
        key={`${dot} ${reduce}`}
        ref={dot === 'busy' ? keepInStep : undefined}
        className={styles.lamp}
        data-dot={dot}
        data-still={reduce || undefined}
      />
    </PopScale>
  );
}

function Action({
  icon,
  label,
  onClick,
}: {
  icon: KelvoLineIconKind;
  label: string;
  onClick: (anchor: DOMRect) => void;
}) {
  // `currentTarget` is the button even when the icon inside it was hit, so the anchor covers the
  // whole button.
  return (
    <Pressable
      kind="chrome"
      className={styles.action}
      aria-label={label}
      onClick={({ currentTarget }) => onClick(currentTarget.getBoundingClientRect())}
    >
      <KelvoLineIcon kind={icon} size={20} />
    </Pressable>
  );
}
