import { occupancyFor } from "@velto/loan/scenarios/choices";
import { formatLoanKey } from "@velto/loan/loan-key";
import { membersOf } from "../caller";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { batch } from "../batch";
import { recordActivity } from "./activity";
import { notify } from "../notifications/notify";
import { canOpenLoan } from "./loanAccess";
import { takeLoanNumber } from "./loanNumbers";
import { insertPerson, type NewPerson } from "./loanPeople";
import { located } from "./place";
import { updatePropertyTaxes } from "./propertyTaxes";
import type { NewRow } from "../rows";
import { type LoanPatch, newLoanRow } from "./loanCopies";

type Owned = "orgId" | "loanId" | "updatedAt";
export type NewProperty = Omit<NewRow<"loanProperties">, Owned>;
export type NewScenario = Partial<Omit<NewRow<"loanScenarios">, Owned>>;

export interface NewLoan {
  team: Doc<"teams">;
  officerId?: Id<"organizationMemberships"> | undefined;
  /** In display order. Borrowers carry their pair; the first one is the loan's contact. */
  people: NewPerson[];
  /** The loan has a home even if nobody knows yet where: it is filled in later. */
  property?: NewProperty;
  scenario?: NewScenario;
  /** Where the loan stands when it isn't a new lead. */
  standing?: Omit<LoanPatch, "teamId" | "teamIdentifier" | "activeScenarioId" | "subjectPropertyId">;
  /** Kept from an earlier system, or taken before; otherwise the team's next number. */
  loanNumber?: string | undefined;
  actor: Doc<"activities">["actor"];
  /** Members who know about the loan already, or nobody is told. */
  tellNobody?: boolean;
}

export interface CreatedLoan {
  _id: Id<"newLoans">;
  orgId: Id<"organizations">;
  identifier: string;
  personIds: Id<"loanPeople">[];
  propertyId: Id<"loanProperties">;
  scenarioId: Id<"loanScenarios">;
}

/** Terms without which no payment can be computed. */
export const FIRST_SCENARIO: NewScenario = {
  program: { family: "conventional" },
  rate: { kind: "fixed" },
  maturityTermMonths: 360,
  amortizationTermMonths: 360,
  interestOnlyTermMonths: 0,
  lienPriorityType: "FirstLien",
  escrowElection: "all",
  qualification: { activeGse: "du" },
  proposedPropertyUsageType: { value: "PrimaryResidence" },
};

export const UNKNOWN_HOME: NewProperty = { streetAddress: "", city: "", state: "", zip: "" };

/** The only way in which loans begin. */
export async function createLoan(ctx: MutationCtx, input: NewLoan): Promise<CreatedLoan> {
  const { team, people, scenario, standing = {} } = input;
  const property = located(input.property ?? UNKNOWN_HOME);
  const { orgId } = team;
  const now = Date.now();
  const loanNumber = input.loanNumber ?? String(await takeLoanNumber(ctx, team._id));
  const key = { teamIdentifier: team.identifier, loanNumber };
  const usageType =
    scenario?.proposedPropertyUsageType?.value ?? property.usageType ?? FIRST_SCENARIO.proposedPropertyUsageType?.value;
  const rows = await batch(ctx, async ({ db, ...rest }) => {
    const loanId = await db.insert(
      "newLoans",
      newLoanRow({
        orgId,
        teamId: team._id,
        ...key,
        stage: "lead",
        state: "active",
        salesMilestone: "new",
        assignedLoanOfficerId: input.officerId,
        receivedAt: now,
        updatedAt: now,
        stageSince: (standing.stage ?? "lead") === "lead" ? (standing.receivedAt ?? now) : undefined,
        ...standing,
      }),
    );
    const loan = { _id: loanId, orgId };
    const own = { orgId, loanId, updatedAt: now };
    const personIds: Id<"loanPeople">[] = [];
    for (const [position, person] of people.entries()) {
      personIds.push(await insertPerson({ db, ...rest }, loan, person, position));
    }
    const propertyId = await db.insert("loanProperties", { ...property, usageType, ...own });
    const terms = { ...FIRST_SCENARIO, ...scenario, proposedPropertyUsageType: occupancyFor(usageType) };
    const scenarioId = await db.insert("loanScenarios", { ...terms, ...own });
    await db.patch(loanId, { activeScenarioId: scenarioId, subjectPropertyId: propertyId });
    return { ...loan, personIds, propertyId, scenarioId };
  });
  await recordActivity(ctx, {
    loan: rows,
    actor: input.actor,
    actionText: "created the loan",
    event: { kind: "created" },
    happenedAt: standing.receivedAt ?? now,
  });
  // What the file says of its taxes is better known than the records.
  const isTaxKnown = typeof standing.housingCosts?.annualPropertyTaxAmountCents === "number";
  if (!isTaxKnown) await updatePropertyTaxes(ctx, rows, property);
  if (!input.tellNobody) await announceLead(ctx, rows, key, input, property.state);
  return { ...rows, identifier: formatLoanKey(key) };
}

/**
 * Tells the officer and all who are licensed where the property is and may open the loan, except the member who made
 * it.
 */
async function announceLead(
  ctx: MutationCtx,
  loan: { _id: Id<"newLoans">; orgId: Id<"organizations"> },
  key: { teamIdentifier: string; loanNumber: string },
  { team, officerId, actor }: NewLoan,
  state: string,
): Promise<void> {
  const members = await membersOf(ctx, loan.orgId);
  const inTeam = await ctx.db
    .query("teamMembers")
    .withIndex("by_teamId", (q) => q.eq("teamId", team._id))
    .collect();
  const owned = { orgId: loan.orgId, teamId: team._id, assignedLoanOfficerId: officerId };
  const mayOpen = (membership: Doc<"organizationMemberships">) => {
    const teamIds = inTeam.some(({ membershipId }) => membershipId === membership._id) ? [team._id] : [];
    return canOpenLoan({ membership, teamIds }, owned);
  };
  const maker = actor.kind === "member" ? actor.membershipId : undefined;
  const told = members.filter(
    (member) =>
      member._id !== maker &&
      (member._id === officerId || (state !== "" && member.licensedStates?.includes(state))) &&
      mayOpen(member),
  );
  await notify(ctx, {
    membershipIds: told.map((member) => member._id),
    payload: { kind: "newLead", loanId: loan._id, state, ...key },
    subjectId: loan._id,
    loan: key,
  });
}
