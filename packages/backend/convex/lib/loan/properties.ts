import { dollarsToCents } from "@velto/utils/money";
import type { Doc } from "../../_generated/dataModel";
import { without } from "../rows";

/** A property as the property screens read it. */
export function flatProperty(property: Doc<"loanProperties">) {
  return without(property, "classification", "otherCosts", "purchasePrice", "appraisedValue");
}

/**
 * The same property as loan arithmetic reads it. Quotes keep a text of these members: their order must not change, and
 * absent ones stay absent.
 */
export function propertyFacts(property: Doc<"loanProperties">) {
  const yearly = (dollars: number | undefined) =>
    dollars === undefined ? undefined : { amountCents: dollarsToCents(dollars), frequency: "annual" as const };
  return {
    _id: property._id,
    classification: property.classification ?? (property.propertyType && { type: property.propertyType }),
    countyName: property.county,
    address: {
      addressLine1: property.streetAddress,
      addressLine2: property.addressLine2,
      unitIdentifier: property.unitNumber,
      city: property.city,
      stateCode: property.state,
      postalCode: property.zip,
      countryCode: property.countryCode,
    },
    purchasePriceAmountCents: dollarsToCents(property.purchasePrice),
    appraisedValueAmountCents: dollarsToCents(property.appraisedValue),
    estimatedValueAmountCents: dollarsToCents(property.estimatedValue),
    grossMonthlyRentAmountCents: dollarsToCents(property.grossRentalIncome),
    costs: {
      propertyTax: yearly(property.annualPropertyTaxes),
      homeownersInsurance: yearly(property.annualHoi),
      associationDues: yearly(property.annualHoa),
      ...property.otherCosts,
    },
  };
}
