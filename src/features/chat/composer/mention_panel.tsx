import { type ReactNode, type UIEvent, useEffect, useRef } from 'react';
import { useRead, useValue } from '../../../core/use_value';
import { everyoneName } from '../../../data/messages/mention_rule';
import { ExitHold } from '../../../motion/exit_out';
import { useMotionReduce } from '../../../motion/motion_scope';
import { Pressable } from '../../../motion/pressable';
import type { ChannelMemberLite } from '../../../protocol/channel_member';
import { PersonAvatar } from '../../../widgets/chat_row/person_avatar';
import { KelvoTag } from '../../../widgets/controls/tag';
import { KelvoGlassSurface } from '../../../widgets/glass/glass_surface';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { useOverlayHost } from '../../../widgets/overlays/overlay_context';
import { overlayFrameOf } from '../../../widgets/overlays/overlay_frame';
import type { MentionCandidate, MentionChoice, MentionOffer } from './mention_choice';
import styles from './mention_panel.module.css';

/** Floats above the composer while the member types a mention. */
export function MentionPanelSlot({ choice }: { choice: MentionChoice }) {
  const { metrics } = useOverlayHost();
  const pad = useRead(metrics, (metrics) => overlayFrameOf(metrics.value).pad);
  return (
    <div className={styles.slot} data-pad={pad || undefined}>
      <ExitHold value={useValue(choice.offer)} shape="drop" className={styles.hold}>
        {(offer) => <ChatMentionPanel offer={offer} choice={choice} />}
      </ExitHold>
    </div>
  );
}

function ChatMentionPanel({ offer, choice }: { offer: MentionOffer; choice: MentionChoice }) {
  const reduce = useMotionReduce();
  const { candidates } = offer;
  const isAgent = ({ member }: MentionCandidate) => member?.memberType === 'agent';
  const rowsOf = (group: readonly MentionCandidate[]) =>
    group.map((candidate) => (
      <CandidateRow
        key={candidate.id}
        candidate={candidate}
        query={offer.query}
        marked={candidate.id === offer.markedId}
        onClick={() => choice.pick(candidate)}
      />
    ));
  const members = candidates.filter(({ member }) => member !== undefined);
  const agents = members.filter(isAgent);
  const people = members.filter((candidate) => !isAgent(candidate));
  return (
    <div className={styles.rise} data-reduce={reduce || undefined}>
      <KelvoGlassSurface
        glassKind="regular"
        radius={24}
        className={styles.panel}
        role="group"
        aria-label="提及"
        onScroll={(event) => {
          if (nearEnd(event)) choice.more();
        }}
      >
        {rowsOf(candidates.filter(({ member }) => member === undefined))}
        {agents.length > 0 && <div className={styles.label}>Agent</div>}
        {rowsOf(agents)}
        {people.length > 0 && <div className={styles.label}>成员</div>}
        {rowsOf(people)}
        {candidates.length === 0 && (
          <div className={styles.empty} role="status">
            没有匹配的成员
          </div>
        )}
      </KelvoGlassSurface>
    </div>
  );
}

function CandidateRow({
  candidate: { member },
  query,
  marked,
  onClick,
}: {
  candidate: MentionCandidate;
  query: string;
  marked: boolean;
  onClick: () => void;
}) {
  const row = useRef<HTMLButtonElement>(null);
  useEffect(() => {
    if (marked) row.current?.scrollIntoView({ block: 'nearest' });
  }, [marked]);
  return (
    <Pressable
      ref={row}
      kind="chrome"
      className={styles.row}
      aria-current={marked || undefined}
      onClick={onClick}
    >
      {member ? (
        <MemberAvatar member={member} />
      ) : (
        <span className={styles.everyone}>
          <KelvoLineIcon kind="at" size={18} />
        </span>
      )}
      <span className={styles.name}>
        <Found query={query}>{member?.name ?? everyoneName}</Found>
      </span>
      {member?.memberType === 'agent' && <KelvoTag label="Agent" />}
      {member?.title && <span className={styles.title}>{member.title}</span>}
    </Pressable>
  );
}

function MemberAvatar({ member: { id, name, memberType, avatar } }: { member: ChannelMemberLite }) {
  return <PersonAvatar person={{ id, name, avatar, isAgent: memberType === 'agent' }} size={32} />;
}

/** The name, with the first place where the query occurs standing out. */
function Found({ query, children: name }: { query: string; children: string }): ReactNode {
  const start = name.toLowerCase().indexOf(query.toLowerCase());
  if (!query || start < 0) return name;
  const end = start + query.length;
  return (
    <>
      {name.slice(0, start)}
      <b>{name.slice(start, end)}</b>
      {name.slice(end)}
    </>
  );
}

function nearEnd({ currentTarget: { scrollTop, scrollHeight, clientHeight } }: UIEvent): boolean {
  return scrollHeight - scrollTop - clientHeight < clientHeight;
}
