import { classificationFor } from "../loan/properties";
import { externalIdKey, type Lead, placeKey } from "@velto/leads/read-lead";
import { OCCUPANCIES, PURPOSES } from "@velto/loan/scenarios/choices";
import { dollarsToCents } from "@velto/utils/money";
import { ConvexError } from "convex/values";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { fileSignature, seal, unseal } from "../files/seal";
import { type CreatedLoan, createLoan, type NewLoan, type NewProperty, type NewScenario } from "../loan/createLoan";
import { enrollLoan } from "../sequences/enroll";
import { activeLeadSequences } from "../sequences/leadSequences";
import { teamForSource } from "../organization/teams";
import { loansWithKey, personKeys } from "./leadKeys";

interface Arrival {
  source: Doc<"leadProviders">;
  lead: Lead;
  /** JSON, as it came. */
  payload: string;
  officerId: Id<"organizationMemberships"> | undefined;
  actor: NewLoan["actor"];
  /** Begins as contacted, and no sequence writes to it. */
  skipSequences?: boolean;
  tellNobody?: boolean;
}

type Taken = { outcome: "accepted"; loan: CreatedLoan } | { outcome: "duplicate" };

/** The only way in which leads of a source become loans, whether somebody posts them, imports them or tries it out. */
export async function takeLead(ctx: MutationCtx, arrival: Arrival): Promise<Taken> {
  const { source, lead, payload } = arrival;
  if (await isKnown(ctx, source, lead)) {
    await keepPayload(ctx, source, payload, { outcome: "duplicate" });
    return { outcome: "duplicate" };
  }
  const { orgId } = source;
  const loan = await createLoan(ctx, {
    team: await teamForSource(ctx, source),
    officerId: arrival.officerId,
    people: [personOf(lead, orgId)],
    ...(lead.property && { property: propertyOf(lead.property) }),
    scenario: scenarioOf(lead),
    standing: {
      salesMilestone: arrival.skipSequences ? "contacted" : "new",
      acquisition: {
        leadSourceId: source._id,
        receivedAt: Date.now(),
        externalId: lead.externalId,
        externalCampaignIdentifier: lead.campaign,
        cost: lead.cost,
      },
    },
    actor: arrival.actor,
    ...(arrival.tellNobody && { tellNobody: true }),
  });
  await keepPayload(ctx, source, payload, { outcome: "accepted", loanId: loan._id });
  if (!arrival.skipSequences) await beginSequences(ctx, loan._id);
  return { outcome: "accepted", loan };
}

/** A loan of the organisation that agrees in anything that this source's leads are compared by. */
async function isKnown(ctx: QueryCtx, source: Doc<"leadProviders">, lead: Lead): Promise<boolean> {
  const { email, phone } = personKeys(lead.person);
  const keys = [
    source.dedupeLeadSourceId && lead.externalId ? externalIdKey(source._id, lead.externalId) : undefined,
    source.dedupeEmail ? email : undefined,
    source.dedupePhoneNumber ? phone : undefined,
    source.dedupeSubjectPropertyAddress ? placeKey(lead.property) : undefined,
  ];
  for (const key of keys) if (key && (await loansWithKey(ctx, source.orgId, key)).length > 0) return true;
  return false;
}

export async function keepPayload(
  ctx: MutationCtx,
  { _id: leadProviderId, orgId }: Doc<"leadProviders">,
  payload: string,
  outcome: Pick<Doc<"rawLeadPayloads">, "outcome" | "loanId" | "reason">,
): Promise<void> {
  await ctx.db.insert("rawLeadPayloads", {
    orgId,
    leadProviderId,
    payload: seal(payload, orgId),
    fingerprint: fingerprintOf(payload, leadProviderId),
    ...outcome,
  });
}

/** With a key: whoever reads it can't try out what a lead says, such as a Social Security number. */
export const fingerprintOf = (payload: string, leadProviderId: Id<"leadProviders">): string =>
  fileSignature("lead", leadProviderId, payload);

/** Whether a loan exists that was made of just these words: two people don't agree in all of them. */
export async function hasLoanOf(ctx: QueryCtx, { _id }: Doc<"leadProviders">, payload: string): Promise<boolean> {
  const kept = await ctx.db
    .query("rawLeadPayloads")
    .withIndex("by_leadProviderId_fingerprint", (q) =>
      q.eq("leadProviderId", _id).eq("fingerprint", fingerprintOf(payload, _id)),
    )
    .take(10);
  for (const { loanId } of kept) if (loanId && (await ctx.db.get(loanId))) return true;
  return false;
}

/** What the lead source sent, word for word. */
export const payloadOf = ({ payload, orgId }: Pick<Doc<"rawLeadPayloads">, "payload" | "orgId">): string =>
  payload.startsWith("{") ? payload : unseal(payload, orgId);

function personOf({ person }: Lead, orgId: Id<"organizations">): NewLoan["people"][number] {
  const { taxNumber, ...rest } = person;
  return {
    ...rest,
    ...(taxNumber && { taxpayerIdentifier: { type: "SSN" as const, valueSealed: seal(taxNumber, orgId) } }),
    borrower: { borrowerPairId: crypto.randomUUID(), isPrimary: true },
  };
}

const propertyOf = (home: NonNullable<Lead["property"]>): NewProperty => ({
  ...home,
  ...(home.propertyType && { classification: classificationFor(home.propertyType, undefined) }),
});

/** Only what the lead says: the rest is the usual first scenario. */
function scenarioOf({ terms, property }: Lead): NewScenario {
  const { purpose, program, occupancy, loanAmount, termInMonths } = terms;
  return {
    ...(purpose && { purpose: PURPOSES[purpose] }),
    ...(program && { program: { family: program } }),
    ...(occupancy && { proposedPropertyUsageType: { value: OCCUPANCIES[occupancy] } }),
    ...(loanAmount && { baseLoanAmountCents: dollarsToCents(loanAmount) }),
    ...(termInMonths && { maturityTermMonths: termInMonths, amortizationTermMonths: termInMonths }),
    ...(purpose === "purchase" &&
      property?.estimatedValue && { purchasePriceAmountCents: dollarsToCents(property.estimatedValue) }),
  };
}

async function beginSequences(ctx: MutationCtx, loanId: Id<"newLoans">): Promise<void> {
  const loan = (await ctx.db.get(loanId))!;
  for (const { _id, sequence } of await activeLeadSequences(ctx, loan.orgId)) {
    if (!sequence) continue;
    try {
      await enrollLoan(ctx, { loan, sequence, requestId: `lead ${loanId} ${_id}` });
    } catch (error) {
      // Rules of engagement or an empty sequence keep the lead out of outreach, not out of the pipeline.
      if (!(error instanceof ConvexError)) throw error;
    }
  }
}
