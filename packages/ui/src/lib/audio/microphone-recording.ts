export type RecordingEvents = {
  /** Also called when the recording ended by itself, as when the microphone is unplugged. */
  onEnd: () => void;
  onRecording: (recording: Blob) => void;
  onError: (message: string) => void;
};

export const canRecord = (): boolean =>
  typeof window !== "undefined" && "MediaRecorder" in window && "mediaDevices" in navigator;

function release(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}

/** Records the microphone, one recording at a time, and never keeps it open longer than that. */
export class MicrophoneRecording {
  readonly #events: RecordingEvents;
  #recorder: MediaRecorder | null = null;
  #starting = false;
  #open = false;

  constructor(events: RecordingEvents) {
    this.#events = events;
  }

  /** From here on events are reported, until the returned function is called. */
  readonly open = (): (() => void) => {
    this.#open = true;
    return () => {
      this.#open = false;
      this.stop();
    };
  };

  /** Whether it records now. A second call while the member is still being asked changes nothing. */
  async start(): Promise<boolean> {
    if (!canRecord()) return false;
    if (this.#recorder?.state === "recording") return true;
    if (this.#starting) return false;
    this.#starting = true;
    let stream: MediaStream | undefined;
    try {
      stream = await navigator.mediaDevices.getUserMedia({ audio: true });
      if (this.#open) {
        this.#record(stream);
        return true;
      }
      release(stream);
    } catch {
      if (stream) release(stream);
      if (this.#open) {
        this.#events.onEnd();
        this.#events.onError("Couldn't access your microphone. Allow microphone access and try again.");
      }
    } finally {
      this.#starting = false;
    }
    return false;
  }

  stop(): void {
    if (this.#recorder?.state === "recording") this.#recorder.stop();
  }

  #record(stream: MediaStream): void {
    const recorder = new MediaRecorder(stream);
    const chunks: Blob[] = [];
    const end = () => {
      this.#recorder = null;
      release(stream);
      if (this.#open) this.#events.onEnd();
    };
    recorder.ondataavailable = ({ data }) => {
      if (data.size > 0) chunks.push(data);
    };
    recorder.onstop = () => {
      end();
      if (!this.#open) return;
      const recording = new Blob(chunks, { type: recorder.mimeType || "audio/webm" });
      if (recording.size > 0) this.#events.onRecording(recording);
      else this.#events.onError("No audio was captured. Please try again.");
    };
    recorder.onerror = () => {
      // The browser still sends "stop" afterwards; a broken recording must not be taken for a whole one.
      recorder.onstop = null;
      end();
      if (this.#open) this.#events.onError("Recording stopped unexpectedly. Please try again.");
    };
    recorder.start();
    this.#recorder = recorder;
  }
}
