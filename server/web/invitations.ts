import { createHmac } from "node:crypto";
import type { DatabaseSyncInstance } from "@photostructure/sqlite";
import { addMember, checkPassword, createPerson, setPassword } from "./accounts";
import type { Auth, Invitation } from "./auth";
import { outsideTransactions } from "./database";
import { sameText } from "./hand-off";
import type { Letter } from "./mail";
import { isOrganizationRole, roleLabels, type OrganizationRole } from "@velto/definitions/organization-roles";

/** Administrators' screens show the ids of invitations, so the id alone must not open one. */
export function invitationKey(id: string, secret: string): string {
  return `${id}.${createHmac("sha256", secret).update(`invitation:${id}`).digest("base64url")}`;
}

export function invitationId(key: string, secret: string): string | undefined {
  const id = key.slice(0, key.lastIndexOf("."));
  return id && sameText(key, invitationKey(id, secret)) ? id : undefined;
}

export type OpenInvitation = {
  id: string;
  email: string;
  role: OrganizationRole;
  organizationId: string;
  organizationName: string;
  /** "new": no account has this address. "passwordless": a member of another organisation who never could sign in. */
  person: "new" | "passwordless" | "known";
  userId?: string;
};

export type InvitationState = { state: "open"; invitation: OpenInvitation } | { state: "used" | "expired" | "unknown" };

export async function findInvitation(auth: Auth, id: string): Promise<InvitationState> {
  const { adapter, internalAdapter } = await auth.$context;
  const byId = (value: string) => [{ field: "id", value }];
  const row = await adapter.findOne<InvitationRow>({ model: "invitation", where: byId(id) });
  if (!row || !isOrganizationRole(row.role)) return { state: "unknown" };
  if (row.status === "accepted") return { state: "used" };
  if (row.status !== "pending" || new Date(row.expiresAt) <= new Date()) return { state: "expired" };
  const organization = await adapter.findOne<{ name: string }>({
    model: "organization",
    where: byId(row.organizationId),
  });
  if (!organization) return { state: "unknown" };
  const found = await internalAdapter.findUserByEmail(row.email, { includeAccounts: true });
  const hasPassword = found?.accounts.some(({ providerId, password }) => providerId === "credential" && password);
  return {
    state: "open",
    invitation: {
      id,
      email: row.email,
      role: row.role,
      organizationId: row.organizationId,
      organizationName: organization.name,
      person: !found ? "new" : hasPassword ? "known" : "passwordless",
      userId: found?.user.id,
    },
  };
}

type InvitationRow = { email: string; role: string; status: string; expiresAt: Date; organizationId: string };

export type Acceptance = "joined" | "wrong password" | "used";

export async function acceptInvitation(
  auth: Auth,
  database: DatabaseSyncInstance,
  invitation: OpenInvitation,
  answer: { name: string; password: string },
): Promise<Acceptance> {
  const { id, email, role, organizationId, person } = invitation;
  if (person === "known" && !(await checkPassword(auth, email, answer.password))) return "wrong password";
  await outsideTransactions(database);
  const claim = database.prepare("UPDATE invitation SET status = ? WHERE id = ? AND status = ?");
  if (claim.run("accepted", id, "pending").changes !== 1) return "used";
  try {
    const userId = invitation.userId ?? (await createPerson(auth, { name: answer.name, email }));
    if (person !== "known") await setPassword(auth, userId, answer.password);
    const membership = database.prepare("SELECT 1 FROM member WHERE userId = ? AND organizationId = ?");
    if (!membership.get(userId, organizationId)) await addMember(auth, { userId, organizationId, role });
    return "joined";
  } catch (error) {
    await outsideTransactions(database);
    claim.run("pending", id, "accepted");
    throw error;
  }
}

export function invitationLetter(link: string, invitation: Invitation): Letter {
  const { id, email, role, organizationName, inviterName } = invitation;
  return {
    messageId: `invitation-${id}`,
    to: email,
    subject: `Join ${organizationName} in Velto`,
    text: [
      `${inviterName} invites you to work with ${organizationName} in Velto as ${roleLabels[role as OrganizationRole]}.`,
      `Open this link to join. It works for seven days:`,
      link,
    ].join("\n\n"),
  };
}
