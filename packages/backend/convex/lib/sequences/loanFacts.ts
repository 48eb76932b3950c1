import type { SequenceLoanContext } from "@velto/sequences/sequence-text";
import { spokenName } from "@velto/loan/people/spoken-name";
import { MORTGAGES } from "@velto/loan/debts/debt-kinds";
import { LOAN_STAGE_LABELS } from "@velto/loan/loan-lifecycle";
import { PROPERTY_TYPE_OPTIONS } from "@velto/loan/property/property-classification";
import { centsToDollars } from "@velto/utils/money";
import { formatPhone } from "@velto/utils/phone";
import type { Doc } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { mailAddressOf } from "../connections/accounts";
import { isUnproven, peopleOf, primaryBorrower } from "../loan/loanPeople";
import { closingCosts } from "../pricing/closingCosts";

type Loan = Doc<"newLoans">;
type Person = Doc<"loanPeople">;

const named = (group: string, { firstName, lastName, fullName }: Person) => ({
  [`${group}.firstName`]: firstName && spokenName(firstName),
  [`${group}.lastName`]: lastName,
  [`${group}.fullName`]: fullName,
});

const USAGES: Record<string, string> = {
  PrimaryResidence: "Primary residence",
  SecondHome: "Second home",
  Investment: "Investment property",
};

function termsOf(scenario: Doc<"loanScenarios"> | null) {
  const { purpose, maturityTermMonths, proposedPropertyUsageType } = scenario ?? {};
  return {
    // An emptied amount is stored as nothing: no borrower is written to about "$0".
    "activeLoanSetup.loanAmount": centsToDollars(scenario?.baseLoanAmountCents || undefined),
    "activeLoanSetup.loanPurpose": purpose && purpose.kind.charAt(0).toUpperCase() + purpose.kind.slice(1),
    "activeLoanSetup.refinanceType":
      purpose?.kind === "refinance" && purpose.cashOut === "CashOut" ? "Cash-out refinance" : undefined,
    "activeLoanSetup.loanTermYears": maturityTermMonths === undefined ? undefined : maturityTermMonths / 12,
    "subjectProperty.occupancy": USAGES[proposedPropertyUsageType?.value ?? ""],
  };
}

type Facts = Record<string, string | number>;

const known = (facts: Record<string, string | number | undefined>): Facts =>
  Object.fromEntries(
    Object.entries(facts).flatMap(([key, value]) => (value === undefined || value === "" ? [] : [[key, value]])),
  );

/** What there is to say of a loan and its people, by the ids of the tags. */
export async function factsOfLoan(ctx: QueryCtx, loan: Loan): Promise<Facts> {
  const { activeScenarioId, subjectPropertyId } = loan;
  const [people, scenario, property] = await Promise.all([
    peopleOf(ctx, loan._id),
    activeScenarioId ? ctx.db.get(activeScenarioId) : null,
    subjectPropertyId ? ctx.db.get(subjectPropertyId) : null,
  ]);
  const primary = primaryBorrower(people);
  const secondary = people.find((person) => person.borrower && person !== primary);
  const phone = primary?.mobilePhone;
  return known({
    ...termsOf(scenario),
    "application.stage": LOAN_STAGE_LABELS[loan.stage],
    ...(primary && named("primaryBorrower", primary)),
    "primaryBorrower.email": primary?.email,
    "primaryBorrower.phone": phone && formatPhone(phone),
    ...(secondary && named("secondaryBorrower", secondary)),
    "subjectProperty.city": property?.city,
    "subjectProperty.estimatedValue": property?.estimatedValue,
    "subjectProperty.propertyType": PROPERTY_TYPE_OPTIONS.find(({ value }) => value === property?.propertyType)?.label,
    "subjectProperty.state": property?.state.toUpperCase(),
    "subjectProperty.streetAddress": property?.streetAddress,
  });
}

/** What closing the loan comes to. */
async function amountsOf(ctx: QueryCtx, loan: Loan): Promise<Facts> {
  const scenario = loan.activeScenarioId && (await ctx.db.get(loan.activeScenarioId));
  if (!scenario) return {};
  const { source, working } = await closingCosts(ctx, loan, scenario);
  const { cashToCloseAmountCents: due, totalLoanCostsAmountCents, totalOtherCostsAmountCents } = working.summary;
  const mortgages = source.liabilities.filter(({ type, isBeingPaidOff }) => isBeingPaidOff && MORTGAGES.includes(type));
  const isCashOut = scenario.purpose?.cashOut === "CashOut";
  return known({
    "activeLoanSetup.cashOutAmount": isCashOut && due !== null && due < 0 ? centsToDollars(-due) : undefined,
    "activeLoanSetup.currentMortgageBalance": mortgages.reduce((sum, { balance = 0 }) => sum + balance, 0) || undefined,
    "activeLoanSetup.estimatedClosingCosts": centsToDollars(totalLoanCostsAmountCents + totalOtherCostsAmountCents),
  });
}

/** Only what the lead itself said, because its number may belong to a stranger. */
async function factsOfLead(ctx: QueryCtx, { _id }: Loan): Promise<Facts> {
  const lead = await ctx.db
    .query("rawLeadPayloads")
    .withIndex("by_loanId", (q) => q.eq("loanId", _id))
    .first();
  return lead?.facts ?? {};
}

/** Who writes, and for whom. */
export async function officerFacts(
  ctx: QueryCtx,
  loan: Loan,
  officer: Doc<"organizationMemberships">,
): Promise<SequenceLoanContext> {
  const [user, address, organization, source] = await Promise.all([
    ctx.db.get(officer.userId),
    mailAddressOf(ctx, officer),
    ctx.db.get(loan.orgId),
    loan.leadSourceId ? ctx.db.get(loan.leadSourceId) : null,
  ]);
  return known({
    "assignedLoanOfficer.firstName": user?.firstName,
    "assignedLoanOfficer.lastName": user?.lastName,
    "emailSender.email": address,
    "emailSender.firstName": user?.firstName,
    "emailSender.lastName": user?.lastName,
    "leadProvider.name": source?.name,
    "organization.name": organization?.name,
  });
}

/** A message may always call its reader by the name that the officer uses. */
const isTheirName = (id: string) => /^primaryBorrower\.\w+Name$/.test(id);

/**
 * What an automatic message may say to the person at this number or address, and what of the loan only its officer may
 * tell them: a stranger who has filled in a form learns nothing new, and nobody reads an amount that was corrected long
 * ago.
 */
export async function loanFacts(
  ctx: QueryCtx,
  loan: Loan,
  officer: Doc<"organizationMemberships">,
  to = "",
): Promise<{ facts: SequenceLoanContext; withheld: Facts }> {
  const [people, known, own] = await Promise.all([
    peopleOf(ctx, loan._id),
    factsOfLoan(ctx, loan),
    officerFacts(ctx, loan, officer),
  ]);
  if (!people.some((person) => isUnproven(person, to)))
    return { facts: { ...known, ...(await amountsOf(ctx, loan)), ...own }, withheld: {} };
  const said = await factsOfLead(ctx, loan);
  const isTold = ([id, value]: [string, Facts[string]]) => isTheirName(id) || said[id] === value;
  const entries = Object.entries(known);
  return {
    facts: { ...Object.fromEntries(entries.filter(isTold)), ...own },
    withheld: Object.fromEntries(entries.filter((entry) => !isTold(entry))),
  };
}
