import type { ClassifiedPropertyType, PropertyClassification } from "@velto/loan/property/property-classification";
import { monthlyAmountCents } from "@velto/loan/fees/housing-costs";
import { vPropertyUsageType } from "@velto/loan/vocabulary/loan-fields";
import { dollarsToCents } from "@velto/utils/money";
import { type GenericValidator, type Infer, v } from "convex/values";
import type { Doc } from "../../_generated/dataModel";
import { propertyTables } from "../../schema/property";
import { vUsd } from "../../schema/shared";
import { type FieldsOf, without } from "../rows";

const optional = <Value extends GenericValidator>(value: Value) => v.optional(v.union(value, v.null()));

const vAddress = propertyTables.loanProperties.validator.pick(
  "streetAddress",
  "addressLine2",
  "unitNumber",
  "city",
  "state",
  "zip",
  "countryCode",
  "county",
);

/** What members may change of a property. Null removes a value. */
export const vPropertyEdit = v.object({
  ...vAddress.partial().fields,
  ...propertyTables.loanProperties.validator.pick("propertyType").fields,
  usageType: optional(vPropertyUsageType),
  acquisitionDate: optional(v.string()),
  yearBuilt: optional(v.string()),
  estimatedValue: optional(vUsd),
  annualPropertyTaxes: optional(vUsd),
  annualHoi: optional(vUsd),
  annualHoa: optional(vUsd),
  annualOtherCosts: optional(vUsd),
  grossRentalIncome: optional(vUsd),
  occupancyRate: optional(v.number()),
  /** Of a building with several units. */
  unitCount: v.optional(v.number()),
} satisfies FieldsOf<"loanProperties"> & { unitCount: GenericValidator; annualOtherCosts: GenericValidator });
export type PropertyEdit = Infer<typeof vPropertyEdit>;

const unitCountOf = ({ classification }: Doc<"loanProperties">) =>
  classification?.type === "multiUnit" ? classification.unitCount : undefined;

/** What a loan file tells of flood insurance, ground rent and the like, in one sum. The payment holds it. */
const otherCostsOf = ({ otherCosts }: Doc<"loanProperties">) =>
  otherCosts && Object.values(otherCosts).reduce((cents, entry) => cents + monthlyAmountCents(entry) * 12, 0) / 100;

/** A property as the property screens read it. */
export function flatProperty(property: Doc<"loanProperties">) {
  return {
    ...without(property, "classification", "otherCosts", "purchasePrice"),
    unitCount: unitCountOf(property),
    annualOtherCosts: otherCostsOf(property),
  };
}

/** Of a building with several units a member has to say how many: limits and guidelines depend on it. */
export function classificationFor(
  type: ClassifiedPropertyType,
  known: PropertyClassification | undefined,
  unitCount?: number,
): PropertyClassification {
  const classification = known?.type === type ? known : { type };
  if (classification.type === "multiUnit" && unitCount !== undefined) return { ...classification, unitCount };
  if (classification.type === "pud" || classification.type === "manufactured")
    return { unitCount: 1, ...classification };
  return classification;
}

/**
 * The same property as loan arithmetic reads it. Quotes keep a text of these members: their order must not change, and
 * absent ones stay absent.
 */
export function propertyFacts(property: Doc<"loanProperties">) {
  const type = property.classification?.type ?? property.propertyType;
  const yearly = (dollars: number | undefined) =>
    dollars === undefined ? undefined : { amountCents: dollarsToCents(dollars), frequency: "annual" as const };
  return {
    _id: property._id,
    classification: type && classificationFor(type, property.classification),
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
