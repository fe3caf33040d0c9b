/*
 * Lays out one member of a project as a row with avatar, presence, work in flight, name, details
 * and duty. `MemberRow` derives its texts twice, once to be seen and once as a single spoken
 * label, and passes them to `Frame`, which makes the row pressable only if there is an edit to
 * open. Apart from the presence hook, everything comes from the props, so whoever draws the row
 * decides on rights and names.
 */
import type { ReactNode } from 'react';
import { ContentSwap } from '../../../../motion/content_swap';
import { Pressable } from '../../../../motion/pressable';
import type { ProjectMemberView } from '../../../../protocol/project';
import * as ProjectSwarmMarks from '../../../../widgets/cards/project_swarm_marks';
import * as ProjectSwarmRule from '../../../../widgets/cards/project_swarm_rule';
import { type Person, PersonAvatar } from '../../../../widgets/chat_row/person_avatar';
import { KelvoTag } from '../../../../widgets/controls/tag';
import { KelvoLineIcon } from '../../../../widgets/icons/line_icon';
import { usePresenceDot } from '../../../contacts/rows/presence_dot';
import rows from '../pane_rows.module.css';
import styles from './member_row.module.css';
import * as MemberText from './member_text';

/** Somebody in the project, and what they do there. */
export function MemberRow({
  member,
  person,
  ownerName,
  isMe,
  divided,
  onEditDuty,
}: {
  member: ProjectMemberView;
  person: Person;
  /** Of an agent. */
  ownerName: string | undefined;
  isMe: boolean;
  divided: boolean;
  /** Absent for those who may not. */
  onEditDuty: (() => void) | undefined;
}) {
  const { memberId, role, joinedAt, duty } = member;
  const { isAgent, name } = person;
  // The avatar below gets this as it is only for 'on' and 'busy'; other values become 'none'.
  const dot = usePresenceDot(memberId, isAgent);
  const inFlight = ProjectSwarmRule.inFlightOf(member);
  const label = isMe ? `${name}（我）` : name;
  // Absent parts are false or undefined and fall out before joining. The creator reads `创建人 · 加入于
  // …`, an agent with a known owner `所属 … · 加入于 …`; the joining time is there for everybody.
  const meta = [
    role === 'owner' && '创建人',
    isAgent && ownerName && MemberText.ownedBy(ownerName),
    MemberText.joinedAt(joinedAt),
  ]
    .filter(Boolean)
    .join(' · ');
  // An `aria-label` replaces the text inside the element, so the label has to carry what the row
  // shows: name, running work, details and duty. The last part tells what a press does, 编辑职责 with
  // a duty and 设置职责 without one.
  const spoken = [
    label,
    inFlight > 0 && ProjectSwarmRule.concurrent(inFlight),
    meta,
    duty && `职责：${duty}`,
    onEditDuty && (duty ? '编辑职责' : '设置职责'),
  ];
  // The duty block appears if there is a duty or the right to set one. With the right but no duty
  // it shows the prompt 设置职责 and is marked `data-empty`; with neither it is left out.
  return (
    <Frame
      label={spoken.filter(Boolean).join('，')}
      divided={divided}
      data-testid={`pj-mb-row-${memberId}`}
      onClick={onEditDuty}
    >
      <span className={styles.avatar} data-testid={`pj-mb-av-${memberId}`}>
        <PersonAvatar
          person={person}
          size={40}
          dot={dot === 'on' || dot === 'busy' ? dot : 'none'}
          dotSize={12}
          dotInset={-1}
        />
        <span className={styles.inFlight} data-testid={`pj-mb-inflight-${memberId}`}>
          <ProjectSwarmMarks.InFlight count={inFlight} />
        </span>
      </span>
      <span className={rows.texts}>
        <span className={rows.name}>
          <span>{label}</span>
          {isAgent && <KelvoTag label="Agent" />}
        </span>
        <div className={rows.meta} data-testid={`pj-mb-meta-${memberId}`}>
          {meta}
        </div>
        {(duty || onEditDuty) && (
          <div
            className={styles.duty}
            data-empty={!duty || undefined}
            data-testid={`pj-mb-duty-${memberId}`}
          >
            <ContentSwap swapKey={duty}>
              <div className={styles.dutyText}>{duty || '设置职责'}</div>
            </ContentSwap>
          </div>
        )}
      </span>
      {onEditDuty && (
        <span className={rows.chevron}>
          <KelvoLineIcon kind="chevRight" size={16} />
        </span>
      )}
    </Frame>
  );
}

/**
 * Picks the element by the presence of `onClick`. The plain `div` gets no `label`, since its own
 * text can be read; the pressable one gets the label.
 */
function Frame({
  label,
  divided,
  onClick,
  children,
  'data-testid': testId,
}: {
  label: string;
  divided: boolean;
  'data-testid': string;
  onClick: (() => void) | undefined;
  children: ReactNode;
}) {
  // Shared by both elements. `|| undefined` drops the attribute, whereas React would write false
  // out as `data-divided="false"`, which a selector for the bare attribute still matches.
  const frame = {
    className: rows.row,
    'data-divided': divided || undefined,
    'data-testid': testId,
    children,
  };
  if (!onClick) return <div {...frame} />;
  return <Pressable kind="chrome" delayed aria-label={label} onClick={onClick} {...frame} />;
}
