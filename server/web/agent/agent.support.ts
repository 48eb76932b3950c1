import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { AgentChatEvent } from "@velto/agent-chat/events";
import schema from "@velto/backend/convex/schema";
import { modules } from "../../deployment/backend";
import { startDeployment } from "../../deployment/deployment";
import { startWebService, type WebService } from "../service";
import { freeOrigin, signIn } from "../testing";

/** The agent of the company that the demonstration makes, and two of its members: Nora runs it, Caleb is an officer. */
export async function startAgent() {
  const folder = await mkdtemp(join(tmpdir(), "velto-agent-"));
  const origin = await freeOrigin();
  const deployment = await startDeployment({
    modules,
    schema,
    adminKey: "key",
    auth: { issuer: origin, jwks: `${origin}/api/auth/convex/jwks` },
    env: { VELTO_WEB_ORIGIN: origin, VELTO_ADMIN_KEY: "key" },
  });
  let service: WebService;
  const start = async () => {
    service = await startWebService({
      dataFolder: folder,
      origin,
      backendUrl: deployment.url,
      adminKey: "key",
      demo: "demo",
    });
    // Connections to the service before may still be held, and break with their next request.
    while (!(await fetch(origin).catch(() => null)));
    return service;
  };
  service = await start();
  await service.prepared;
  // Otherwise the next start would give them new passwords, and end their sessions.
  await service.accountsSeen();
  /** Who may act, by first name. */
  const tokens: Record<string, string> = {};
  const people: Record<string, Awaited<ReturnType<typeof signIn>>> = {};
  for (const name of ["Nora", "Caleb"]) {
    const person = await signIn(
      origin,
      service.accounts.find((account) => account.name.startsWith(name))!,
    );
    people[name] = person;
    tokens[name] = (await person.send<{ token: string }>("/api/auth/convex/token")).body.token;
  }

  async function post<Answer>(path: string, body: object = {}, name = "Nora") {
    const response = await fetch(`${origin}/ryn/v1/session${path}`, {
      method: "POST",
      headers: { authorization: `Bearer ${tokens[name]}`, "content-type": "application/json" },
      body: JSON.stringify(body),
    });
    return { status: response.status, body: (await response.json()) as Answer };
  }

  let sent = 0;
  return {
    deployment,
    tokens,
    people,
    post,
    open: async (name?: string) => (await post<{ sessionId: string }>("", {}, name)).body.sessionId,
    say: (sessionId: string, text: string, name?: string, setting?: { loanKey?: string }) =>
      post<{ turnId: string; error?: { message: string } }>(
        `/${sessionId}`,
        { text, clientMessageId: `message-${sent++}`, ...setting },
        name,
      ),

    /** Reads the session until it says this, as a page would. */
    async until(sessionId: string, type: AgentChatEvent["type"], from = 0, name = "Nora"): Promise<AgentChatEvent[]> {
      const headers = { authorization: `Bearer ${tokens[name]}` };
      const response = await fetch(`${origin}/ryn/v1/session/${sessionId}/stream?startIndex=${from}`, { headers });
      const events: AgentChatEvent[] = [];
      let rest = "";
      for await (const chunk of response.body!.pipeThrough(new TextDecoderStream())) {
        const lines = (rest + chunk).split("\n");
        rest = lines.pop()!;
        events.push(...lines.filter(Boolean).map((line) => JSON.parse(line) as AgentChatEvent));
        if (events.some((event) => event.type === type)) break;
      }
      return events;
    },

    stop: () => service.close(),
    start,
    async close() {
      await service.close();
      await deployment.close();
      await rm(folder, { recursive: true });
    },
  };
}

export const textOf = (events: AgentChatEvent[]) =>
  events.map((event) => (event.type === "text.delta" ? event.data.text : "")).join("");
