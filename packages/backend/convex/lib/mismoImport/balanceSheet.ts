import { resolveLoanLimitCounty } from "@velto/compliance/loan-limits/counties";
import { stateNames } from "@velto/definitions/us-states";
import { MORTGAGES } from "@velto/loan/debts/debt-kinds";
import { describedKind } from "@velto/mismo/agency-kinds";
import { LIEN } from "@velto/mismo/deal";
import type { Mismo34Loan } from "@velto/mismo/mismo-34-loan";
import { isSameAddress } from "@velto/utils/same-address";
import { splitTitle } from "@velto/utils/title";
import {
  ASSET_TYPES,
  ATTACHMENT_TYPES,
  LIABILITY_TYPES,
  PROPERTY_USAGE_TYPES,
} from "@velto/loan/vocabulary/loan-fields";
import { mismo, valuesOf } from "@velto/loan/vocabulary/mismo";
import { type ClassifiedPropertyType, propertyFromMismo } from "@velto/loan/property/property-classification";
import type { NewProperty } from "../loan/createLoan";
import { count, known, month, signedCents, usd, usdWorth } from "./facts";
import type { NewRow } from "../rows";

type Property = Omit<NonNullable<Mismo34Loan["subjectProperty"]>, "isSubjectProperty" | "sourcePath">;

const PROPERTY_TYPES = {
  SingleFamily: "singleFamily",
  Condo: "condo",
  PUD: "pud",
  Manufactured: "manufactured",
  "Co-op": "coOp",
  "Multi-Family": "multiUnit",
} as const satisfies Record<Property["propertyType"], ClassifiedPropertyType>;

const importedUsage = ({ currentUsageType, usageType = currentUsageType }: Property) =>
  known(PROPERTY_USAGE_TYPES, usageType === "Investor" ? "Investment" : usageType);

/**
 * Of two descriptions that disagree, the plain type holds, but for a home that moves on wheels. A plain house is also what
 * stands for nothing said: without its number of units it might be a duplex, and somebody has to choose.
 */
function propertyTypeOf(property: Property, described: ClassifiedPropertyType | undefined) {
  const plain = PROPERTY_TYPES[property.propertyType];
  return plain === "singleFamily" || described === "manufactured" ? described : plain;
}

export function importedProperty(property: Property): NewProperty {
  const { state = "" } = property;
  const classification = classificationOf(property);
  const propertyType = propertyTypeOf(property, classification?.type);
  return {
    streetAddress: property.streetAddress ?? "",
    unitNumber: property.unitNumber,
    city: property.city ?? "",
    state: Object.hasOwn(stateNames, state) ? state : "",
    zip: property.zip ?? "",
    countryCode: property.countryCode,
    county: countyOf(property),
    propertyType,
    classification: classification?.type === propertyType ? classification : undefined,
    usageType: importedUsage(property),
    acquisitionDate: month(property.acquisitionDate),
    yearBuilt: property.yearBuilt,
    // One value, which the property's page shows: an appraisal beside it would count unseen.
    estimatedValue: usdWorth(property.appraisedValue) ?? usdWorth(property.estimatedValue),
    purchasePrice: usdWorth(property.purchasePrice),
    grossRentalIncome: usd(property.grossRentalIncome),
  };
}

function classificationOf(property: Property) {
  return propertyFromMismo({
    AttachmentType: known(ATTACHMENT_TYPES, property.attachmentType),
    ConstructionMethodType: known(valuesOf(mismo.ConstructionMethodBase), property.constructionMethodType),
    FinancedUnitCount: property.numberOfUnits,
    PUDIndicator: property.isPud,
    ProjectLegalStructureType: known(valuesOf(mismo.ProjectLegalStructureBase), property.projectLegalStructureType),
    PropertyEstateType: known(valuesOf(mismo.PropertyEstateBase), property.propertyEstateType),
  });
}

/** As the loan limits spell it, if they know the place. */
function countyOf({ state, county, fipsStateNumericCode = "", fipsCountyCode = "" }: Property): string | undefined {
  const fips = fipsStateNumericCode + fipsCountyCode;
  const found =
    resolveLoanLimitCounty({ state, county }) ??
    (fips.length === 5 ? resolveLoanLimitCounty({ state, countyFips: fips }) : undefined);
  return found?.name ?? county;
}

const FUNDS_SOURCES = valuesOf(mismo.FundsSourceBase);

export function importedAsset(asset: Mismo34Loan["assets"][number]) {
  return {
    holderName: asset.holderName ?? "",
    accountId: asset.accountId,
    type: describedKind(ASSET_TYPES, asset) ?? "Other",
    amount: usd(asset.amount),
    isVerified: false,
    fundsSourceType: known(FUNDS_SOURCES, asset.fundsSourceType),
  } satisfies Partial<NewRow<"loanAssets">>;
}

const ACCOUNTS = ["CheckingAccount", "SavingsAccount", "MoneyMarketFund"];

