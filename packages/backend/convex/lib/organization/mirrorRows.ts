import { LONGEST } from "@velto/definitions/limits";
import { worksHere } from "@velto/definitions/rights";
import { NOTIFICATION_KINDS, type NotificationKindSettings } from "@velto/notifications/notifications";
import { internal } from "../../_generated/api";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { ORGANIZATION_ROLES } from "../../schema/shared";
import { appointmentsOf, takeOverAppointments } from "../calendar";
import { membershipOf, membershipsOf, type Role } from "../caller";
import { handOnCallsOf } from "../calls/missedCall";
import { accountsOf } from "../connections/accounts";
import { handOnReviewsOf } from "../documents/loanDocument";
import { handOnUnreadOf } from "../messages/handOnUnread";
import { addStandardTemplates } from "../messages/standardTemplates";
import { handOnTasksOf } from "../tasks";

// The sign-in service owns people, organisations and memberships. Its rows arrive here as they are now, any number of
// times; an absent row is gone there. It needn't know the pictures that are kept here. Names change on this side only,
// and it hears of them a moment later: the names that it reports count for new people alone.

interface UserRow {
  email: string;
  name: string;
  image?: string | undefined;
}

export async function mirrorUser(ctx: MutationCtx, authId: string, row: UserRow | null): Promise<void> {
  const known = await userByAuthId(ctx, authId);
  // Loans and messages still name people without an account; nobody can sign in as them any more.
  if (!row) return known ? endMemberships(ctx, known._id) : undefined;
  const { email, image } = row;
  // An address belongs to one account. A person who has lost theirs, as when an older copy of all accounts was brought
  // back, is recognized by the address.
  const person = known ?? (await userByEmail(ctx, email));
  if (person) return ctx.db.patch(person._id, { authId, email, image: image ?? person.image });
  const name = { fullName: row.name, ...splitName(row.name) };
  await ctx.db.insert("users", { authId, email, image, ...name, username: "" });
}

/** Without their ids, so that they go on should the account be found again. */
async function endMemberships(ctx: MutationCtx, userId: Id<"users">): Promise<void> {
  for (const { _id, isRemoved } of await membershipsOf(ctx, userId)) {
    await ctx.db.patch(_id, { isRemoved: true, authId: undefined });
    if (!isRemoved) await scheduleHandOn(ctx, _id);
  }
}

/** The first word, and everything after it. */
export function splitName(name: string): { firstName: string; lastName: string } {
  const [firstName = "", ...rest] = name.trim().split(/\s+/);
  return { firstName, lastName: rest.join(" ") };
}

export async function renameMemberships(ctx: MutationCtx, userId: Id<"users">, fullName: string): Promise<void> {
  for (const { _id } of await membershipsOf(ctx, userId)) await ctx.db.patch(_id, { fullName });
}

interface OrganizationRow {
  name: string;
  slug: string;
  logo?: string | undefined;
  companyDomain?: string | undefined;
}

export async function mirrorOrganization(ctx: MutationCtx, authId: string, row: OrganizationRow | null): Promise<void> {
  const known = await organizationByAuthId(ctx, authId);
  // Its memberships end with changes of their own; the loan files stay.
  if (!row) return;
  const fields = { slug: row.slug, imageUrl: row.logo ?? known?.imageUrl };
  if (known) return ctx.db.patch(known._id, fields);
  const orgId = await ctx.db.insert("organizations", { authId, name: row.name, ...fields });
  const domain = row.companyDomain?.slice(0, LONGEST.domain);
  if (domain) await ctx.db.insert("marketingSettings", { orgId, subdomain: row.slug, domain });
  await ctx.db.insert("teams", {
    orgId,
    identifier: teamIdentifierFor(row.name),
    name: row.name,
    icon: { type: "emoji", value: "🏠" },
  });
}

/** The team that a company begins with bears its name, also a new one. */
export async function renameFirstTeam(ctx: MutationCtx, company: Doc<"organizations">, name: string): Promise<void> {
  const teams = await ctx.db
    .query("teams")
    .withIndex("by_orgId_identifier", (q) => q.eq("orgId", company._id))
    .collect();
  for (const team of teams) if (team.name === company.name) await ctx.db.patch(team._id, { name });
}

/** Three or more capitals: initials of a longer name, else its first letters. */
function teamIdentifierFor(name: string): string {
  const words =
    name
      .normalize("NFD")
      .toUpperCase()
      .match(/[A-Z]+/g) ?? [];
  const initials = words.map((word) => word.charAt(0)).join("");
  return (initials.length >= 3 ? initials.slice(0, 4) : words.join("").slice(0, 3)) || "LOAN";
}

export interface MemberRow {
  userId: string;
  organizationId: string;
  role: string;
}

export async function mirrorMember(ctx: MutationCtx, authId: string, row: MemberRow | null): Promise<void> {
  if (!row) {
    const left = await ctx.db
      .query("organizationMemberships")
      .withIndex("by_authId", (q) => q.eq("authId", authId))
      .unique();
    if (!left) return;
    await ctx.db.patch(left._id, { isRemoved: true });
    return scheduleHandOn(ctx, left._id);
  }
  const [user, organization] = await Promise.all([
    userByAuthId(ctx, row.userId),
    organizationByAuthId(ctx, row.organizationId),
  ]);
  // A deleted person is no member either.
  if (!user || !organization) return;
  await syncMembership(ctx, { user, organization, authId, role: roleOf(row.role) });
}

