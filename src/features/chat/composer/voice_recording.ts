import { ValueNotifier } from '../../../core/notifier';
import type { MediaCaptureGateway } from '../../../data/media/media_capture_gateway';

export interface VoiceRecordingState {
  /** In epoch milliseconds. */
  readonly startedAt: number;
  /** The finger has gone up so far that lifting it drops the recording. */
  readonly cancelArmed: boolean;
}

interface VoiceRecordingSetup {
  readonly gateway: Pick<
    MediaCaptureGateway,
    'startVoiceRecording' | 'stopVoiceRecording' | 'cancelVoiceRecording'
  >;
  readonly nowMs: () => number;
  readonly onFailure: (text: string) => void;
  readonly onRecorded: (sound: File) => void;
}

const cancelDistance = 80;
const shortest = 1000;

/** No permission helps where the browser lends its microphone to no page. */
const whyNoMicrophone = () =>
  globalThis.isSecureContext === false
    ? '这个地址不是 https，不能录音'
    : '需要麦克风权限，请在系统设置中开启';

/** Records while a finger is held down. Heights are those of the finger in the window. */
export class VoiceRecording {
  /** Undefined while nothing is recorded. */
  readonly state = new ValueNotifier<VoiceRecordingState | undefined>(undefined);
  readonly #setup: VoiceRecordingSetup;
  /** Where the finger came down; undefined once it is lifted. */
  #pressedAt?: number;
  /** As in the state, also before there is one. */
  #cancelArmed = false;
  #starting = false;

  constructor(setup: VoiceRecordingSetup) {
    this.#setup = setup;
  }

  async press(height: number): Promise<void> {
    if (this.state.value) return;
    const { gateway, nowMs, onFailure } = this.#setup;
    this.#pressedAt = height;
    this.#cancelArmed = false;
    // A touch that was too short has asked for the microphone already: it is for this one.
    if (this.#starting) return;
    this.#starting = true;
    const started = await gateway.startVoiceRecording();
    this.#starting = false;
    if (!started) onFailure(whyNoMicrophone());
    else if (this.#pressedAt === undefined) gateway.cancelVoiceRecording();
    else this.state.value = { startedAt: nowMs(), cancelArmed: this.#cancelArmed };
  }

  move(height: number): void {
    if (this.#pressedAt === undefined) return;
    const cancelArmed = this.#pressedAt - height > cancelDistance;
    this.#cancelArmed = cancelArmed;
    const recording = this.state.value;
    if (recording && cancelArmed !== recording.cancelArmed) {
      this.state.value = { ...recording, cancelArmed };
    }
  }

  async release(): Promise<void> {
    const recording = this.#end();
    if (!recording) return;
    const { gateway, nowMs, onFailure, onRecorded } = this.#setup;
    if (recording.cancelArmed) return gateway.cancelVoiceRecording();
    if (nowMs() - recording.startedAt < shortest) {
      gateway.cancelVoiceRecording();
      return onFailure('说话时间太短');
    }
    const sound = await gateway.stopVoiceRecording();
    if (sound && sound.size > 0) onRecorded(sound);
    else onFailure('录音失败');
  }

  /** The system took the finger's movement for itself, or the member leaves. */
  cancel(): void {
    if (this.#end()) this.#setup.gateway.cancelVoiceRecording();
  }

  #end(): VoiceRecordingState | undefined {
    const recording = this.state.value;
    this.#pressedAt = undefined;
    this.state.value = undefined;
    return recording;
  }
}
