import { once } from "node:events";
import { WebSocket } from "ws";

/** One command to the first window that fits, over the debugging port; null while there is no such window. */
export async function command(
  address: string,
  fits: (url: URL) => boolean,
  method: string,
  params: object = {},
): Promise<{ result?: { value?: unknown } } | null> {
  const list = await fetch(`${address}/json/list`);
  const targets = (await list.json()) as { type: string; url: string; webSocketDebuggerUrl: string }[];
  const target = targets.find(({ type, url }) => type === "page" && fits(new URL(url)));
  if (!target) return null;
  const socket = new WebSocket(target.webSocketDebuggerUrl, { maxPayload: 0 });
  await once(socket, "open");
  // A command that ends the window gets no answer.
  const closed = once(socket, "close").then(() => null);
  const answered = once(socket, "message").then(([data]) => {
    const message = JSON.parse(String(data)) as { result: { result?: { value?: unknown } } };
    return message.result;
  });
  socket.send(JSON.stringify({ id: 1, method, params }));
  const answer = await Promise.race([answered, closed]);
  socket.close();
  return answer;
}
