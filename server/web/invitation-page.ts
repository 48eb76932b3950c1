import { PASSWORD_LENGTH } from "@velto/definitions/limits";
import type { DatabaseSyncInstance } from "@photostructure/sqlite";
import { Hono, type Context } from "hono";
import { html } from "hono/html";
import type { Auth } from "./auth";
import {
  acceptInvitation,
  findInvitation,
  invitationId,
  type InvitationState,
  type OpenInvitation,
} from "./invitations";
import { errorLine, field, showMessage, showPage } from "./page";
import { unlessCrowded } from "./passwords";
import { readForm } from "./request";
import { roleLabels } from "@velto/definitions/organization-roles";
import { TOO_MANY_TRIES, type Tries } from "./tries";

type Services = { auth: Auth; database: DatabaseSyncInstance; secret: string; tries: Tries };

/** Where an invited person chooses name and password, or joins with the account they have. */
export function invitationPage({ auth, database, secret, tries }: Services): Hono {
  const find = async (context: Context): Promise<InvitationState> => {
    const id = invitationId(context.req.param("key") ?? "", secret);
    return id ? findInvitation(auth, id) : { state: "unknown" };
  };
  const app = new Hono();
  app.get("/:key", async (context) => {
    const found = await find(context);
    return found.state === "open" ? showForm(context, found.invitation) : showClosed(context, found.state);
  });
  app.post("/:key", async (context) => {
    const found = await find(context);
    if (found.state !== "open") return showClosed(context, found.state);
    const { invitation } = found;
    const { name = "", password = "" } = await readForm(context);
    const refuse = (status: 400 | 401 | 429, error: string) => showForm(context, invitation, { status, error, name });
    const problem = invitation.person === "known" ? undefined : checkAnswer(invitation, name.trim(), password);
    if (problem) return refuse(400, problem);
    if (!tries.take(invitation.email)) return refuse(429, TOO_MANY_TRIES);
    const accepted = acceptInvitation(auth, database, invitation, { name: name.trim(), password });
    const result = await unlessCrowded(accepted);
    if (result === "crowded") return refuse(429, TOO_MANY_TRIES);
    if (result === "wrong password") return refuse(401, "The password isn't right. Use the one of your Velto account.");
    tries.succeeded(invitation.email);
    return result === "used" ? showClosed(context, "used") : showJoined(context, invitation);
  });
  return app;
}

function checkAnswer({ person }: OpenInvitation, name: string, password: string): string | undefined {
  if (person === "new" && (name.length === 0 || name.length > 100)) return "Enter your full name.";
  if (password.length < PASSWORD_LENGTH.least) return `Use at least ${PASSWORD_LENGTH.least} characters.`;
  if (password.length > PASSWORD_LENGTH.most) return `Use at most ${PASSWORD_LENGTH.most} characters.`;
  return undefined;
}

const closed = {
  unknown: [404, "This Link Isn't Valid", "Check that you opened the whole link, or ask for a new invitation."],
  expired: [410, "This Invitation Has Expired", "Ask an administrator of the organization to invite you again."],
  used: [410, "This Invitation Was Used", 'Open Velto and press "Sign In with Browser" to sign in.'],
} as const;

function showClosed(context: Context, state: keyof typeof closed) {
  const [status, title, text] = closed[state];
  return showMessage(context, status, title, text);
}

type Refusal = { status: 400 | 401 | 429; error: string; name: string };

function showForm(context: Context, invitation: OpenInvitation, refusal?: Refusal) {
  const { person, organizationName, role, email } = invitation;
  const known = person === "known";
  const body = html`
    <h1>Join ${organizationName}</h1>
    <p>You're invited as ${roleLabels[role]}.${known ? " Enter the password of your Velto account to join." : ""}</p>
    <form method="post">
      <input type="hidden" name="username" autocomplete="username" value="${email}" />
      <div class="field"><strong>Email</strong><span>${email}</span></div>
      ${
        person === "new"
          ? field({
              label: "Full Name",
              name: "name",
              type: "text",
              autocomplete: "name",
              value: refusal?.name,
              focus: !refusal,
              limits: 'maxlength="100"',
            })
          : ""
      }
      ${field({
        label: "Password",
        name: "password",
        type: "password",
        autocomplete: known ? "current-password" : "new-password",
        hint: known ? undefined : `At least ${PASSWORD_LENGTH.least} characters`,
        invalid: refusal !== undefined && refusal.status !== 429,
        focus: refusal !== undefined || person !== "new",
        limits: known ? "" : `minlength="${PASSWORD_LENGTH.least}" maxlength="${PASSWORD_LENGTH.most}"`,
      })}
      ${errorLine(refusal?.error)}
      <button type="submit">Join</button>
    </form>
  `;
  return showPage(context, { title: `Join ${organizationName}`, body, status: refusal?.status });
}

function showJoined(context: Context, { organizationName, email, person }: OpenInvitation) {
  const whereElse = person === "known" ? ' Signed in already? Choose it under "Change Organization".' : "";
  const body = html`
    <h1>You've Joined ${organizationName}</h1>
    <p>Open Velto, press "Sign In with Browser" and sign in as <strong>${email}</strong>.${whereElse}</p>
  `;
  return showPage(context, { title: "Joined", body });
}
