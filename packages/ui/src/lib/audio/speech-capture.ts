import { canRecord, MicrophoneRecording } from "./microphone-recording";
import { findSpeechRecognizer, readFinalText, type SpeechRecognizer } from "./speech-recognition";
import { normalizeAudioBlobToWav } from "./wav";

/** How speech is taken: the page writes it down, or only records it, or can do neither. */
export type SpeechInputMode = "speech-recognition" | "media-recorder" | "none";

export function detectSpeechInputMode(): SpeechInputMode {
  if (typeof window === "undefined") return "none";
  if (findSpeechRecognizer()) return "speech-recognition";
  return canRecord() ? "media-recorder" : "none";
}

export type SpeechCallbacks = {
  /** Receives each recording as a WAV file, or as it was recorded where it can't be converted. */
  onBlobCreated?: (recording: Blob) => void | Promise<void>;
  onTranscriptionChange?: (text: string) => void;
  /** Turns a recording into text where the page itself can't. */
  onAudioRecorded?: (recording: Blob) => Promise<string>;
  onRecordingError?: (message: string) => void;
};

export type SpeechSettings = SpeechCallbacks & { mode: SpeechInputMode; lang: string };

export type SpeechState = { isListening: boolean; isProcessing: boolean };

/** The recording behind one microphone button. It always reports to the newest callbacks, and to none once closed. */
export class SpeechCapture {
  #state: SpeechState = { isListening: false, isProcessing: false };
  #settings: SpeechSettings;
  #open = false;
  #recognizer: SpeechRecognizer | null = null;
  readonly #listeners = new Set<() => void>();
  readonly #microphone = new MicrophoneRecording({
    onEnd: () => {
      if (this.#settings.mode === "media-recorder") this.#change({ isListening: false });
    },
    onRecording: (recording) => void this.#deliver(recording),
    onError: (message) => this.#settings.onRecordingError?.(message),
  });

  constructor(settings: SpeechSettings) {
    this.#settings = settings;
  }

  readonly getState = (): SpeechState => this.#state;

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  configure(settings: SpeechSettings): void {
    const { mode, lang } = this.#settings;
    // A recogniser can't change its language while it listens.
    if (mode !== settings.mode || lang !== settings.lang) this.#tearDown();
    this.#settings = settings;
  }

  readonly open = (): (() => void) => {
    this.#open = true;
    const close = this.#microphone.open();
    return () => {
      this.#open = false;
      close();
      this.#tearDown();
    };
  };

  async toggle(): Promise<void> {
    const { mode, onBlobCreated } = this.#settings;
    if (mode === "none") return;
    if (mode === "media-recorder") {
      if (this.#state.isListening) {
        this.#microphone.stop();
        this.#change({ isListening: false });
      } else if (await this.#microphone.start()) this.#change({ isListening: true });
    } else if (this.#recognizer) {
      this.#recognizer.stop();
      if (onBlobCreated) this.#microphone.stop();
    } else if (!onBlobCreated || (await this.#microphone.start())) this.#recognize();
  }

  #recognize(): void {
    const Recognizer = findSpeechRecognizer();
    if (!Recognizer) return;
    const recognizer = new Recognizer();
    const end = () => {
      if (this.#recognizer === recognizer) this.#recognizer = null;
      this.#microphone.stop();
      this.#change({ isListening: false });
    };
    Object.assign(recognizer, { continuous: true, interimResults: true, lang: this.#settings.lang });
    recognizer.onstart = () => this.#change({ isListening: true });
    recognizer.onend = end;
    recognizer.onerror = end;
    recognizer.onresult = (event) => {
      const text = readFinalText(event);
      if (text) this.#settings.onTranscriptionChange?.(text);
    };
    this.#recognizer = recognizer;
    try {
      recognizer.start();
    } catch {
      end();
    }
  }

  #tearDown(): void {
    const recognizer = this.#recognizer;
    this.#recognizer = null;
    if (recognizer) {
      Object.assign(recognizer, { onstart: null, onend: null, onerror: null, onresult: null });
      recognizer.stop();
    }
    this.#microphone.stop();
    this.#change({ isListening: false });
  }

  async #deliver(recording: Blob): Promise<void> {
    this.#change({ isProcessing: true });
    try {
      const converted = await normalizeAudioBlobToWav(recording);
      if (!this.#open) return;
      await this.#settings.onBlobCreated?.(converted);
      if (this.#settings.mode !== "media-recorder") return;
      const text = await this.#settings.onAudioRecorded?.(converted);
      if (text) this.#settings.onTranscriptionChange?.(text);
    } catch {
      if (this.#open) this.#settings.onRecordingError?.("Couldn't process the recording. Please try again.");
    } finally {
      this.#change({ isProcessing: false });
    }
  }

  #change(changes: Partial<SpeechState>): void {
    this.#state = { ...this.#state, ...changes };
    for (const listener of this.#listeners) listener();
  }
}
