import { KelvoApiError } from '../../../../core/kelvo_api_error';
import { ValueNotifier } from '../../../../core/notifier';
import { sameValue } from '../../../../core/same_value';
import { nowMs } from '../../../../core/time_stamp_util';
import type { MissionDetail, MissionEtaView } from '../../../../protocol/mission';

const pause = 2000;

/** When a running mission may be done: asked for again as the mission changes, but never twice within 2 s. */
export class MissionEta extends ValueNotifier<MissionEtaView | undefined> {
  readonly #load: (signal: AbortSignal) => Promise<MissionEtaView>;
  /** What the mission was like when the estimate was last asked for. */
  #asked: unknown;
  #askedAt = 0;
  #call: AbortController | undefined;
  #timer: ReturnType<typeof setTimeout> | undefined;
  /** The server makes no estimates. */
  #isGone = false;

  constructor(load: (signal: AbortSignal) => Promise<MissionEtaView>) {
    super(undefined);
    this.#load = load;
  }

  follow({ mission, counts = mission.taskCounts }: MissionDetail): void {
    if (mission.status !== 'active' || mission.wrapup || this.#isGone) {
      this.#stop();
      this.#asked = undefined;
      this.value = undefined;
      return;
    }
    const facts = { updatedAt: mission.updatedAt, counts };
    if (sameValue(facts, this.#asked)) return;
    this.#asked = facts;
    clearTimeout(this.#timer);
    // The device's clock may have been set back.
    const wait = Math.min(this.#askedAt + pause - nowMs(), pause);
    if (wait > 0) this.#timer = setTimeout(() => void this.#ask(), wait);
    else void this.#ask();
  }

  override dispose(): void {
    this.#stop();
    super.dispose();
  }

  async #ask(): Promise<void> {
    this.#call?.abort();
    const call = new AbortController();
    this.#call = call;
    this.#askedAt = nowMs();
    try {
      const eta = await this.#load(call.signal);
      if (!call.signal.aborted) this.value = eta;
    } catch (error) {
      // Anything else may pass: the last estimate stays.
      if (call.signal.aborted || !(error instanceof KelvoApiError)) return;
      this.#isGone = error.status === 404;
    }
  }

  #stop(): void {
    clearTimeout(this.#timer);
    this.#call?.abort();
  }
}
