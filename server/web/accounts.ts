import { randomInt } from "node:crypto";
import type { Auth } from "./auth";
import type { OrganizationRole } from "@velto/definitions/organization-roles";

/** A password made here. It is shown once and stored only as a hash. */
export type Account = { name: string; email: string; role: OrganizationRole; password: string };

type Person = { name: string; email: string; image?: string | undefined };

// Without look-alikes, since people type these passwords from a console.
const LETTERS = "abcdefghjkmnpqrstuvwxyz23456789";

export function randomPassword(): string {
  const group = () => Array.from({ length: 4 }, () => LETTERS[randomInt(LETTERS.length)]).join("");
  return Array.from({ length: 4 }, group).join("-");
}

/** A person without a password belongs to the organisation but can't sign in. */
export async function createPerson(auth: Auth, person: Person, password?: string): Promise<string> {
  const userId = await insert(auth, "user", {
    ...person,
    email: person.email.toLowerCase(),
    emailVerified: true,
    updatedAt: new Date(),
  });
  if (password) await setPassword(auth, userId, password);
  return userId;
}

export async function setPassword(auth: Auth, userId: string, password: string): Promise<void> {
  const context = await auth.$context;
  const hash = await context.password.hash(password);
  const account = await context.internalAdapter.findCredentialAccount(userId);
  if (account) await context.internalAdapter.updateAccount(account.id, { password: hash });
  else
    await context.internalAdapter.linkAccount({ userId, providerId: "credential", accountId: userId, password: hash });
  await context.internalAdapter.deleteUserSessions(userId);
}

/** A member whose address changes stays the same person, with all loans. */
export async function changeAddress(auth: Auth, userId: string, address: string): Promise<void> {
  const email = address.trim().toLowerCase();
  if (!/^[^\s@]+@[^\s@]+$/.test(email)) throw new Error(`${address} is no address.`);
  const { internalAdapter } = await auth.$context;
  if (await internalAdapter.findUserByEmail(email)) throw new Error(`Somebody here has the address ${email} already.`);
  await internalAdapter.updateUser(userId, { email });
}

export function createOrganization(auth: Auth, organization: { name: string; slug: string }): Promise<string> {
  return insert(auth, "organization", organization);
}

export type Membership = { userId: string; organizationId: string; role: OrganizationRole };

export function addMember(auth: Auth, membership: Membership): Promise<string> {
  return insert(auth, "member", membership);
}

async function insert(auth: Auth, model: string, data: Record<string, unknown>): Promise<string> {
  const { adapter } = await auth.$context;
  const row = await adapter.create<Record<string, unknown>, { id: string }>({
    model,
    data: { ...data, createdAt: new Date() },
  });
  return row.id;
}

/** The user with this address and password, or nothing. Takes equally long either way. */
export async function checkPassword(auth: Auth, email: string, password: string): Promise<string | undefined> {
  const context = await auth.$context;
  const found = await context.internalAdapter.findUserByEmail(email.trim().toLowerCase(), { includeAccounts: true });
  const hash = found?.accounts.find(({ providerId }) => providerId === "credential")?.password;
  if (!found || !hash) {
    await context.password.hash(password);
    return undefined;
  }
  return (await context.password.verify({ hash, password })) ? found.user.id : undefined;
}
