import { Context, type Stream } from "effect";
import type { TranscriptionError } from "../state/errors";

export type TranscriptionAudioFormat = "pcm16" | "pcmu" | "pcma";

export type TranscriptionAudioEvent =
  | { readonly type: "audio"; readonly audio: Uint8Array }
  /** The service may finish the text of the sound so far. */
  | { readonly type: "commit" };

export type TranscriptionEvent =
  | { readonly type: "delta"; readonly contentIndex: number; readonly delta: string; readonly itemId: string }
  | {
      readonly type: "commit";
      readonly contentIndex: number;
      readonly itemId: string;
      readonly previousItemId: string | null;
      readonly text: string;
    };

/**
 * Speech to text, supplied by a host. Each reader of the result opens a session of its own, which closes when the
 * reading ends.
 */
export class Transcription extends Context.Service<
  Transcription,
  {
    readonly transcribe: (
      audio: Stream.Stream<TranscriptionAudioEvent, TranscriptionError>,
      options: { readonly format: TranscriptionAudioFormat },
    ) => Stream.Stream<TranscriptionEvent, TranscriptionError>;
  }
>()("@velto/voice/Transcription") {}
