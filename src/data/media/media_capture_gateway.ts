import { nowMs } from '../../core/time_stamp_util';
import type { ImagePicker } from '../../platform/image_picker';
import type { ImageSize } from '../../platform/image_size';
import type { VoiceRecorder } from '../../platform/voice_recorder';

/** A file that the member chose, ready to be sent. */
export interface PickedMediaFile extends Partial<ImageSize> {
  readonly file: File;
  readonly name: string;
  readonly mime: string | undefined;
}

/** Neither a file nor an error: the member backed out. */
export interface MediaPickResult {
  readonly file?: PickedMediaFile;
  /** For the member. */
  readonly error?: string;
}

interface MediaCaptureSetup {
  picker: ImagePicker;
  imageSizeOf: (picture: Blob) => Promise<ImageSize | undefined>;
  createRecorder: () => VoiceRecorder;
}

/** The largest picture whose size is looked up. */
const probeLimit = 52_428_800;
/** How long the member may take to allow the microphone. */
const permissionTimeout = 6000;

const imageTypes: ReadonlyMap<string, string> = new Map([
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['png', 'image/png'],
  ['gif', 'image/gif'],
  ['webp', 'image/webp'],
  ['heic', 'image/heic'],
  ['bmp', 'image/bmp'],
]);

/** The type of a picture by its file name. */
export function mimeOfName(name: string): string | undefined {
  const dot = name.lastIndexOf('.');
  return dot < 0 ? undefined : imageTypes.get(name.slice(dot + 1).toLowerCase());
}

/** Pictures and voice messages that the member makes or chooses. Nothing here throws. */
export class MediaCaptureGateway {
  readonly #setup: MediaCaptureSetup;
  #recorder?: VoiceRecorder;

  constructor(setup: MediaCaptureSetup) {
    this.#setup = setup;
  }

  /** Takes a photo, or lets the member choose a picture from the gallery. */
  async pickImage(camera: boolean): Promise<MediaPickResult> {
    const { picker, imageSizeOf } = this.#setup;
    try {
      const file = await picker.pick(camera);
      if (!file) return {};
      const { name, type, size } = file;
      const pixels = size <= probeLimit ? await imageSizeOf(file) : undefined;
      return { file: { file, name, mime: type || mimeOfName(name), ...pixels } };
    } catch {
      return { error: camera ? '相机不可用或未授权，请检查系统设置' : '选取图片失败' };
    }
  }

  /** Whether it records now; it does not when the member does not allow the microphone. */
  async startVoiceRecording(): Promise<boolean> {
    const recorder = this.#setup.createRecorder();
    if (!(await startsInTime(recorder))) {
      recorder.dispose();
      return false;
    }
    this.#recorder?.dispose();
    this.#recorder = recorder;
    return true;
  }

  /** Ends the recording and gives it; undefined when there is none. */
  async stopVoiceRecording(): Promise<File | undefined> {
    const recorder = this.#recorder;
    this.#recorder = undefined;
    try {
      const sound = await recorder?.stop();
      if (!sound) return undefined;
      const extension = sound.type === 'audio/mp4' ? 'm4a' : 'webm';
      return new File([sound], `kelvo-voice-${nowMs()}.${extension}`, { type: sound.type });
    } catch {
      return undefined;
    } finally {
      recorder?.dispose();
    }
  }

  /** Ends the recording and drops it. */
  cancelVoiceRecording(): void {
    this.#recorder?.dispose();
    this.#recorder = undefined;
  }
}

function startsInTime(recorder: VoiceRecorder): Promise<boolean> {
  return new Promise((resolve) => {
    const timeout = setTimeout(() => resolve(false), permissionTimeout);
    const settle = (started: boolean) => {
      clearTimeout(timeout);
      resolve(started);
    };
    recorder.start().then(
      () => settle(true),
      () => settle(false),
    );
  });
}
