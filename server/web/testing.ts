import { randomBytes, randomInt } from "node:crypto";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { challengeOf } from "./hand-off";
import type { Change } from "./mirror";

type Call = { path: string; args: { changes?: Change[] } & Record<string, unknown>; authorization?: string };

/** Stands in for the backend: takes every call and remembers it. */
export async function recordingBackend() {
  const calls: Call[] = [];
  const rows = new Map<string, Change["row"]>();
  const state = { away: false };
  const server = createServer((request, response) => {
    const chunks: Buffer[] = [];
    request.on("data", (chunk: Buffer) => chunks.push(chunk));
    request.on("end", () => {
      if (state.away) return void response.destroy();
      const { path, args } = JSON.parse(Buffer.concat(chunks).toString()) as { path: string; args: [Call["args"]] };
      calls.push({ path, args: args[0], authorization: request.headers.authorization });
      for (const { table, id, row } of args[0].changes ?? []) rows.set(`${table}:${id}`, row);
      response.end(JSON.stringify({ status: "success", value: null }));
    });
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const close = () => {
    server.closeAllConnections();
    return new Promise((resolve) => server.close(resolve));
  };
  return { url, calls, rows, state, close };
}

export function newHandOff() {
  const verifier = randomBytes(32).toString("base64url");
  return { verifier, challenge: challengeOf(verifier), state: randomBytes(16).toString("base64url") };
}

type Credentials = { email: string; password: string };
type Trip = ReturnType<typeof newHandOff>;

/** Fills in the page that opens in the browser. The answer holds the link back into the program, if it was let in. */
export async function submitSignIn(origin: string, { email, password }: Credentials, { challenge, state }: Trip) {
  const response = await fetch(`${origin}/desktop/sign-in`, {
    method: "POST",
    headers: { origin },
    body: new URLSearchParams({ email, password, state, code_challenge: challenge }),
  });
  const page = await response.text();
  const token = /com\.veltoos\.desktop:\/\/auth\/callback#token=([\w-]+)/.exec(page)?.[1];
  const code =
    token && (JSON.parse(Buffer.from(token, "base64url").toString()) as { identifier: string; state: string });
  return { status: response.status, page, code: code || undefined };
}

export function exchangeCode(origin: string, token: string, { state, verifier }: Pick<Trip, "state" | "verifier">) {
  return fetch(`${origin}/api/auth/electron/token`, {
    method: "POST",
    headers: { origin, "content-type": "application/json" },
    body: JSON.stringify({ token, state, code_verifier: verifier }),
  });
}

/** Signs in like the desktop program and gives a client that sends the session along. */
export async function signIn(origin: string, credentials: Credentials) {
  const trip = newHandOff();
  const { code, page } = await submitSignIn(origin, credentials, trip);
  if (!code) throw new Error(`Not signed in: ${/role="alert">([^<]*)/.exec(page)?.[1]}`);
  const response = await exchangeCode(origin, code.identifier, trip);
  const cookie = response.headers
    .getSetCookie()
    .map((line) => line.split(";")[0])
    .join("; ");
  const send = async <Body>(path: string, body?: object) => {
    const answer = await fetch(`${origin}${path}`, {
      method: body ? "POST" : "GET",
      headers: { cookie, origin, ...(body ? { "content-type": "application/json" } : {}) },
      body: body && JSON.stringify(body),
    });
    return { status: answer.status, body: (await answer.json()) as Body };
  };
  return { cookie, send };
}

/**
 * An address for a service that others must know before it runs. Ports from 32768 on are given to whoever asks for any, also
 * while the service is away.
 */
export async function freeOrigin(): Promise<string> {
  const port = randomInt(20_000, 32_768);
  const server = createServer();
  const isFree = await new Promise<boolean>((resolve) => {
    server.once("error", () => resolve(false));
    server.listen(port, "127.0.0.1", () => resolve(true));
  });
  if (!isFree) return freeOrigin();
  await new Promise((resolve) => server.close(resolve));
  return `http://127.0.0.1:${port}`;
}
