import { Hono, type Context } from "hono";
import { html } from "hono/html";
import { checkPassword } from "./accounts";
import type { Auth } from "./auth";
import type { HandOff, HandOffRequest } from "./hand-off";
import { errorLine, field, showMessage, showPage } from "./page";
import { unlessCrowded } from "./passwords";
import { readForm } from "./request";
import { isKnownComputer, rememberComputer, TOO_MANY_TRIES, type Tries } from "./tries";

type Services = {
  auth: Auth;
  handOff: HandOff;
  tries: Tries;
  /** Where on the network a request comes from. */
  clientOf: (context: Context) => string;
  isMember: (userId: string) => boolean;
  secret: string;
};

/** The page that the desktop program opens in the browser. It leaves no session there: the program gets the only one. */
export function signInPage({ auth, handOff, tries, clientOf, isMember, secret }: Services): Hono {
  const app = new Hono();
  app.get("/", (context) => {
    const request = handOffRequest(context.req.query());
    return request ? showForm(context, request) : showStartAgain(context);
  });
  app.post("/", async (context) => {
    const form = await readForm(context);
    const request = handOffRequest(form);
    if (!request) return showStartAgain(context);
    const email = (form.email ?? "").trim().toLowerCase();
    const refuse = (status: 401 | 403 | 429, error: string) => showForm(context, request, { status, error, email });
    const client = { address: clientOf(context), isKnown: isKnownComputer(context, email, secret) };
    if (!tries.take(email, client)) return refuse(429, TOO_MANY_TRIES);
    const userId = await unlessCrowded(checkPassword(auth, email, form.password ?? ""));
    if (userId === "crowded") return refuse(429, TOO_MANY_TRIES);
    if (!userId) return refuse(401, "The email or password isn't right. Check both and try again.");
    tries.succeeded(email, client);
    rememberComputer(context, email, secret);
    if (!isMember(userId)) {
      return refuse(403, "This account no longer belongs to an organization. Ask an administrator for an invitation.");
    }
    return showReturn(context, handOff.issueLink(userId, request));
  });
  return app;
}

function handOffRequest(values: Record<string, string | undefined>): HandOffRequest | undefined {
  const { client_id: client = "electron", code_challenge: challenge = "", state = "" } = values;
  const complete = client === "electron" && /^[\w-]{43}$/.test(challenge) && /^[\w.~-]{8,256}$/.test(state);
  return complete ? { challenge, state } : undefined;
}

function showStartAgain(context: Context) {
  const text = 'Open Velto and press "Sign In with Browser". It brings you back here.';
  return showMessage(context, 400, "Start in Velto", text);
}

type Refusal = { status: 401 | 403 | 429; error: string; email: string };

function showForm(context: Context, request: HandOffRequest, refusal?: Refusal) {
  const body = html`
    <h1>Sign In to Velto</h1>
    <p>Use the account of your organization.</p>
    <form method="post" action="/desktop/sign-in">
      <input type="hidden" name="state" value="${request.state}" />
      <input type="hidden" name="code_challenge" value="${request.challenge}" />
      ${field({ label: "Email", name: "email", type: "email", autocomplete: "username", value: refusal?.email, focus: !refusal })}
      ${field({
        label: "Password",
        name: "password",
        type: "password",
        autocomplete: "current-password",
        invalid: refusal?.status === 401,
        focus: refusal !== undefined,
      })}
      ${errorLine(refusal?.error)}
      <button type="submit">Sign In</button>
    </form>
    <p class="after"><a href="/password">Forgot Password?</a></p>
  `;
  return showPage(context, { title: "Sign In", body, status: refusal?.status });
}

/** A page rather than a redirect: a redirect into the program would leave the filled form standing in the browser. */
function showReturn(context: Context, link: string) {
  const body = html`
    <h1>You're Signed In</h1>
    <p>Continue in Velto. You can close this page.</p>
    <a class="button" href="${link}">Open Velto</a>
    <p class="after">The button works for three minutes.</p>
  `;
  return showPage(context, { title: "Signed In", body, refresh: link });
}