/**
 * Open work of a member who has left or became a borrower, which nobody else would ever see. It is a job of its own,
 * for there may be years of unread letters: if it failed within the report that they left, all later reports would wait
 * behind it.
 */
async function scheduleHandOn(ctx: MutationCtx, membershipId: Id<"organizationMemberships">, delay = 0): Promise<void> {
  await ctx.scheduler.runAfter(delay, internal.mirror.handOn, { membershipId });
}

/** An administrator who has picked "Borrower" by mistake has this long to correct it before the member loses anything. */
const TO_CORRECT = 5 * 60_000;

/** As much of it as one transaction holds; the next one goes on. */
export async function handOnWorkOf(ctx: MutationCtx, membershipId: Id<"organizationMemberships">): Promise<void> {
  const member = await ctx.db.get(membershipId);
  // They may be back by now.
  if (!member || worksHere(member)) return;
  const rests = [
    await handOnTasksOf(ctx, membershipId),
    await handOnReviewsOf(ctx, membershipId),
    await handOnUnreadOf(ctx, membershipId),
    await handOnCallsOf(ctx, membershipId),
  ];
  if (rests.includes(true)) await scheduleHandOn(ctx, membershipId);
  // Others wait until somebody gets the loan.
  for (const loanId of new Set((await appointmentsOf(ctx, membershipId)).map((one) => one.loanId)))
    await takeOverAppointments(ctx, loanId);
  await endAccountsOf(ctx, membershipId);
}

const HOUR = 60 * 60_000;

/** A member who leaves takes their mailbox and calendar along. While the gateway is away, it is told again. */
async function endAccountsOf(ctx: MutationCtx, membershipId: Id<"organizationMemberships">): Promise<void> {
  const accounts = await accountsOf(ctx, membershipId);
  for (const { _id: accountId } of accounts)
    await ctx.scheduler.runAfter(0, internal.unipileActions.disconnectFor, { accountId });
  if (accounts.length > 0) await ctx.scheduler.runAfter(HOUR, internal.mirror.handOn, { membershipId });
}

/** Least rights for a role that isn't known here. */
function roleOf(text: string): Role {
  return ORGANIZATION_ROLES.find((role) => role === text.replace(/^org:/, "")) ?? "borrower";
}

interface Joining {
  user: Doc<"users">;
  organization: Doc<"organizations">;
  authId: string;
  role: Role;
}

/** A member who comes back takes up the old membership, with its loans and conversations. */
async function syncMembership(ctx: MutationCtx, { user, organization, authId, role }: Joining): Promise<void> {
  const fields = { authId, role, isRemoved: false };
  const known = await membershipOf(ctx, user._id, organization._id);
  if (known) await ctx.db.patch(known._id, fields);
  const membershipId = known?._id ?? (await insertMembership(ctx, { ...fields, orgId: organization._id, user }));
  if (role === "borrower") return scheduleHandOn(ctx, membershipId, TO_CORRECT);
  await joinOnlyTeam(ctx, organization._id, membershipId);
  await addStandardTemplates(ctx, { _id: membershipId, orgId: organization._id });
}

async function insertMembership(
  ctx: MutationCtx,
  {
    user,
    ...fields
  }: Pick<Doc<"organizationMemberships">, "authId" | "orgId" | "role" | "isRemoved"> & Pick<Joining, "user">,
): Promise<Id<"organizationMemberships">> {
  const membershipId = await ctx.db.insert("organizationMemberships", {
    ...fields,
    userId: user._id,
    fullName: user.fullName,
  });
  await ctx.db.insert("memberPreferences", { membershipId });
  await ctx.db.insert("notificationSettings", {
    membershipId,
    inApp: allKinds(true),
    email: allKinds(false),
    // Texts have no switch of their own: `notify` pushes them while another kind is switched on.
    webPush: { ...allKinds(false), newSms: true },
    sms: allKinds(false),
  });
  return membershipId;
}

function allKinds(enabled: boolean): NotificationKindSettings {
  return Object.fromEntries(NOTIFICATION_KINDS.map((kind) => [kind, enabled])) as unknown as NotificationKindSettings;
}

/** A company with one team works in it together: there its people see each other's loans and get new leads in turn. */
export async function joinOnlyTeam(
  ctx: MutationCtx,
  orgId: Id<"organizations">,
  membershipId: Id<"organizationMemberships">,
): Promise<void> {
  const [team, another] = await ctx.db
    .query("teams")
    .withIndex("by_orgId_identifier", (q) => q.eq("orgId", orgId))
    .take(2);
  const joined = await ctx.db
    .query("teamMembers")
    .withIndex("by_membershipId", (q) => q.eq("membershipId", membershipId))
    .first();
  if (team && !another && !joined) await ctx.db.insert("teamMembers", { orgId, teamId: team._id, membershipId });
}

export function userByAuthId(ctx: QueryCtx, authId: string) {
  return ctx.db
    .query("users")
    .withIndex("by_authId", (q) => q.eq("authId", authId))
    .unique();
}

const userByEmail = (ctx: QueryCtx, email: string) =>
  ctx.db
    .query("users")
    .withIndex("by_email", (q) => q.eq("email", email))
    .first();

export function organizationByAuthId(ctx: QueryCtx, authId: string) {
  return ctx.db
    .query("organizations")
    .withIndex("by_authId", (q) => q.eq("authId", authId))
    .unique();
}
