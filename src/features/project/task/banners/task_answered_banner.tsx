/*
 * Shows the answer that let a task go on: the question, the reply, who gave it and when. Names are
 * looked up through the people of the task, with the name stored in the record handed along. If
 * the record says that somebody relayed the answer, `Basis` adds who that was and quotes the
 * messages it rests on.
 */
import { useToday } from '../../../../core/use_today';
import type { ProjectTaskInputReplyRecord } from '../../../../protocol/project_task_input';
import { DateTime } from '../../../../widgets/date_time';
import { PersonPicture } from '../../cards/person_picture';
import type { TaskPartProps } from '../task_part';
import { type TaskPeople, useTaskPeople } from '../use_task_people';
import styles from './task_answered_banner.module.css';
import { TaskBanner } from './task_banner';
import * as TaskBannerRule from './task_banner_rule';

/** The answer that let the task go on. */
export function TaskAnsweredBanner({
  controller,
  reply,
}: TaskPartProps & { reply: ProjectTaskInputReplyRecord }) {
  const people = useTaskPeople(controller);
  const { question, replyText, responderId, responderName, repliedAt } = reply;
  // Used in the title and also put over the looked-up person for the picture, so that both show
  // the same name.
  const name = people.nameOf(responderId, responderName);
  // `clockText` needs it to decide whether the day is shown. Without a `repliedAt` the title has
  // no time beside it.
  const today = useToday();
  return (
    <TaskBanner
      icon="ok"
      tone="good"
      title={`${name} 已回答，任务继续执行`}
      trailing={repliedAt ? TaskBannerRule.clockText(repliedAt, today) : undefined}
      testId="task-answered-banner"
    >
      {question && <p className={styles.question}>{question}</p>}
      <div className={styles.reply}>
        <PersonPicture person={{ ...people.personOf(responderId), name }} size={20} />
        <span>{replyText}</span>
      </div>
      {reply.relayedByName && <Basis reply={reply} people={people} />}
    </TaskBanner>
  );
}

/** Who put the answer together, and from whose words. */
function Basis({
  reply: { relayedById = '', relayedByName, basis = [] },
  people,
}: {
  reply: ProjectTaskInputReplyRecord;
  people: TaskPeople;
}) {
  // Names are resolved first, because the list of senders, the keys and the quotes below all use
  // the shown name and not the id.
  const items = basis.map((item) => ({
    ...item,
    name: people.nameOf(item.senderId, item.senderName),
  }));
  // Somebody quoted twice is listed once: quotes from A, B and A give 'A、B', in order of first
  // appearance. With no basis this is an empty string, which hides the part about whose words were
  // used.
  const senders = [...new Set(items.map(({ name }) => name))].join('、');
  return (
    <div className={styles.basis}>
      由 <b>{people.nameOf(relayedById, relayedByName)}</b> 整理转达
      {senders && (
        <>
          {' '}
          · 依据 <b>{senders}</b> 的原话
        </>
      )}
      {items.map(({ name, ts, text }) => (
        <div key={`${name}|${ts}`} className={styles.source}>
          <div>
            <b>{name}</b>
            <time>
              <DateTime at={ts} />
            </time>
          </div>
          <p>{text}</p>
        </div>
      ))}
    </div>
  );
}
