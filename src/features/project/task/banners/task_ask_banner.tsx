/*
 * Shows the question a task has stopped for, who asked it and who is to answer. The word of the
 * `ask` decides nearly everything: the icon and tone, whether the coordinator's remark is shown,
 * and how the line behind the asker's name reads. The question is cut short while folded, and a
 * button to unfold it appears once measuring shows that something is hidden.
 */
import { type ReactNode, useState } from 'react';
import { useToday } from '../../../../core/use_today';
import { Pressable } from '../../../../motion/pressable';
import type { ProjectTaskView } from '../../../../protocol/project_task';
import { PersonPicture } from '../../cards/person_picture';
import * as ProjectFlowText from '../../rules/project_flow_text';
import {
  askedSince,
  askTitle,
  coordinatorNameOf,
  directReason,
  type ProjectTaskAsk,
  suggestionOf,
} from '../project_task_ask';
import type { TaskPartProps } from '../task_part';
import { type TaskPeople, useTaskPeople } from '../use_task_people';
import styles from './task_ask_banner.module.css';
import { TaskBanner } from './task_banner';
import * as TaskBannerRule from './task_banner_rule';

/** The question that a task has stopped for. */
export function TaskAskBanner({
  controller,
  task,
  ask,
}: TaskPartProps & { task: ProjectTaskView; ask: ProjectTaskAsk }) {
  const people = useTaskPeople(controller);
  const { assigneeId = '', waitingQuestion = '', waitingSince } = task;
  // These three words make the banner urgent with a help icon. Other asks are waiting on somebody
  // else and get an hourglass without a tone.
  const isMine = ask.word === 'askYou' || ask.word === 'forwarded' || ask.word === 'missed';
  const since = askedSince(ask, task);
  const today = useToday();
  return (
    <TaskBanner
      icon={isMine ? 'circleHelp' : 'hourglass'}
      tone={isMine ? 'urgent' : undefined}
      title={askTitle(ask, task, people.nameOf)}
      trailing={since ? TaskBannerRule.clockText(since, today) : undefined}
      testId="task-ask-banner"
    >
      {ask.word === 'forwarded' && <Relay ask={ask} people={people} />}
      <Question key={waitingSince} text={waitingQuestion} />
      <div className={styles.asker}>
        {assigneeId && <PersonPicture person={people.personOf(assigneeId)} size={16} />}
        <span>
          <b>{people.nameOf(assigneeId, ask.latestAsk?.actorName)}</b>
          <AskedWhom task={task} ask={ask} people={people} />
        </span>
      </div>
    </TaskBanner>
  );
}

/** What the coordinator says about it. */
function Relay({ ask, people }: { ask: ProjectTaskAsk; people: TaskPeople }) {
  const escalation = ask.route?.escalation;
  // Uses `||` so that an empty note also falls back to the suggestion. If neither has text, the
  // row is left out along with the picture.
  const note = escalation?.note || suggestionOf(escalation);
  if (!note) return null;
  return (
    <div className={styles.relay} data-testid="project-task-ask-relay">
      {ask.coordinatorId && <PersonPicture person={people.personOf(ask.coordinatorId)} size={20} />}
      <span>{note}</span>
    </div>
  );
}

/**
 * Gives the text that follows the asker's name on the same line, so each result starts with a
 * space.
 */
function AskedWhom({
  task: { waitingTargetId },
  ask,
  people,
}: {
  task: ProjectTaskView;
  ask: ProjectTaskAsk;
  people: TaskPeople;
}): ReactNode {
  const coordinator = <i>@{coordinatorNameOf(ask, people.nameOf)}</i>;
  switch (ask.word) {
    case 'askCoordinator':
      return (
        <>
          {' '}
          提问给 {coordinator} · {ProjectFlowText.coordinatorTimeoutHint()}
        </>
      );
    // Both words mean that the coordinator was asked first and the member is now to answer, so
    // they share one wording.
    case 'forwarded':
    case 'missed':
      return <> 提的问 · 先问的 {coordinator}</>;
    case 'askYou': {
      // The reason is optional; without it the text ends after saying that the member was asked.
      const reason = directReason(ask);
      return reason ? ` 提问给你 · ${reason}` : ' 提问给你';
    }
    default:
      // A wait without a target is told as a question to a human. Otherwise the target is named,
      // with the name from the latest ask handed along.
      if (!waitingTargetId) return ' 提问给 人工';
      return (
        <>
          {' '}
          提问给 <i>@{people.nameOf(waitingTargetId, ask.latestAsk?.inputTargetName)}</i>
        </>
      );
  }
}

/** Four lines of it, unless the member wants all. */
function Question({ text }: { text: string }) {
  // Belongs to one question: the banner keys this component by `waitingSince`, so a new question
  // starts folded and is measured afresh.
  const [isLong, setIsLong] = useState(false);
  const [expanded, setExpanded] = useState(false);
  // Used as a ref callback, so it gets the paragraph once that is in the page. Observing reports
  // the first size too, which means that a long text is noticed without any resize.
  const measure = (element: HTMLElement | null) => {
    if (!element) return;
    const observer = new ResizeObserver(() => {
      // Unfolded text has nothing hidden and would measure as short. Measuring it would take away
      // the button that folds it again.
      if (element.dataset.expanded) return;
      // Both heights are rounded to whole pixels, so a difference of one doesn't count: 81 against
      // 80 is short, 100 against 80 is long.
      setIsLong(element.scrollHeight > element.clientHeight + 1);
    });
    observer.observe(element);
    // Handed back to React as the cleanup of the ref, so that the observer doesn't outlive the
    // paragraph.
    return () => observer.disconnect();
  };
  return (
    <>
      <p
        ref={measure}
        className={styles.question}
        data-expanded={expanded || undefined}
        data-testid="project-task-ask-question"
      >
        {text}
      </p>
      {isLong && (
        <Pressable
          kind="text"
          className={styles.more}
          aria-expanded={expanded}
          data-testid="project-task-ask-more"
          onClick={() => setExpanded(!expanded)}
        >
          {expanded ? '收起' : '展开全文'}
        </Pressable>
      )}
    </>
  );
}