/**
 * The place of the largest account among a file's assets, or -1. Files say that a gift was paid into one, and stands in its
 * balance, but not into which.
 */
export function likelyAccount({ assets }: Mismo34Loan): number {
  const balances = assets.map(({ type = "", amount = 0 }) => (ACCOUNTS.includes(type) ? amount : 0));
  const largest = Math.max(0, ...balances);
  return largest > 0 ? balances.indexOf(largest) : -1;
}

type Debt = Mismo34Loan["debts"][number];

/** The labels of the houses that a debt rests on, where the file says so. */
export const housesUnder = ({ relationships }: Mismo34Loan, { sourceLabel }: Debt) =>
  relationships.filter(({ type, to }) => type === LIEN && to && to === sourceLabel).map(({ from }) => from);

/** Some systems give no debt a type. What has a kind of mortgage, or a house below it, is one all the same. */
function typeOf(file: Mismo34Loan, debt: Debt) {
  const stated = describedKind(LIABILITY_TYPES, debt);
  // A mortgage that a refinance leaves in place stands behind the new one.
  if (stated === "MortgageLoan" && debt.subjectLoanResubordination) return "SecondPositionMortgageLien";
  if (stated || debt.type) return stated ?? "Other";
  if (debt.helocMaximumBalanceAmount) return "HELOC";
  return debt.mortgageType || housesUnder(file, debt).length > 0 ? "MortgageLoan" : "Other";
}

const mortgagesOf = (file: Mismo34Loan) => file.debts.filter((debt) => MORTGAGES.includes(typeOf(file, debt)));

export function importedLiability(file: Mismo34Loan, debt: Debt) {
  return {
    type: typeOf(file, debt),
    balance: usd(debt.balance),
    monthlyPayment: usd(debt.monthlyPayment),
    holderName: debt.holderName ?? "",
    accountId: debt.accountId,
    reportedAs: debt.accountId ?? "",
    highLimit: usdWorth(debt.helocMaximumBalanceAmount),
    remainingTermMonths: count(debt.remainingTermMonths, 999),
  } satisfies Partial<NewRow<"loanLiabilities">>;
}

/** Support and the like are owed each month, as debts are, but to nobody who reports them. */
export function importedExpense(expense: Mismo34Loan["expenses"][number]) {
  return {
    holderName: expense.typeOtherDescription ?? splitTitle(expense.type),
    type: "Other" as const,
    monthlyPayment: usd(expense.monthlyPaymentAmount),
    remainingTermMonths: count(expense.remainingTermMonths, 999),
  } satisfies Partial<NewRow<"loanLiabilities">>;
}

/**
 * The borrowers' real estate but for the home that is refinanced, which stands among it as well. Some systems don't mark it:
 * taken for another house, it would cost its taxes twice.
 */
export const otherHouses = (file: Mismo34Loan) => file.properties.filter((house) => !isRefinanced(file, house));

function isRefinanced({ subjectProperty, loanSetup }: Mismo34Loan, house: House) {
  // What somebody buys isn't theirs yet: another flat in the same building is.
  if (loanSetup.refiOrPurchase === "purchase") return house.isSubjectProperty === true;
  const place = ({ streetAddress: street, unitNumber: unit, city, zip }: Property) => ({ street, unit, city, zip });
  return house.isSubjectProperty ?? (subjectProperty && isSameAddress(place(house), place(subjectProperty)));
}

/** What its tenants pay stands with the home itself, or where it is listed among the real estate. */
export const rentOfSubject = (file: Mismo34Loan) =>
  file.subjectProperty?.grossRentalIncome ||
  file.properties.find((house) => house.grossRentalIncome && isRefinanced(file, house))?.grossRentalIncome;

const isKept = ({ disposition = "Retain" }: Mismo34Loan["properties"][number]) => disposition === "Retain";

/**
 * Whether a lien's home is sold. Where the file doesn't say which one it rests on, the sale of any house will do that no other
 * mortgage names, and one without a house.
 */
export function endsWithSale(file: Mismo34Loan, debt: Debt): boolean {
  const houses = otherHouses(file);
  const under = housesUnder(file, debt);
  const known = houses.filter((house) => house.sourceLabel && under.includes(house.sourceLabel));
  const mortgaged = mortgagesOf(file).flatMap((mortgage) => housesUnder(file, mortgage));
  const possible = known.length > 0 ? known : houses.filter(({ sourceLabel = "" }) => !mortgaged.includes(sourceLabel));
  return possible.length === 0 || !possible.every(isKept);
}

type House = Mismo34Loan["properties"][number];

const isRented = (house: House) => {
  const usage = importedUsage(house);
  return usage ? usage === "Investment" : Boolean(house.grossRentalIncome || house.netRentalIncome);
};

