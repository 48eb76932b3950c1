import type { ChatHandler } from "../port";
import type { ChatRequest, ChatResponse } from "./host";

interface Stream {
  cancel: AbortController;
  reader?: ReadableStreamDefaultReader<Uint8Array>;
}

/** The chat requests of one page: each answer is read only as fast as the page takes it. */
export class Streams {
  #open = new Map<number, Stream>();

  async fetch(id: number, request: ChatRequest, handler: ChatHandler | null, initiator: string): Promise<ChatResponse> {
    if (!handler) throw new Error("Failed to fetch");
    const stream: Stream = { cancel: new AbortController() };
    this.#open.set(id, stream);
    try {
      const { url, method, headers, body } = request;
      const response = await handler(
        new Request(url, { method, headers, body, signal: stream.cancel.signal }),
        initiator,
      );
      stream.reader = response.body?.getReader();
      // The page was left, or canceled the request, while the answer was on its way.
      if (stream.cancel.signal.aborted) void stream.reader?.cancel().catch(() => {});
      if (!stream.reader) this.#open.delete(id);
      const { status, statusText } = response;
      return { status, statusText, headers: [...response.headers], stream: stream.reader ? id : null };
    } catch (error) {
      this.#open.delete(id);
      throw error;
    }
  }

  /** The next piece as base64, or null at the end. */
  async pull(id: number): Promise<string | null> {
    const reader = this.#open.get(id)?.reader;
    if (!reader) return null;
    try {
      const { done, value } = await reader.read();
      if (!done) return Buffer.from(value.buffer, value.byteOffset, value.byteLength).toString("base64");
    } catch (error) {
      this.#open.delete(id);
      throw error;
    }
    this.#open.delete(id);
    return null;
  }

  cancel(id: number): void {
    const stream = this.#open.get(id);
    this.#open.delete(id);
    stream?.cancel.abort();
    void stream?.reader?.cancel().catch(() => {});
  }
  cancelAll(): void {
    for (const id of [...this.#open.keys()]) this.cancel(id);
  }
}
