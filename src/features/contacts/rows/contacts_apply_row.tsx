/*
 * Draws a request with its applicant and either two answer buttons or the words that replace them.
 * It keeps no state of the request: a tap is passed up, and the owner sends back busy, doneText or
 * leaving. When leaving is set the row closes up while still mounted, and the owner removes it
 * after onGone.
 */
import type { ReactNode } from 'react';
import { ArriveFade } from '../../../motion/arrive_fade';
import { useBusyGrace } from '../../../motion/busy_grace';
import { BusyLabel } from '../../../motion/busy_label';
import { RowCollapse } from '../../../motion/list/row_collapse';
import { Pressable } from '../../../motion/pressable';
import { type Person, PersonAvatar } from '../../../widgets/chat_row/person_avatar';
import { KelvoTag } from '../../../widgets/controls/tag';
import { KelvoSpinLoader } from '../../../widgets/loaders/spin_loader';
import styles from './contacts_apply_row.module.css';

export type ContactsApplyAction = 'approve' | 'reject';

/** A request that the member can grant or refuse, or what they have answered. */
export function ContactsApplyRow({
  applicant,
  subtitle,
  busy,
  doneText,
  fresh = false,
  leaving,
  divided,
  onOpenProfile,
  onAnswer,
  onGone,
}: {
  applicant: Person;
  subtitle: ReactNode;
  /** The answer that is on its way. */
  busy?: ContactsApplyAction;
  /** Takes the place of the buttons. */
  doneText?: string;
  /**
   * Lets the row open up as a new one. It is off unless asked for, so rows that were there from
   * the start simply stand.
   */
  fresh?: boolean;
  leaving: boolean;
  divided: boolean;
  /** Gets the place of the avatar in the window. */
  onOpenProfile: (anchor: DOMRect) => void;
  onAnswer: (action: ContactsApplyAction) => void;
  /**
   * The owner has to drop the row here. OrgJoinRows, for one, refuses every answer while a row is
   * still leaving, so without this call no other request could be answered.
   */
  onGone: () => void;
}) {
  const { id, name, isAgent } = applicant;
  // Made once for both cases below: with an id it can be pressed to open the profile, with an
  // empty one it is a plain picture.
  const avatar = <PersonAvatar person={applicant} size={48} />;
  // Both buttons get the same busy value, so one answer under way disables the two of them.
  const answer = { busy, onAnswer };
  return (
    <RowCollapse born={fresh} leaving={leaving} onGone={onGone}>
      <div className={styles.row} data-divided={divided || undefined}>
        {id ? (
          <Pressable
            kind="text"
            aria-label={`查看${name}的资料`}
            data-testid="apply-row-avatar"
            onClick={(event) => onOpenProfile(event.currentTarget.getBoundingClientRect())}
          >
            {avatar}
          </Pressable>
        ) : (
          avatar
        )}
        <div className={styles.texts}>
          <div className={styles.title}>
            <span>{name}</span>
            {isAgent && <KelvoTag label="Agent" />}
          </div>
          <div className={styles.subtitle}>{subtitle}</div>
        </div>
        {doneText ? (
          <ArriveFade className={styles.done} token={doneText}>
            <span data-testid={`done-${doneText}`}>{doneText}</span>
          </ArriveFade>
        ) : (
          <>
            <Answer {...answer} action="reject" label="拒绝" />
            <Answer {...answer} action="approve" label="同意" />
          </>
        )}
      </div>
    </RowCollapse>
  );
}

function Answer({
  action,
  label,
  busy,
  onAnswer,
}: {
  action: ContactsApplyAction;
  label: string;
  busy: ContactsApplyAction | undefined;
  onAnswer: (action: ContactsApplyAction) => void;
}) {
  // Just the button that was tapped may spin: while "approve" is on its way, "reject" is disabled
  // but keeps its label still. Disabling follows busy directly and does not wait for useBusyGrace.
  const spins = useBusyGrace(busy === action);
  return (
    <Pressable
      kind="text"
      className={styles.answer}
      disabled={busy !== undefined}
      data-action={action}
      onClick={() => onAnswer(action)}
    >
      <span className={styles.pill}>
        <BusyLabel busy={spins} indicator={<KelvoSpinLoader size={16} />}>
          {label}
        </BusyLabel>
      </span>
    </Pressable>
  );
}
