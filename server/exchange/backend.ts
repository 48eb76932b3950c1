import type { ExchangeReports, ReportName } from "@velto/voice/exchange/reports";

const PATIENCE_MS = 10_000;
const RETRY_MS = 1000;
/** Of one report that the backend hears and fails at: all later ones wait for it. */
const MOST_FAILURES = 60;

type Ask<Name extends ReportName> = ExchangeReports[Name]["ask"];
type Answer<Name extends ReportName> = ExchangeReports[Name]["answer"];

export interface Backend {
  /** Fails with the backend's own sentence as `Refused`, or when it can't be reached. */
  ask<Name extends ReportName>(name: Name, ask: Ask<Name>): Promise<Answer<Name>>;
  /** Is told in its order, once the backend can hear it. */
  tell<Name extends ReportName>(name: Name, ask: Ask<Name>): void;
  /** Stores a finished recording, in the same order. */
  keep(recording: { voiceCallId: string; kind: "recording" | "voicemail"; sound: Buffer }): void;
  /** Everything that was told has arrived, or never will. */
  settled(): Promise<void>;
}

/** The backend has heard it, and won't. After any other failure nobody knows whether it did. */
export class Refused extends Error {}
/** The backend is there, but something in it is broken; a full disk is another matter. */
class Failed extends Error {}

export function connectBackend(url: string, key: string, isStopping: () => boolean): Backend {
  const post = async (path: string, contentType: string, body: string | Buffer<ArrayBuffer>): Promise<unknown> => {
    const response = await fetch(`${url}/exchange/${path}`, {
      method: "POST",
      headers: { authorization: `Bearer ${key}`, "content-type": contentType },
      body,
      signal: AbortSignal.timeout(PATIENCE_MS),
    });
    if (response.ok) return response.json();
    const { error } = (await response.json().catch(() => ({}))) as { error?: string };
    // What the backend has refused it would refuse again.
    if (response.status < 500) throw new Refused(error ?? "The backend refused.");
    const message = `The backend answered with status ${response.status}.`;
    throw response.status === 500 ? new Failed(message) : new Error(message);
  };

  let last = Promise.resolve();
  /** Voices go on without a backend; its records are right again once it is back. */
  const inOrder = (work: () => Promise<unknown>) => {
    last = last.then(async () => {
      for (let failures = 0; ;) {
        try {
          await work();
          return;
        } catch (error) {
          if (error instanceof Refused) return console.error("A call's report was refused:", error.message);
          if (isStopping()) return;
          if (error instanceof Failed && ++failures === MOST_FAILURES)
            return console.error("A call's report was given up:", error.message);
          await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
        }
      }
    });
  };

  return {
    ask: async (name, ask) => (await post(name, "application/json", JSON.stringify(ask))) as never,
    tell: (name, ask) => inOrder(() => post(name, "application/json", JSON.stringify(ask))),
    keep: ({ voiceCallId, kind, sound }) => {
      const query = new URLSearchParams({ voiceCallId, kind, id: crypto.randomUUID() }).toString();
      inOrder(() => post(`recordingReady?${query}`, "audio/wav", sound as Buffer<ArrayBuffer>));
    },
    settled: () => last,
  };
}
