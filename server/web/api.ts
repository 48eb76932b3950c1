import type { DatabaseSyncInstance } from "@photostructure/sqlite";
import { holdsRight } from "@velto/definitions/rights";
import { webEndpoints, type EndpointName, type WebEndpoint } from "@velto/definitions/web-endpoints";
import { ConvexHttpClient } from "convex/browser";
import { ConvexError } from "convex/values";
import { Hono, type Context } from "hono";
import type { ContentfulStatusCode } from "hono/utils/http-status";
import type { Auth } from "./auth";
import { refuse, Refusal, type Endpoint, type Member } from "./endpoint";
import { generateImportMapping } from "./endpoints/generate-import-mapping";
import { generateSequenceText } from "./endpoints/generate-sequence-text";
import { parseLoanCondition } from "./endpoints/parse-loan-condition";
import { readSettings } from "./endpoints/read-settings";
import { release } from "./endpoints/release";
import { runSettingsOperation } from "./endpoints/run-settings-operation";
import { voiceToken } from "./endpoints/voice-token";

const endpoints: { [Name in EndpointName]: Endpoint<Name> } = {
  parseLoanCondition,
  generateSequenceText,
  generateImportMapping,
  readSettings,
  runSettingsOperation,
  release,
  voiceToken,
};

interface Services {
  auth: Auth;
  database: DatabaseSyncInstance;
  backendUrl: string;
}

/** Serves the endpoints that the desktop program calls with the session of its user. */
export function apiEndpoints(services: Services): Hono {
  const findMember = memberFinder(services);
  const app = new Hono();
  for (const name of Object.keys(webEndpoints) as EndpointName[]) {
    const { method, path, ...entry }: WebEndpoint = webEndpoints[name];
    const answer = endpoints[name] as (input: object, member: Member) => unknown;
    app.on(method, path, async (context) => {
      const member = await findMember(context);
      if (!holdsRight(member.role, entry.right)) refuse(403, "You don't have permission to do this.");
      return context.json((await answer(await readInput(context, entry), member)) as object);
    });
  }
  app.onError((error, context) => {
    const { status, message } = asRefusal(error);
    return context.json({ error: message }, status as ContentfulStatusCode);
  });
  return app;
}

function memberFinder({ auth, database, backendUrl }: Services) {
  const roleOf = database.prepare("SELECT role FROM member WHERE userId = ? AND organizationId = ?");
  return async (context: Context): Promise<Member> => {
    const { headers } = context.req.raw;
    const found = await auth.api.getSession({ headers });
    if (!found) refuse(401, "Unauthorized");
    const userId = found.user.id;
    const organizationId = found.session.activeOrganizationId ?? "";
    const member = roleOf.get(userId, organizationId) as { role: string } | undefined;
    return {
      userId,
      organizationId,
      role: member?.role ?? "",
      backend: async () => {
        const { token } = await auth.api.getBackendToken({ headers });
        const client = new ConvexHttpClient(backendUrl);
        client.setAuth(token);
        return client;
      },
    };
  };
}

async function readInput(context: Context, { query, body }: Pick<WebEndpoint, "query" | "body">): Promise<object> {
  const words = query?.safeParse(context.req.query());
  const content = body?.safeParse(await context.req.json().catch(() => null));
  if (words?.success === false || content?.success === false) refuse(400, "The request is incomplete or wrong.");
  return { ...words?.data, ...content?.data };
}

/** A function's own sentence is for the person who asked. */
function asRefusal(error: unknown): Refusal {
  if (error instanceof Refusal) return error;
  if (error instanceof ConvexError) {
    const data: unknown = error.data;
    if (typeof data === "string") return new Refusal(400, data);
    return new Refusal(400, (data as { message: string }).message);
  }
  throw error;
}
