import { eventId } from "../event-order";
import type { AgentChatEvent, AgentHappening } from "../events";

const encoder = new TextEncoder();
const linesOf = (events: AgentChatEvent[]) =>
  encoder.encode(events.map((event) => `${JSON.stringify(event)}\n`).join(""));

type Stream = ReadableStreamDefaultController<Uint8Array>;

/** Plays the agent's service for this page. A test sends events to the open streams by hand. */
export class Service {
  readonly asked: string[] = [];
  readonly events: AgentChatEvent[] = [];
  /** Answers in place of the usual ones, in order. */
  readonly next: (Response | Error | Promise<Response>)[] = [];
  /** The open streams carry nothing any more, and neither side notices. */
  isLineDead = false;
  readonly #streams = new Set<Stream>();

  readonly fetch = async (address: string, request: RequestInit): Promise<Response> => {
    const path = address.replace(/^.*\/session/, "").replace(/&include.*/, "");
    this.asked.push(`${request.method ?? "GET"} ${path}`);
    const next = this.next.shift();
    if (next instanceof Error) throw next;
    if (next) return next;
    if (path === "") return Response.json({ sessionId: "s" });
    if (path.endsWith("/compact")) return Response.json({ status: "accepted" });
    if (request.method === "POST") return Response.json({ turnId: "t" });
    const known = this.events.slice(Number(/startIndex=(\d+)/.exec(path)![1]));
    let stream: Stream;
    const body = new ReadableStream<Uint8Array>({
      start: (controller) => {
        stream = controller;
        this.#streams.add(stream);
        request.signal?.addEventListener("abort", () => {
          if (this.#streams.delete(controller)) controller.error(request.signal!.reason);
        });
        if (known.length > 0) stream.enqueue(linesOf(known));
      },
      cancel: () => void this.#streams.delete(stream),
    });
    return new Response(body, { headers: { "x-ryn-stream-tail-index": String(this.events.length - 1) } });
  };

  tell(...happenings: AgentHappening[]): void {
    const events = happenings.map((happening, place) => {
      const index = this.events.length + place;
      return { ...happening, index, meta: { id: eventId("s", index), at: "2026-01-05T10:00:00.000Z" } };
    });
    this.events.push(...events);
    if (this.isLineDead) return;
    for (const stream of this.#streams) stream.enqueue(linesOf(events));
  }

  endStream(): void {
    for (const stream of this.#streams) stream.close();
    this.#streams.clear();
  }
}
