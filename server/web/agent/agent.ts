/*
 * Builds the Hono app that turns HTTP requests into calls on sessions. Each route reads the
 * visitor from the authorization header, looks up or opens a session and answers with what that
 * session returns, as JSON or, for the stream, as newline-delimited JSON. Routes don't catch their
 * own failures: whatever is thrown on the way reaches one error handler, which makes the reply
 * from it.
 */
import { type Context, Hono } from "hono";
import * as z from "zod/mini";
import type { Auth } from "../auth";
import type { Backend } from "../backend";
import { readText } from "./calls";
import { backendAs, chooseModel, visitorReader, type Wishes } from "./member";
import { AgentRefusal } from "./refusal";
import { sentenceOf } from "./sentence";
import { Sessions } from "./sessions";
import { sessionStore } from "./store";
import { streamOf } from "./stream";

interface Services {
  auth: Auth;
  origin: string;
  backend: Backend;
  backendUrl: string;
}

const short = z.string().check(z.minLength(1), z.maxLength(100));
/** Goes to the model beside what the member wrote: nothing but a key. */
const openLoan = z.string().check(z.regex(/^[\w-]{1,60}$/));
/**
 * A message or an answer to an open request. The first shape that fits wins and drops unknown
 * keys, so a body that fits both counts as a message.
 */
const posted = z.union([
  z.object({ text: z.string(), clientMessageId: short, timeZone: z.optional(short), loanKey: z.optional(openLoan) }),
  z.object({ response: z.object({ requestId: short, optionId: z.optional(short), text: z.optional(z.string()) }) }),
]);

/** A stream ends this long before its token does; the next request brings a new token. */
const BEFORE_EXPIRY = 60_000;

/** The agent. The desktop program lends each request a token of its member. */
export function agentService({ auth, origin, backend, backendUrl }: Services) {
  const readVisitor = visitorReader(auth, origin);
  const sessions = new Sessions(sessionStore(backend), backendUrl);
  const app = new Hono().basePath("/ryn/v1/session");
  // The visitor is read before the lookup, so when that throws, no session is searched for.
  const find = async (context: Context) =>
    sessions.find(context.req.param("id") ?? "", await readVisitor(context.req.header("authorization")));

  app.post("/", async (context) => {
    const visitor = await readVisitor(context.req.header("authorization"));
    // The result isn't used. It comes before `open` so that a wish it throws on leaves no new
    // session behind.
    await chooseModel(backendAs(visitor.token, backendUrl), wishesOf(context));
    const sessionId = await sessions.open(visitor);
    return context.json({ sessionId }, 200, { "x-ryn-session-id": sessionId });
  });

  app.post("/:id", async (context) => {
    const session = await find(context);
    // A body that isn't JSON becomes null, which fits neither shape, and so gets the 400 below
    // instead of a 500.
    const { data } = posted.safeParse(await context.req.json().catch(() => null));
    if (!data) throw new AgentRefusal(400, "invalid_request", "The request is incomplete or wrong.");
    if ("response" in data) return context.json({ turnId: await session.respond(definedOnly(data.response)) });
    return context.json({ turnId: await session.send({ ...data, text: readText(data.text) }, wishesOf(context)) });
  });

  app.post("/:id/cancel", async (context) => context.json({ status: await (await find(context)).cancel() }));
  app.post("/:id/compact", async (context) => context.json({ status: (await find(context)).compact() }));
  app.post("/:id/clear", async (context) => {
    await (await find(context)).clear();
    return context.json({ status: "ok" });
  });
  app.post("/:id/reset", async (context) => {
    const session = await find(context);
    // Awaited before clearing; if it throws, the conversation isn't cleared.
    await session.cancel();
    await session.clear();
    return context.json({ status: "ok" });
  });

  app.get("/:id/stream", async (context) => {
    // Doesn't use `find`, because the expiry of the token is needed below.
    const visitor = await readVisitor(context.req.header("authorization"));
    const session = await sessions.find(context.req.param("id"), visitor);
    const from = Number(context.req.query("startIndex") ?? 0);
    // The tail index is that of the last stored event: 4 for a log of five, -1 for an empty one.
    return context.body(streamOf(session, from, visitor.token.expiresAt - BEFORE_EXPIRY), 200, {
      "content-type": "application/x-ndjson",
      "x-ryn-stream-format": "ndjson",
      "x-ryn-stream-version": "1",
      "x-ryn-stream-tail-index": String(session.log.length - 1),
    });
  });

  app.notFound((context) => context.json({ error: { code: "not_found", message: "There is nothing here." } }, 404));
  app.onError((error, context) => {
    // Only a refusal chooses its own status and code; anything else thrown becomes 500 with
    // "failed".
    const { status, code } = error instanceof AgentRefusal ? error : { status: 500 as const, code: "failed" };
    return context.json({ error: { code, message: sentenceOf(error) } }, status);
  });
  return { app, close: () => sessions.close() };
}

const wishesOf = ({ req }: Context): Wishes => ({
  modelId: req.header("x-velto-ryn-model-id"),
  reasoning: req.header("x-velto-ryn-reasoning"),
});

/**
 * Drops keys whose value is undefined: `{ requestId: "r", optionId: undefined }` becomes `{
 * requestId: "r" }`.
 */
const definedOnly = <Row extends object>(row: Row) =>
  Object.fromEntries(Object.entries(row).filter(([, value]) => value !== undefined)) as {
    [Key in keyof Row]: Exclude<Row[Key], undefined>;
  };
