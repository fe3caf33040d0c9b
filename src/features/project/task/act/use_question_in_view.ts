import { type RefObject, useEffect } from 'react';
import { afterFrame } from '../../../../core/after_frame';
import type { Unsubscribe, ValueListenable } from '../../../../core/notifier';
import { useOwned } from '../../../../core/use_owned';
import { useMotionReduce } from '../../../../motion/motion_scope';
import { ScrollFollow, scrollerOf } from '../../../../motion/scroll_follow';
import type { WindowMetrics } from '../../../../platform/window_metrics';
import { useOverlayHost } from '../../../../widgets/overlays/overlay_context';
import type { ProjectTaskDetailController } from '../project_task_detail_controller';

const gap = 8;
/** So long after the member went into the field does the keyboard count as coming up for it. */
const keyboardComes = 600;

/** For the field of an answer: the question stands at the top of the page while the keyboard is up. */
export function useQuestionInView({ question }: ProjectTaskDetailController): QuestionInView {
  const { metrics } = useOverlayHost();
  const reduce = useMotionReduce();
  const view = useOwned(() => new QuestionInView(question, metrics));
  useEffect(() => {
    view.reduced = reduce;
  }, [view, reduce]);
  return view;
}

class QuestionInView {
  reduced = false;
  readonly #question: RefObject<HTMLElement | null>;
  readonly #metrics: ValueListenable<Pick<WindowMetrics, 'keyboard'>>;
  readonly #stop: Unsubscribe;
  #cancel = () => {};
  #page: { readonly scroller: HTMLElement; readonly follow: ScrollFollow } | undefined;
  #focusedAt = Number.NEGATIVE_INFINITY;
  #hasCursor = false;
  #isUp = false;
  /** Where the page was before. */
  #before: number | undefined;

  constructor(
    question: RefObject<HTMLElement | null>,
    metrics: ValueListenable<Pick<WindowMetrics, 'keyboard'>>,
  ) {
    this.#question = question;
    this.#metrics = metrics;
    this.#stop = metrics.listen(() => this.#onMetrics());
  }

  /** The member has gone into the field. */
  readonly enter = (): void => {
    this.#hasCursor = true;
    const scroller = this.#question.current && scrollerOf(this.#question.current);
    if (!scroller) return;
    this.#page ??= { scroller, follow: new ScrollFollow(scroller) };
    this.#before ??= scroller.scrollTop;
    this.#focusedAt = performance.now();
    this.#show();
  };

  readonly leave = (): void => {
    this.#hasCursor = false;
    if (this.#metrics.value.keyboard === 0) this.#before = undefined;
  };

  dispose(): void {
    this.#stop();
    this.#cancel();
    this.#page?.follow.dispose();
  }

  #onMetrics(): void {
    if (this.#metrics.value.keyboard > 0) {
      // A tap into the field brings it back, though the member never left that.
      if (!this.#isUp && this.#hasCursor) this.enter();
      this.#isUp = true;
      if (performance.now() - this.#focusedAt > keyboardComes) return;
      // Only then has the page made room for the keyboard.
      this.#cancel();
      this.#cancel = afterFrame(() => this.#show());
    } else if (this.#isUp) {
      this.#isUp = false;
      if (this.#before !== undefined) this.#scrollTo(this.#before);
      this.#before = undefined;
    }
  }

  #show(): void {
    const question = this.#question.current;
    if (!question || !this.#page) return;
    const { scroller } = this.#page;
    const bar = Number.parseFloat(getComputedStyle(scroller).scrollPaddingTop) || 0;
    const top = scroller.getBoundingClientRect().top + bar + gap;
    this.#scrollTo(scroller.scrollTop + question.getBoundingClientRect().top - top);
  }

  #scrollTo(offset: number): void {
    if (!this.#page) return;
    const { follow } = this.#page;
    follow.reduced = this.reduced;
    void follow.toOffset(offset, { force: true });
  }
}
