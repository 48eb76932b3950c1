import type { Doc, Id } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";
import { numberRow } from "../lib/calls/numberPools";
import { insertLeadSource, leadSourceBySlug } from "../lib/organization/leadSources";
import { teamByIdentifier } from "../lib/organization/teams";
import { DEMO_LOANS } from "./loanTable";
import { DEMO_SOURCES, DEMO_TEAMS, type Member, membersByName, PERSONAL_NUMBERS } from "./people";

const OFFICE_DAY = [{ start: "09:00", end: "17:00" }];

/**
 * The company, its teams, lead sources and numbers. Data folders older than the record of steps have all of it: the
 * members' own entries there stay.
 */
export async function furnishOrganization(ctx: MutationCtx, organization: Doc<"organizations">): Promise<void> {
  const orgId = organization._id;
  const { nmlsNumber, address, businessHours } = organization;
  await ctx.db.patch(orgId, {
    nmlsNumber: nmlsNumber ?? "9900417",
    address: address ?? { streetAddress: "118 Quarry Lane", city: "Columbus", state: "oh", zip: "43215" },
    businessHours: businessHours ?? {
      hours: { mon: OFFICE_DAY, tue: OFFICE_DAY, wed: OFFICE_DAY, thu: OFFICE_DAY, fri: OFFICE_DAY, sat: [], sun: [] },
      timezone: "America/New_York",
    },
  });
  const members = await membersByName(ctx, orgId);
  const nora = members.get("nora");
  if (nora && !nora.publicMetadata?.title) await ctx.db.patch(nora._id, { publicMetadata: { title: "Branch Lead" } });
  await licenseOfficers(ctx, [...members.values()]);
  await arrangeTeams(ctx, organization);
  await addSources(ctx, orgId);
  for (const [name, number] of Object.entries(PERSONAL_NUMBERS)) {
    const member = members.get(name);
    if (member) await addPersonalNumber(ctx, member, number);
  }
}

async function licenseOfficers(ctx: MutationCtx, members: Member[]): Promise<void> {
  const states = [...new Set(DEMO_LOANS.map(({ place: [, state] }) => state))].sort();
  for (const { _id, role, isRemoved, licensedStates } of members) {
    const originates = role === "loan_officer" || role === "admin";
    if (originates && !isRemoved && !licensedStates) await ctx.db.patch(_id, { licensedStates: states });
  }
}

/** The organisation begins with one team, which bears its name and becomes the first of the three. */
async function arrangeTeams(ctx: MutationCtx, { _id: orgId, name }: Doc<"organizations">): Promise<void> {
  const members = await membersByName(ctx, orgId);
  const [first, another] = await ctx.db
    .query("teams")
    .withIndex("by_orgId_identifier", (q) => q.eq("orgId", orgId))
    .take(2);
  const untouched = first?.name === name && !another ? first : undefined;
  if (untouched) {
    // All members have joined the company's first team.
    const joined = await ctx.db
      .query("teamMembers")
      .withIndex("by_teamId", (q) => q.eq("teamId", untouched._id))
      .collect();
    for (const { _id } of joined) await ctx.db.delete(_id);
  }
  for (const [index, { members: names, ...fields }] of DEMO_TEAMS.entries()) {
    if (await teamByIdentifier(ctx, orgId, fields.identifier)) continue;
    const known = index === 0 ? untouched?._id : undefined;
    if (known) await ctx.db.patch(known, fields);
    const teamId = known ?? (await ctx.db.insert("teams", { ...fields, orgId }));
    for (const each of names) {
      const membershipId = members.get(each)?._id;
      if (membershipId) await ctx.db.insert("teamMembers", { orgId, teamId, membershipId });
    }
  }
}

/** Members who work on the officers' loans join the largest team. */
export async function seatOffice(
  ctx: MutationCtx,
  orgId: Id<"organizations">,
  members: Map<string, Member>,
): Promise<void> {
  const team = await teamByIdentifier(ctx, orgId, DEMO_TEAMS[0].identifier);
  for (const name of ["hannah", "felix"]) {
    const membershipId = members.get(name)?._id;
    const joined =
      membershipId &&
      (await ctx.db
        .query("teamMembers")
        .withIndex("by_membershipId", (q) => q.eq("membershipId", membershipId))
        .first());
    if (team && membershipId && !joined) await ctx.db.insert("teamMembers", { orgId, teamId: team._id, membershipId });
  }
}

/** The list shows the newest source first: "Website" is added last, to stand at the top. */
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

async function addPersonalNumber(ctx: MutationCtx, member: Member, number: string): Promise<void> {
  if (await numberRow(ctx, number)) return;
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
