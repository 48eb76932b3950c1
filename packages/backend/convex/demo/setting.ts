import type { Doc, Id } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";
import { insertLeadSource, leadSourceBySlug } from "../lib/organization/leadSources";
import { teamByIdentifier } from "../lib/organization/teams";
import { DEMO_LOANS } from "./loanTable";
import { DEMO_SOURCES, DEMO_TEAMS, membersByName, PERSONAL_NUMBERS } from "./people";

const OFFICE_DAY = [{ start: "09:00", end: "17:00" }];

/** The company, its teams, lead sources and numbers. Can run again after it was interrupted. */
export async function furnishOrganization(ctx: MutationCtx, organization: Doc<"organizations">): Promise<void> {
  const orgId = organization._id;
  await ctx.db.patch(orgId, {
    nmlsNumber: "9900417",
    address: { streetAddress: "118 Quarry Lane", city: "Columbus", state: "oh", zip: "43215" },
    businessHours: {
      hours: { mon: OFFICE_DAY, tue: OFFICE_DAY, wed: OFFICE_DAY, thu: OFFICE_DAY, fri: OFFICE_DAY, sat: [], sun: [] },
      timezone: "America/New_York",
    },
  });
  const members = await membersByName(ctx, orgId);
  const nora = members.get("nora");
  if (nora) {
    await ctx.db.patch(nora._id, { publicMetadata: { title: "Branch Lead" } });
    await ctx.db.patch(nora.userId, { title: "Branch Lead" });
  }
  await licenseOfficers(ctx, [...members.values()]);
  await arrangeTeams(ctx, orgId);
  await addSources(ctx, orgId);
  for (const [name, number] of Object.entries(PERSONAL_NUMBERS)) {
    const member = members.get(name);
    if (member) await addPersonalNumber(ctx, member, number);
  }
}

async function licenseOfficers(ctx: MutationCtx, members: Doc<"organizationMemberships">[]): Promise<void> {
  const licensedStates = [...new Set(DEMO_LOANS.map(({ place: [, state] }) => state))].sort();
  for (const member of members) {
    const originates = member.role === "loan_officer" || member.role === "admin";
    if (originates && !member.isRemoved) await ctx.db.patch(member._id, { licensedStates });
  }
}

/** The organisation begins with one team, which becomes the first of the three. */
async function arrangeTeams(ctx: MutationCtx, orgId: Id<"organizations">): Promise<void> {
  const members = await membersByName(ctx, orgId);
  for (const { members: names, ...fields } of DEMO_TEAMS) {
    const known =
      (await teamByIdentifier(ctx, orgId, fields.identifier)) ??
      (fields.identifier === "LAK"
        ? await ctx.db
            .query("teams")
            .withIndex("by_orgId_identifier", (q) => q.eq("orgId", orgId))
            .first()
        : null);
    if (known) await ctx.db.patch(known._id, fields);
    const teamId = known?._id ?? (await ctx.db.insert("teams", { ...fields, orgId, nextLoanNumber: 1 }));
    const joined = await ctx.db
      .query("teamMembers")
      .withIndex("by_teamId", (q) => q.eq("teamId", teamId))
      .collect();
    const ids = names.map((name) => members.get(name)?._id);
    // Everybody joined the only team there was.
    for (const { _id, membershipId } of joined) if (!ids.includes(membershipId)) await ctx.db.delete(_id);
    for (const membershipId of ids) {
      const isIn = joined.some((row) => row.membershipId === membershipId);
      if (membershipId && !isIn) await ctx.db.insert("teamMembers", { orgId, teamId, membershipId });
    }
  }
}

/** The list shows the newest first, and Website shall stand at its top. */
async function addSources(ctx: MutationCtx, orgId: Id<"organizations">): Promise<void> {
  for (const { team, dedupe, fields } of DEMO_SOURCES.toReversed()) {
    if (await leadSourceBySlug(ctx, orgId, fields.slug)) continue;
    await insertLeadSource(ctx, {
      ...fields,
      orgId,
      defaultTeamId: (await teamByIdentifier(ctx, orgId, team))?._id,
      dedupeLeadSourceId: dedupe,
      dedupeEmail: dedupe,
      dedupePhoneNumber: dedupe,
      dedupeSubjectPropertyAddress: dedupe,
    });
  }
}

async function addPersonalNumber(
  ctx: MutationCtx,
  member: Doc<"organizationMemberships">,
  number: string,
): Promise<void> {
  const known = await ctx.db
    .query("telephonyNumbers")
    .withIndex("by_number", (q) => q.eq("number", number))
    .first();
  if (known) return;
  await ctx.db.insert("telephonyNumbers", {
    orgId: member.orgId,
    number,
    assignment: { type: "personal", membershipId: member._id },
    enabled: true,
    smsReady: true,
    voiceReady: true,
    numberType: "local",
  });
}
