import type { Doc } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";
import { seal } from "../lib/files/seal";
import { createLoan } from "../lib/loan/createLoan";
import { insertLeadSource } from "../lib/organization/leadSources";
import { connect } from "./connections";
import { DAY, demoBorrowers, demoProperty, demoScenario } from "./facts";
import { DEMO_LOANS } from "./loanTable";
import { loanWithKey } from "./loans";
import { type Member, WEBSITE } from "./people";

/** A small company beside the main one, so that the organisation switcher leads somewhere. */
export async function furnishSecondOrganization(
  ctx: MutationCtx,
  organization: Doc<"organizations">,
  admin: Member,
  now: number,
): Promise<void> {
  const orgId = organization._id;
  const teams = await ctx.db
    .query("teams")
    .withIndex("by_orgId_identifier", (q) => q.eq("orgId", orgId))
    .collect();
  const [first] = teams;
  if (!first || teams.length > 1) return;
  const secondId = await ctx.db.insert("teams", {
    orgId,
    identifier: "HOL",
    name: "Hollow Road",
    icon: { type: "emoji", value: "🌿" },
  });
  await ctx.db.insert("teamMembers", { orgId, teamId: secondId, membershipId: admin._id });
  const leadSourceId = await insertLeadSource(ctx, { ...WEBSITE, orgId, defaultTeamId: first._id });
  const actor = { kind: "member" as const, membershipId: admin._id };
  const standing = (index: number) => {
    const receivedAt = now - (index * 5 + 2) * DAY;
    return { receivedAt, updatedAt: receivedAt, acquisition: { leadSourceId, receivedAt } };
  };
  // A loan file that was only just opened: no borrower and no property yet.
  const rest = { team: first, officerId: admin._id, actor, tellNobody: true };
  await createLoan(ctx, { ...rest, people: [], standing: standing(0) });
  for (const [index, line] of [4, 11, 23, 36].entries()) {
    const { areaCode, ...loan } = DEMO_LOANS[line]!;
    const names = ["Perpetua Lindhurst", "Ansel Morrowby", "Ines & Cato Brandvold", "Ulrich Tamberlane"];
    const own = { ...loan, areaCode, key: `OHL-${index + 2}`, borrowers: names[index]!, stage: "lead" as const };
    await createLoan(ctx, {
      ...rest,
      people: demoBorrowers(own, 90 + index),
      property: demoProperty(own, 70 + index),
      scenario: demoScenario(own, 70 + index),
      standing: standing(index + 1),
    });
  }
}

/** The small company keeps its loans in ARIVE; in the main one, loans begin with their credit. */
export async function connectArive(ctx: MutationCtx): Promise<void> {
  const other = await ctx.db
    .query("organizations")
    .withIndex("by_slug", (q) => q.eq("slug", "osprey-hollow"))
    .first();
  if (!other) return;
  await connect(ctx, other._id, {
    category: "los",
    kind: "arive",
    address: "https://arive.tallowbridge.example/loans",
    keyEncrypted: seal("tallow-and-wick", other._id),
    portalUrl: "https://portal.tallowbridge.example/",
  });
  const teams = await ctx.db
    .query("teams")
    .withIndex("by_orgId_identifier", (q) => q.eq("orgId", other._id))
    .collect();
  const exported = await loanWithKey(
    ctx,
    other._id,
    `${teams.find(({ identifier }) => identifier !== "HOL")?.identifier}-2`,
  );
  if (exported && !exported.ariveLoanId) await ctx.db.patch(exported._id, { ariveLoanId: "ARV-2" });
}
