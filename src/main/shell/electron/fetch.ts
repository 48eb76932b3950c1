import { net, session } from "electron";
import type { Readable } from "node:stream";
import type { NetworkRequest } from "../port";
import { toResponse } from "../to-response";

/**
 * Uses the platform's own network code, which knows the system's proxy and certificates. Its `fetch` fails at a
 * redirect that it may not follow, but callers need to see the status.
 */
export function fetchAsSystem(url: URL, { method, headers, body, signal }: NetworkRequest): Promise<Response> {
  return new Promise((resolve, reject) => {
    // In memory only, and without the cookies of the windows.
    const own = session.fromPartition("velto-requests");
    const request = net.request({
      url: url.href,
      method,
      headers,
      session: own,
      redirect: "manual",
      cache: "no-store",
    });
    const abort = () => {
      request.abort();
      reject(signal.reason as Error);
    };
    if (signal.aborted) return abort();
    signal.addEventListener("abort", abort, { once: true });
    request.on("close", () => signal.removeEventListener("abort", abort));
    request.on("error", reject);
    request.on("redirect", (status, _method, _url, all) => {
      resolve(toResponse({ status, statusText: "", headers: pairs(all) }));
    });
    request.on("response", (message) => {
      const { statusCode, statusMessage } = message;
      const head = { status: statusCode, statusText: statusMessage, headers: pairs(message.headers) };
      resolve(toResponse(head, message as unknown as Readable));
    });
    request.end(body);
  });
}

function pairs(headers: Record<string, string | string[]>): [string, string][] {
  return Object.entries(headers).flatMap(([name, values]) =>
    [values].flat().map((value): [string, string] => [name, value]),
  );
}
