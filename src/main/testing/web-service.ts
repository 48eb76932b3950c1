import { createHash } from "node:crypto";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";

interface Seen {
  method: string;
  url: string;
  headers: IncomingMessage["headers"];
  body: string;
}

type Answer = (seen: Seen, response: ServerResponse) => void | Promise<void>;

/** A web service in memory with one member, "u1"; a test can replace single answers and read the requests. */
export async function startWebService() {
  const seen: Seen[] = [];
  const answers: Record<string, Answer> = {};
  const codes = new Map<string, { challenge: string; state: string }>();
  const service = {
    origin: "",
    seen,
    answers,
    organization: "o1",
    requests: (path: string) => seen.filter(({ url }) => url.split("?")[0] === path),
    /** Does what the browser does after the member has entered their password. */
    signInPage(address: string): string {
      const query = new URL(address).searchParams;
      const identifier = `code-${codes.size + 1}`;
      const state = query.get("state")!;
      codes.set(identifier, { challenge: query.get("code_challenge")!, state });
      const token = Buffer.from(JSON.stringify({ identifier, state })).toString("base64url");
      return `com.veltoos.desktop://auth/callback#token=${token}`;
    },
    close: () =>
      new Promise<void>((resolve) => {
        server.close(() => resolve());
        server.closeAllConnections();
      }),
  };

  const json = (response: ServerResponse, value: unknown, status = 200, headers = {}) =>
    void response.writeHead(status, { "content-type": "application/json", ...headers }).end(JSON.stringify(value));

  const standard: Record<string, Answer> = {
    "/api/auth/get-session": ({ headers }, response) =>
      json(
        response,
        headers.cookie?.includes("better-auth.session_token=s1")
          ? {
              user: { id: "u1", name: "Ada", email: "ada@example.com" },
              session: { id: "s1", token: "secret", userId: "u1", activeOrganizationId: service.organization },
            }
          : null,
      ),
    "/api/auth/electron/token": ({ body }, response) => {
      const { token, state, code_verifier } = JSON.parse(body) as Record<string, string>;
      const pending = codes.get(token!);
      codes.delete(token!);
      const challenge = createHash("sha256").update(code_verifier!).digest("base64url");
      if (pending?.state !== state || pending?.challenge !== challenge)
        return json(response, { code: "INVALID_TOKEN", message: "This sign-in link has expired." }, 404);
      json(response, { user: { id: "u1" } }, 200, {
        "set-cookie": ["better-auth.session_token=s1; Path=/; Max-Age=600; HttpOnly", "better-auth.extra=1"],
      });
    },
    "/api/auth/sign-out": (_, response) =>
      json(response, { success: true }, 200, {
        "set-cookie": ["better-auth.session_token=; Max-Age=0", "better-auth.extra=; Max-Age=0"],
      }),
    "/api/auth/convex/token": (_, response) => json(response, { token: "backend-token" }),
  };

  const server = createServer((request, response) => {
    const chunks: Buffer[] = [];
    request.on("data", (chunk: Buffer) => chunks.push(chunk));
    request.on("end", () => {
      const { method = "", url = "", headers } = request;
      const entry = { method, url, headers, body: Buffer.concat(chunks).toString() };
      seen.push(entry);
      const path = url.split("?")[0]!;
      const answer = answers[path] ?? standard[path];
      if (answer) void answer(entry, response);
      else json(response, { message: "Not found" }, 404);
    });
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  service.origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  return service;
}
