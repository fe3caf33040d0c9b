/** Records one voice message. */
export interface VoiceRecorder {
  /** Begins to record; fails without a microphone, or without the member's permission to use it. */
  start(): Promise<void>;
  /** Ends the recording and gives it. */
  stop(): Promise<Blob>;
  /** Lets go of the microphone; a recording that was not stopped is dropped. */
  dispose(): void;
}

/** The first one that the browser can write is taken: AAC where the device encodes it. */
const formats = ['audio/mp4;codecs=mp4a.40.2', 'audio/mp4', 'audio/webm'];

export class BrowserVoiceRecorder implements VoiceRecorder {
  readonly #parts: Blob[] = [];
  #stream?: MediaStream;
  #recorder?: MediaRecorder;
  #disposed = false;

  async start(): Promise<void> {
    const stream = await navigator.mediaDevices.getUserMedia({
      audio: {
        channelCount: 1,
        sampleRate: 44_100,
        autoGainControl: false,
        echoCancellation: false,
        noiseSuppression: false,
      },
    });
    this.#stream = stream;
    if (this.#disposed) {
      // The member allowed the microphone after the caller had given up.
      this.dispose();
      throw new Error('the recording was given up');
    }
    const mimeType = formats.find((format) => MediaRecorder.isTypeSupported(format));
    const recorder = new MediaRecorder(stream, { mimeType, audioBitsPerSecond: 64_000 });
    recorder.ondataavailable = ({ data }) => this.#parts.push(data);
    for (const track of stream.getAudioTracks()) {
      // A call has the microphone to itself.
      track.onmute = () => recorder.pause();
      track.onunmute = () => recorder.resume();
    }
    recorder.start();
    this.#recorder = recorder;
  }

  async stop(): Promise<Blob> {
    const recorder = this.#recorder;
    if (!recorder) throw new Error('nothing was recorded');
    // It has stopped by itself when the microphone was unplugged.
    if (recorder.state !== 'inactive') {
      await new Promise((resolve) => {
        recorder.onstop = resolve;
        recorder.stop();
      });
    }
    const [type] = recorder.mimeType.split(';', 1);
    return new Blob(this.#parts, { type });
  }

  dispose(): void {
    this.#disposed = true;
    for (const track of this.#stream?.getTracks() ?? []) track.stop();
  }
}
