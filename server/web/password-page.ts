import { PASSWORD_LENGTH } from "@velto/definitions/limits";
import { isAPIError } from "better-auth/api";
import { Hono, type Context } from "hono";
import { html } from "hono/html";
import type { Auth } from "./auth";
import type { Letter } from "./mail";
import { errorLine, field, showMessage, showPage } from "./page";
import { unlessCrowded } from "./passwords";
import { readForm } from "./request";
import { TOO_MANY_TRIES, type Tries } from "./tries";

type Services = { auth: Auth; tries: Tries; clientOf: (context: Context) => string };

/** The page where a member who forgot the password asks for a letter, and the page that its link opens. */
export function passwordPage({ auth, tries, clientOf }: Services): Hono {
  const app = new Hono();
  app.get("/", (context) => showRequest(context));
  app.post("/", async (context) => {
    const email = ((await readForm(context)).email ?? "").trim().toLowerCase();
    if (!tries.take(`letter ${email}`, { address: clientOf(context) })) return showRequest(context, TOO_MANY_TRIES);
    // Not awaited: the time of the answer would tell whether an account has this address.
    auth.api.requestPasswordReset({ body: { email } }).catch(() => undefined);
    const text =
      "If there is an account with this address, an email with a link is on its way to it. Nothing there? Ask an administrator.";
    return showMessage(context, 200, "Check Your Email", text);
  });
  app.get("/:token", async (context) =>
    (await isOpen(auth, context.req.param("token"))) ? showForm(context) : showClosed(context),
  );
  app.post("/:token", async (context) => {
    const { password = "" } = await readForm(context);
    const { least, most } = PASSWORD_LENGTH;
    if (password.length < least) return showForm(context, `Use at least ${least} characters.`);
    if (password.length > most) return showForm(context, `Use at most ${most} characters.`);
    const token = context.req.param("token");
    if (!(await isOpen(auth, token))) return showClosed(context);
    try {
      const changed = auth.api.resetPassword({ body: { token, newPassword: password } });
      if ((await unlessCrowded(changed)) === "crowded") return showForm(context, TOO_MANY_TRIES);
    } catch (error) {
      // Used up a moment ago.
      if (isAPIError(error)) return showClosed(context);
      throw error;
    }
    return showMessage(context, 200, "Your Password Is Changed", 'Open Velto and press "Sign In with Browser".');
  });
  return app;
}

async function isOpen(auth: Auth, token: string): Promise<boolean> {
  const found = await (await auth.$context).internalAdapter.findVerificationValue(`reset-password:${token}`);
  return Boolean(found && found.expiresAt > new Date());
}

const showClosed = (context: Context) =>
  showMessage(context, 410, "This Link No Longer Works", "It can be used once, within an hour. Ask for a new one.");

function showRequest(context: Context, error?: string) {
  const body = html`
    <h1>Forgot Password?</h1>
    <p>Enter your address, and you get an email with a link to choose a new one.</p>
    <form method="post">
      ${field({ label: "Email", name: "email", type: "email", autocomplete: "username", focus: true })}
      ${errorLine(error)}
      <button type="submit">Send Link</button>
    </form>
  `;
  return showPage(context, { title: "Forgot Password?", body, status: error ? 429 : 200 });
}

function showForm(context: Context, error?: string) {
  const { least, most } = PASSWORD_LENGTH;
  const body = html`
    <h1>Choose a New Password</h1>
    <p>All computers that are signed in with the old one are signed out.</p>
    <form method="post">
      ${field({
        label: "New Password",
        name: "password",
        type: "password",
        autocomplete: "new-password",
        hint: `At least ${least} characters`,
        invalid: error !== undefined,
        focus: true,
        limits: `minlength="${least}" maxlength="${most}"`,
      })}
      ${errorLine(error)}
      <button type="submit">Save Password</button>
    </form>
  `;
  return showPage(context, { title: "New Password", body, status: error ? 400 : 200 });
}

export function passwordLetter(link: string, { id, email }: { id: string; email: string }): Letter {
  return {
    messageId: `password-${id}`,
    to: email,
    subject: "Choose a new password for Velto",
    text: [
      "Open this link to choose a new password for your Velto account. It works once, within an hour:",
      link,
      "If you didn't ask for it, nothing has changed, and you can leave this letter alone.",
    ].join("\n\n"),
  };
}
