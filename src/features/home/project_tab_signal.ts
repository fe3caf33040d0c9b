import { type Unsubscribe, type ValueListenable, ValueNotifier } from '../../core/notifier';

interface RunningProjects {
  /** Some task of the member's projects runs. */
  readonly running: ValueListenable<boolean>;
  /** How many questions wait for the member. */
  readonly waitingMe: ValueListenable<number>;
}

/** What the projects tab says to screen readers, and whether it glows. A question that waits comes first. */
export class ProjectTabSignal extends ValueNotifier<string> {
  readonly glow = new ValueNotifier(false);
  readonly #projects: RunningProjects;
  readonly #stops: readonly Unsubscribe[];

  constructor(projects: RunningProjects) {
    super('');
    this.#projects = projects;
    const sync = () => this.#sync();
    this.#stops = [projects.running.listen(sync), projects.waitingMe.listen(sync)];
    sync();
  }

  override dispose(): void {
    for (const stop of this.#stops) stop();
    this.glow.dispose();
    super.dispose();
  }

  #sync(): void {
    const running = this.#projects.running.value;
    const waiting = this.#projects.waitingMe.value;
    this.glow.value = running && waiting === 0;
    this.value = labelOf(running, waiting);
  }
}

function labelOf(running: boolean, waitingMe: number): string {
  if (waitingMe > 0) return `项目，${waitingMe} 件等你回答`;
  return running ? '项目，有任务进行中' : '项目';
}
