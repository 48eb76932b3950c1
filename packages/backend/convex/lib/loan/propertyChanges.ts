import { stateNames } from "@velto/definitions/us-states";
import { costsOfProperty } from "@velto/loan/fees/housing-costs";
import { changesAddress, propertyUpdate } from "@velto/loan/property/property-update";
import { dollarsToCents } from "@velto/utils/money";
import { isYear } from "@velto/utils/calendar-date";
import { present } from "@velto/utils/present";
import { normalizeZipCode } from "@velto/utils/zip-code";
import type { Doc } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { fail } from "../errors";
import { storedDollars } from "./dollars";
import { saveHousingCosts } from "./housingCosts";
import { updateScenarioOccupancy } from "./occupancy";
import { classificationFor, type PropertyEdit } from "./properties";
import { located } from "./place";
import { propertyTaxResearch, saveResearch, taxedHouse, updatePropertyTaxes } from "./propertyTaxes";

export const AMOUNTS = [
  "estimatedValue",
  "annualPropertyTaxes",
  "annualHoi",
  "annualHoa",
  "annualOtherCosts",
  "grossRentalIncome",
] as const;

/** The edit as it is stored: whole cents, a ZIP code's digits alone. What a page has shown may be of any kind. */
export function storedForm(edit: PropertyEdit): PropertyEdit {
  const form = { ...edit };
  for (const field of AMOUNTS) {
    const amount = edit[field];
    if (typeof amount === "number") form[field] = dollarsToCents(amount) / 100;
  }
  if (edit.zip) form.zip = normalizeZipCode(edit.zip);
  return form;
}

/** The same, once nothing in it is wrong. */
export function cleanEdit(edit: PropertyEdit): PropertyEdit {
  for (const field of AMOUNTS) if (typeof edit[field] === "number") storedDollars(edit[field]);
  const { state, occupancyRate, yearBuilt, unitCount } = edit;
  if (unitCount !== undefined && ![2, 3, 4].includes(unitCount)) fail("Choose two, three or four units.");
  if (yearBuilt && !isYear(yearBuilt)) fail("Enter the year as four digits.");
  if (state && !Object.hasOwn(stateNames, state)) fail("Choose the property's state.");
  if (typeof occupancyRate === "number" && !(occupancyRate >= 0 && occupancyRate <= 1))
    fail("Enter an occupancy rate between 0 and 100 %.");
  return storedForm(edit);
}

/** Null removes what may be missing. */
const stored = <Row extends object>(row: Row) =>
  Object.fromEntries(Object.entries(row).map(([key, value]) => [key, value === null ? undefined : value]));

/** Changes a property with everything that follows from it: its county, its class, the loan's taxes and insurance. */
export async function changeProperty(
  ctx: MutationCtx,
  loan: Doc<"newLoans">,
  property: Doc<"loanProperties">,
  edit: PropertyEdit,
): Promise<void> {
  const { annualPropertyTaxes, annualHoi, annualOtherCosts, unitCount, ...rest } = cleanEdit(edit);
  const isSubject = loan.subjectPropertyId === property._id;
  const facts = isSubject ? rest : { ...rest, annualPropertyTaxes, annualHoi };
  const given = present(facts);
  const hasMoved = changesAddress(property, given);
  const { _id, _creationTime, ...changed } = propertyUpdate(property, stored(given) as Partial<Doc<"loanProperties">>);
  const known = changed.county || (isInSamePlace(property, changed) ? property.county : undefined);
  const next = hasMoved ? located({ ...changed, county: known }) : changed;
  if (next.propertyType && (edit.propertyType || unitCount !== undefined))
    next.classification = classificationFor(next.propertyType, property.classification, unitCount);
  // Zero stays: without any the page has no field, and an amount that was emptied by mistake couldn't be entered again.
  if (annualOtherCosts !== undefined)
    next.otherCosts = { other: { amountCents: dollarsToCents(annualOtherCosts ?? 0), frequency: "annual" } };
  await ctx.db.replace(property._id, { ...next, updatedAt: Date.now() });

  if (!isSubject) return;
  if (edit.usageType !== undefined) await updateScenarioOccupancy(ctx, loan, next.usageType);
  const research = hasMoved && (await propertyTaxResearch(ctx, loan._id));
  if (research && research.status === "pending")
    await saveResearch(ctx, loan._id, { ...research, status: "cancelled", completedAt: Date.now() });
  if (hasMoved && !loan.taxedHouse) await ctx.db.patch(loan._id, { taxedHouse: taxedHouse(property) });
  if (hasMoved) await updatePropertyTaxes(ctx, loan, next);
  if (annualPropertyTaxes === undefined && annualHoi === undefined) return;
  await saveHousingCosts(ctx, loan, costsOfProperty({ annualPropertyTaxes, annualHoi }));
}

/** A corrected street leaves a home in its county, and so does a part of its address that nobody had entered. */
const isInSamePlace = (before: Place, after: Place) =>
  (["city", "state", "zip"] as const).every((field) => before[field] === after[field] || before[field] === "");
type Place = Pick<Doc<"loanProperties">, "city" | "state" | "zip">;
