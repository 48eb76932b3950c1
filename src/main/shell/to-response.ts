import { Readable } from "node:stream";

interface Head {
  status: number;
  statusText: string;
  /** In the order in which they arrived; repeated headers appear several times. */
  headers: [string, string][];
}

const WITHOUT_BODY = [204, 205, 304];

/** Turns an answer of the platform's own interface into the form that `fetch` gives. */
export function toResponse({ status, statusText, headers }: Head, body?: Readable): Response {
  const content = body && !WITHOUT_BODY.includes(status) ? (Readable.toWeb(body) as ReadableStream) : null;
  return new Response(content, { status, statusText, headers });
}
