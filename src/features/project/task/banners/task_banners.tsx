/*
 * Shows up to two banners over a task: one for its open question or the answer to it, one for an
 * alert about a stuck run. Both are worked out anew from the controller's snapshot, and each has a
 * `TaskPlace` that handles its coming and going. Question and answer share a place, so that one
 * fades into the other, and `keyOf` decides when that happens.
 */
import { useValue } from '../../../../core/use_value';
import { FadeOverSwap } from '../../../../motion/content_swap';
import { PopScale } from '../../../../motion/pop_scale';
import type { ProjectTaskExecAlert, ProjectTaskView } from '../../../../protocol/project_task';
import type { ProjectTaskInputReplyRecord } from '../../../../protocol/project_task_input';
import { AnimatedHeight } from '../../../../widgets/overlays/animated_height';
import { useWasAbsent } from '../../cards/use_was_absent';
import { useReached } from '../../clock/use_elapsed';
import { askOf, type ProjectTaskAsk } from '../project_task_ask';
import type { TaskPartProps } from '../task_part';
import { TaskPlace } from '../task_place';
import { TaskAnsweredBanner } from './task_answered_banner';
import { TaskAskBanner } from './task_ask_banner';
import { TaskBanner } from './task_banner';
import * as TaskBannerRule from './task_banner_rule';
import styles from './task_banners.module.css';

/**
 * Carries whatever the banner needs to draw itself, so that the place below can render from the
 * value it is given without looking at the snapshot.
 */
type Told =
  | { readonly kind: 'ask'; readonly task: ProjectTaskView; readonly ask: ProjectTaskAsk }
  | { readonly kind: 'answered'; readonly reply: ProjectTaskInputReplyRecord };

/** What needs attention while a task runs: its question, which turns into the answer, and that it is stuck. */
export function TaskBanners({ controller }: TaskPartProps) {
  const snapshot = useValue(controller.snapshot);
  // There may be no snapshot yet; the task is then undefined and neither banner has anything to
  // show.
  const { task, events = [] } = snapshot ?? {};
  const { memberId } = controller;
  const ask = task?.waitingQuestion ? askOf(task, events, memberId) : undefined;
  const answered = task && TaskBannerRule.answeredOf(task, memberId);
  // An answer with an end is dropped once that time is reached. The hook is called even without an
  // answer, as hooks have to run in the same order on each render.
  const isAnswerOld = useReached(answered?.until);
  // An open question goes before an answer; an answer is told while it isn't old, and otherwise
  // the place is empty.
  const told: Told | undefined =
    task && ask
      ? { kind: 'ask', task, ask }
      : answered && !isAnswerOld
        ? { kind: 'answered', reply: answered.reply }
        : undefined;
  // Independent of the above, so a question and an alert can stand together.
  const alert = snapshot && TaskBannerRule.alertOf(snapshot);
  const alertIsNew = useWasAbsent(alert !== undefined);
  return (
    <>
      <TaskPlace shows={told} arrival="grow" steady>
        {(shown) => (
          <div ref={controller.question} className={styles.place}>
            <AnimatedHeight className={styles.glide}>
              <FadeOverSwap swapKey={keyOf(shown)}>
                {shown.kind === 'ask' ? (
                  <TaskAskBanner controller={controller} task={shown.task} ask={shown.ask} />
                ) : (
                  <TaskAnsweredBanner controller={controller} reply={shown.reply} />
                )}
              </FadeOverSwap>
            </AnimatedHeight>
          </div>
        )}
      </TaskPlace>
      <TaskPlace shows={alert} arrival="grow" steady>
        {(shown) => (
          <PopScale play={alertIsNew} className={styles.place}>
            <AlertBanner alert={shown} />
          </PopScale>
        )}
      </TaskPlace>
    </>
  );
}

/** Another one fades in over the last. */
function keyOf(told: Told): string {
  if (told.kind === 'answered') return `answered:${told.reply.repliedAt}`;
  const { ask, task } = told;
  // A change in one of these parts counts as another banner. If the word goes from
  // 'askCoordinator' to 'forwarded', the key changes and the new one fades in; other updates of
  // the task keep the key and change the banner in place.
  return `ask:${task.waitingSince}:${ask.word}:${ask.route?.escalation?.at}`;
}

function AlertBanner({ alert: { redispatchCount } }: { alert: ProjectTaskExecAlert }) {
  // Undefined means that the count isn't known and leaves the brackets out, while a count of 0 is
  // shown as 0.
  const tries = redispatchCount === undefined ? '' : `（已重唤 ${redispatchCount} 次）`;
  return (
    <TaskBanner
      icon="retry"
      tone="bad"
      title={`连续 3 次未能推进，系统正在自动重试${tries}`}
      testId="task-alert-banner"
    >
      <p className={styles.note}>恢复后自动续跑，无需值守；也可在下方取消任务，转人工处理</p>
    </TaskBanner>
  );
}
