/*
 * Shows one question of the queue as a card that opens, takes an answer and then shows what was
 * sent. What it shows follows from the item: isOpen unfolds the answer part, sent replaces the
 * answer field with the sent lines, and isSettled turns the field into something to acknowledge.
 * Taps go out through the callbacks, and the new state comes back with the next item. The card
 * itself remembers just its height at the moment of sending.
 */
import { useRef, useState } from 'react';
import { ContentSwap } from '../../../motion/content_swap';
import { ExitHold } from '../../../motion/exit_out';
import { FoldReveal } from '../../../motion/fold';
import { Pressable } from '../../../motion/pressable';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { PersonPicture } from '../cards/person_picture';
import * as ProjectLiveText from '../cards/project_live_text';
import { useElapsed } from '../clock/use_elapsed';
import type { ProjectPerson } from '../people/project_people';
import type { ProjectNeedsMeItem } from './needs_me_queue';
import * as NeedsMeText from './needs_me_text';
import { ProjectAnswerFace } from './project_answer_face';
import styles from './project_needs_me_card.module.css';
import { ProjectQuestion } from './project_question';

/** A question to the member: closed, its first line; open, all of it and where they answer. */
export function ProjectNeedsMeCard({
  item,
  person,
  via,
  onOpenCard,
  onOpenTask,
  onSend,
  onAcknowledge,
}: {
  item: ProjectNeedsMeItem;
  /** Who has the task. */
  person: ProjectPerson | undefined;
  /**
   * Goes through ExitHold, which hands the line to be drawn to Via, so Via itself doesn't deal
   * with undefined.
   */
  via: NeedsMeText.ProjectViaLine | undefined;
  /**
   * Called from the cover, which is there only while the card is closed.
   */
  onOpenCard: () => void;
  /**
   * Called from the head, which takes taps only while the card is open. Cover and head must stay
   * opposites, or one tap could mean both.
   */
  onOpenTask: () => void;
  onSend: () => void;
  /** They have seen that it is settled. */
  onAcknowledge: () => void;
}) {
  // sent is undefined until there is an answer to show. It and isSettled both mark the card as
  // over, but only sent takes the answer field away: a settled question keeps it, so that the text
  // can still be copied.
  const { ask, draft, question, isOpen, isSettled, sent } = item;
  const { taskId, title, inputOptions } = ask.task;
  const body = useRef<HTMLDivElement>(null);
  // Used as the minimum height only together with sent, so a measurement alone changes nothing. It
  // stays undefined when the answer was not sent from this mounted card, and the body then takes
  // its natural height.
  const [height, setHeight] = useState<number>();
  // Also part of the labels for screen readers, so a task without an assignee is still announced
  // with a word in place of the name.
  const name = person?.name ?? '未指派';
  return (
    <section
      className={styles.card}
      data-open={isOpen || undefined}
      data-over={sent !== undefined || isSettled || undefined}
      data-testid={`needs-me-card:${taskId}`}
    >
      {!isOpen && (
        <Pressable
          kind="object"
          className={styles.cover}
          aria-label={`${name}，${isSettled ? NeedsMeText.settledWord : '等你回答'}，${title}`}
          onClick={onOpenCard}
        />
      )}
      {/* The few words that were sent don't make it shorter than it was with the answer. */}
      <div ref={body} className={styles.body} style={{ minHeight: sent && height }}>
        <Pressable
          kind="chrome"
          className={styles.head}
          aria-label={`${name}，${title}，打开任务详情`}
          aria-hidden={!isOpen}
          data-testid="needs-me-head"
          onClick={isOpen ? onOpenTask : undefined}
        >
          <PersonPicture person={person} size={20} />
          <b className={styles.name}>{name}</b>
          <ContentSwap
            swapKey={sent !== undefined || isSettled}
            className={styles.when}
            data-testid="needs-me-tick"
          >
            <span className={styles.tick}>
              {sent && '已回答'}
              {isSettled && NeedsMeText.settledWord}
              {!sent && !isSettled && <Waited since={item.since} />}
            </span>
          </ContentSwap>
          <span className={styles.title}>{ProjectLiveText.shortTitle(title)}</span>
          <span className={styles.chevron}>
            <KelvoLineIcon kind="chevRight" size={14} />
          </span>
        </Pressable>
        <ExitHold value={via}>{(shown) => <Via via={shown} />}</ExitHold>
        <ProjectQuestion text={question} open={isOpen} />
        <FoldReveal open={isOpen}>
          <ContentSwap swapKey={sent !== undefined}>
            {sent ? (
              <div className={styles.sent} data-testid="needs-me-sent">
                {sent.map((line) => (
                  <div key={line}>{line}</div>
                ))}
              </div>
            ) : (
              <ProjectAnswerFace
                draft={draft}
                question={question}
                options={inputOptions}
                open={isOpen}
                onAcknowledge={isSettled ? onAcknowledge : undefined}
                onSend={() => {
                  // Measured before onSend, while the answer field is still laid out. A body of
                  // 240 pixels then stays at least 240 high when the short sent lines take over;
                  // measured afterwards, it could already have shrunk.
                  setHeight(body.current?.offsetHeight);
                  onSend();
                }}
              />
            )}
          </ContentSwap>
        </FoldReveal>
      </div>
    </section>
  );
}

/**
 * A component of its own, so that what useElapsed updates renders this word and not the whole
 * card, and so that the hook goes away once the question is answered or settled.
 */
function Waited({ since }: { since: number }) {
  return NeedsMeText.headWord(useElapsed({ workedAt: since }));
}

function Via({ via: { text, note, alert } }: { via: NeedsMeText.ProjectViaLine }) {
  // An alert of false becomes undefined, as React would write data-alert="false" and the attribute
  // would be there. A note follows the text after a colon; without one the text stands alone.
  return (
    <p className={styles.via} data-testid="needs-me-via-text">
      <span data-alert={alert || undefined}>{text}</span>
      {note && `：${note}`}
    </p>
  );
}
