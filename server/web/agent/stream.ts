import type { Session } from "./session";

/** An empty line now and then shows that the connection lives. */
const HEARTBEAT = 15_000;
/** Time after the last event, for events that may still follow. */
const LINGER = 1_000;

/**
 * The session's events from this place on, one a line, then new ones as they happen. It ends when the session is quiet
 * or its token runs out.
 */
export function streamOf(session: Session, from: number, endsAt: number): ReadableStream<Uint8Array> {
  const encoder = new TextEncoder();
  const left = new AbortController();
  let next = from;
  return new ReadableStream<Uint8Array>({
    async pull(controller) {
      for (;;) {
        const events = await session.log.read(next);
        if (events.length > 0) {
          next = events.at(-1)!.index + 1;
          return controller.enqueue(encoder.encode(events.map((event) => `${JSON.stringify(event)}\n`).join("")));
        }
        const wasQuiet = session.isQuiet;
        const patience = Math.min(wasQuiet ? LINGER : HEARTBEAT, endsAt - Date.now());
        if (patience > 0) await session.log.news(next, patience, left.signal);
        if (session.log.length > next) continue;
        const isOver = left.signal.aborted || session.log.isBroken || Date.now() >= endsAt;
        if (isOver || (wasQuiet && session.isQuiet)) return controller.close();
        if (!wasQuiet) return controller.enqueue(encoder.encode("\n"));
      }
    },
    cancel: () => left.abort(),
  });
}
