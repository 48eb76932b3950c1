import { once } from "node:events";
import { WebSocket } from "ws";

interface Listed {
  id: string;
  type: string;
  url: string;
  webSocketDebuggerUrl: string;
}

/** The first document or worker that fits. */
export async function find(address: string, fits: (url: URL, type: string) => boolean): Promise<Listed | undefined> {
  const list = await fetch(`${address}/json/list`);
  return ((await list.json()) as Listed[]).find(({ type, url }) => fits(new URL(url), type));
}

/** Sends one command to the first window that fits, over the debugging port; null while there is no such window. */
export async function command(
  address: string,
  fits: (url: URL) => boolean,
  method: string,
  params: object = {},
): Promise<{ result?: { value?: unknown } } | null> {
  const target = await find(address, (url, type) => type.endsWith("page") && fits(url));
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