/** Two homes can't both be the main one: what its owners keep when they move is a second home from then on. */
function keptUsage({ loanSetup }: Mismo34Loan, house: House): NewProperty["usageType"] {
  if (isRented(house)) return "Investment";
  const { refiOrPurchase, occupancy = "primary" } = loanSetup;
  const isMoving = refiOrPurchase === "purchase" && occupancy === "primary";
  return importedUsage(house) === "PrimaryResidence" && !isMoving ? "PrimaryResidence" : "SecondHome";
}

/**
 * One of the borrowers' other houses. What it costs beside its mortgage is owed on, or counts against its rent. One that is
 * sold neither costs nor earns anything from then on.
 */
export function importedHouse(file: Mismo34Loan, house: House): NewProperty {
  const property = importedProperty(house);
  if (!isKept(house)) return { ...property, usageType: "Other", grossRentalIncome: undefined };
  const yearly = usd(house.monthlyExpenseAmount && house.monthlyExpenseAmount * 12);
  const mortgaged = mortgagesOf(file)
    .filter(({ isBeingPaidOff }) => !isBeingPaidOff)
    .map((debt) => housesUnder(file, debt));
  const isMortgaged = mortgaged.some((labels) => labels.some((label) => label === house.sourceLabel));
  // Files state what no mortgage payment holds, in one sum. A mortgage that names no house may turn out to rest on this one.
  const costs = isMortgaged
    ? { annualHoa: yearly }
    : mortgaged.some((labels) => labels.length === 0)
      ? { annualHoa: yearly, annualPropertyTaxes: 0, annualHoi: 0 }
      : { annualPropertyTaxes: yearly, annualHoi: 0 };
  return { ...property, usageType: keptUsage(file, house), ...(yearly !== undefined && costs) };
}

const RENTS = ["NetRentalIncome", "RealEstateOwnedGrossRentalIncome"];
const RENTS_OF_SUBJECT = ["SubjectPropertyNetCashFlow", "ProposedGrossRentForSubjectProperty"];

/** What some files state with a house alone: a rent that has paid for it already. */
export function netRents(file: Mismo34Loan) {
  const isStated = (types: string[]) =>
    file.borrowers.some(({ incomes }) => incomes.some(({ incomeType = "" }) => types.includes(incomeType)));
  const row = (value: "NetRentalIncome" | "SubjectPropertyNetCashFlow", rent: number | undefined, owners: string[]) => {
    const monthlyAmountCents = signedCents(rent);
    return monthlyAmountCents ? [{ owners, incomeType: { value }, monthlyAmountCents }] : [];
  };
  const own = rentOfSubject(file) || isStated(RENTS_OF_SUBJECT) ? undefined : file.subjectProperty?.netRentalIncome;
  const others = isStated(RENTS) ? [] : otherHouses(file).filter((house) => isKept(house) && !house.grossRentalIncome);
  return [
    ...row("SubjectPropertyNetCashFlow", own, []),
    ...others.flatMap((house) => row("NetRentalIncome", house.netRentalIncome, house.borrowerLabels)),
  ];
}

const LIEN_TYPES = {
  FirstLien: "FirstPositionMortgageLien",
  SecondLien: "SecondPositionMortgageLien",
  ThirdLien: "ThirdPositionMortgageLien",
} as const;

/**
 * What else is borrowed on the home of a purchase. Some systems list these loans, some state their sum alone. In a refinance
 * the sum holds the liens that stay, which are debts already.
 */
export function loansBeside({ relatedLoans, loanSetup }: Mismo34Loan) {
  const listed = relatedLoans.map(importedLoanBeside).filter((beside) => beside !== undefined);
  const total = loanSetup.refiOrPurchase === "purchase" ? (loanSetup.totalSubordinateFinancingAmount ?? 0) : 0;
  const missing = total - listed.reduce((sum, { balance }) => sum + balance, 0);
  return missing >= 1 ? [...listed, importedLoanBeside({ noteAmount: missing })!] : listed;
}

/** A second loan taken out with this one is owed from then on. Absent for a loan of nothing. */
function importedLoanBeside(loan: Partial<Mismo34Loan["relatedLoans"][number]>) {
  const balance = usd((loan.heloc ? loan.helocBalanceAmount : undefined) ?? loan.noteAmount);
  if (!balance) return undefined;
  const lien = known(Object.keys(LIEN_TYPES) as (keyof typeof LIEN_TYPES)[], loan.lienPriorityType);
  return {
    type: loan.heloc ? ("HELOC" as const) : LIEN_TYPES[lien ?? "SecondLien"],
    balance,
    monthlyPayment: usd(loan.initialPrincipalAndInterestPaymentAmount),
    closesWithLoan: true,
    holderName: loan.lenderName ?? "New Second Mortgage",
    highLimit: usd(loan.helocMaximumBalanceAmount),
    fundsSourceType: known(FUNDS_SOURCES, loan.originationFunds?.[0]?.sourceType),
  } satisfies Partial<NewRow<"loanLiabilities">>;
}
