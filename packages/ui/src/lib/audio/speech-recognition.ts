/** The page's speech recogniser, of which the platform's types know nothing. */
export interface SpeechRecognizer {
  continuous: boolean;
  interimResults: boolean;
  lang: string;
  onstart: (() => void) | null;
  onend: (() => void) | null;
  onerror: (() => void) | null;
  onresult: ((event: SpeechResults) => void) | null;
  start(): void;
  stop(): void;
}

export type SpeechResults = {
  /** The first result that is new or changed. */
  resultIndex: number;
  results: ArrayLike<ArrayLike<{ transcript: string }> & { isFinal: boolean }>;
};

type RecognizerWindow = {
  SpeechRecognition?: new () => SpeechRecognizer;
  webkitSpeechRecognition?: new () => SpeechRecognizer;
};

export function findSpeechRecognizer(): (new () => SpeechRecognizer) | undefined {
  const { SpeechRecognition, webkitSpeechRecognition } = window as unknown as RecognizerWindow;
  return SpeechRecognition ?? webkitSpeechRecognition;
}

/** What has become certain with this event; guesses still under way are left out. */
export function readFinalText({ resultIndex, results }: SpeechResults): string {
  return Array.from(results)
    .slice(resultIndex)
    .map((result) => (result.isFinal ? (result[0]?.transcript ?? "") : ""))
    .join("");
}
