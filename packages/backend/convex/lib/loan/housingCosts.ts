import {
  costsOfProperty,
  type LoanHousingCosts,
  type LoanHousingCostsUpdate,
  updateLoanHousingCosts,
} from "@velto/loan/fees/housing-costs";
import { centsToDollars } from "@velto/utils/money";
import type { Doc } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { taxedHouse, taxesOf } from "./propertyTaxes";

/** Once a loan has a record of its own, nothing else counts: the first one begins with what its property knows. */
export async function housingCostsOf(
  ctx: QueryCtx,
  { housingCosts, subjectPropertyId }: Doc<"newLoans">,
): Promise<LoanHousingCosts | undefined> {
  const property = !housingCosts && subjectPropertyId ? await ctx.db.get(subjectPropertyId) : null;
  return housingCosts ?? (property ? costsOfProperty(property) : undefined);
}

/** The only way to change taxes and insurance: the loan keeps them in cents, its subject property in dollars. */
export async function saveHousingCosts(
  ctx: MutationCtx,
  loan: Doc<"newLoans">,
  update: LoanHousingCostsUpdate,
): Promise<LoanHousingCosts> {
  const property = loan.subjectPropertyId ? await ctx.db.get(loan.subjectPropertyId) : null;
  const before = await housingCostsOf(ctx, loan);
  const housingCosts = updateLoanHousingCosts(before, update);
  const haveTaxesChanged = property !== null && taxesOf(housingCosts) !== taxesOf(before);
  await ctx.db.patch(loan._id, {
    housingCosts,
    ...(haveTaxesChanged && { taxedHouse: taxedHouse(property) }),
  });
  if (!property) return housingCosts;
  const { annualPropertyTaxAmountCents: tax, annualInsuranceAmountCents: insurance } = housingCosts;
  await ctx.db.patch(property._id, {
    ...(tax !== before?.annualPropertyTaxAmountCents && { annualPropertyTaxes: centsToDollars(tax) }),
    ...(insurance !== before?.annualInsuranceAmountCents && { annualHoi: centsToDollars(insurance) }),
    updatedAt: Date.now(),
  });
  return housingCosts;
}
