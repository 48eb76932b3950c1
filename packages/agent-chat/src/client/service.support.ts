import { eventId } from "../event-order";
import type { AgentChatEvent, AgentHappening } from "../events";

const encoder = new TextEncoder();

/** The service as this page hears it. Events are told to the open stream by hand. */
export class Service {
  readonly asked: string[] = [];
  readonly events: AgentChatEvent[] = [];
  /** Answers in place of the usual ones, in order. */
  readonly next: (Response | Error | Promise<Response>)[] = [];
  #stream: ReadableStreamDefaultController<Uint8Array> | undefined;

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
    const body = new ReadableStream<Uint8Array>({ start: (controller) => void (this.#stream = controller) });
    this.#write(known);
    return new Response(body, { headers: { "x-ryn-stream-tail-index": String(this.events.length - 1) } });
  };

  tell(...happenings: AgentHappening[]): void {
    const events = happenings.map((happening, place) => {
      const index = this.events.length + place;
      return { ...happening, index, meta: { id: eventId("s", index), at: "2026-01-05T10:00:00.000Z" } };
    });
    this.events.push(...events);
    this.#write(events);
  }

  endStream(): void {
    this.#stream?.close();
    this.#stream = undefined;
  }

  #write(events: AgentChatEvent[]): void {
    if (events.length > 0)
      this.#stream?.enqueue(encoder.encode(events.map((event) => `${JSON.stringify(event)}\n`).join("")));
  }
}
