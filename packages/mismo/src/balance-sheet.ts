/*
 * Turns the assets, real estate, debts and monthly expenses of a deal into flat records. Each
 * reader walks a list below the deal's element and copies its values into plain fields, along with
 * the path and label that lead back to the source. Owners aren't written in an entry itself: they
 * are looked up by its label among the links that readDeal has collected. The readers share no
 * state and can run in any order, but readBorrowers needs the result of readExpenses.
 */
import type { Deal } from "./deal";
import { parseLoanProperty } from "./property";
import { asXmlRecord, xmlBoolean, xmlExtension, xmlItems, xmlNumber, xmlPath, xmlString } from "./values";
import type { XmlRecord } from "./xml";

/** Whose an asset, a debt or an expense is. Some files leave that out. */
const ownersOf = (deal: Deal, kind: "ASSET" | "LIABILITY" | "EXPENSE", element: XmlRecord) =>
  deal.linked(`${kind}_IsAssociatedWith_ROLE`, xmlString(element.label));

/**
 * Both asset readers start from this list, so that their opposite filters divide it between them
 * without a gap or an overlap.
 */
const assetElements = ({ element }: Deal) => xmlItems(element.ASSETS, "ASSET");

/**
 * An asset with an OWNED_PROPERTY is left to readOwnedProperties. If this filter and the one there
 * stopped being exact opposites, a house would be counted twice or get lost.
 */
export function readAssets(deal: Deal) {
  return assetElements(deal)
    .filter((asset) => asset.OWNED_PROPERTY === undefined)
    .map((asset) => readAsset(deal, asset));
}

function readAsset(deal: Deal, asset: XmlRecord) {
  const detail = asXmlRecord(asset.ASSET_DETAIL);
  // The gift amounts and the indicator next to them stand in the extension; the other facts of the
  // asset stand in the detail or on the asset.
  const extension = xmlExtension(detail, "ASSET_DETAIL_EXTENSION");
  // An asset that two relationships lead from gets two borrowerLabels, in the order of the file.
  // Without a label or a relationship the list is empty, which means that the owner is unknown.
  return {
    sourceLabel: xmlString(asset.label),
    sourcePath: deal.pathOf(asset),
    borrowerLabels: ownersOf(deal, "ASSET", asset),
    type: xmlString(detail.AssetType),
    typeOtherDescription: xmlString(detail.AssetTypeOtherDescription),
    fundsSourceType: xmlString(detail.FundsSourceType),
    fundsSourceTypeOtherDescription: xmlString(detail.FundsSourceTypeOtherDescription),
    giftGrantClosingCostAmount: xmlNumber(extension.GiftGrantClosingCostAmount),
    giftGrantDownPaymentAmount: xmlNumber(extension.GiftGrantDownPaymentAmount),
    includedInAssetAccount: xmlBoolean(extension.IncludedInAssetAccountIndicator),
    accountId: xmlString(detail.AssetAccountIdentifier),
    amount: xmlNumber(detail.AssetCashOrMarketValueAmount),
    holderName: xmlString(xmlPath(asset, "ASSET_HOLDER", "NAME").FullName),
  };
}

/** Real estate owned stands among the assets. */
export function readOwnedProperties(deal: Deal) {
  return assetElements(deal)
    .filter((asset) => asset.OWNED_PROPERTY !== undefined)
    .map((asset) => readOwnedProperty(deal, asset));
}

function readOwnedProperty(deal: Deal, asset: XmlRecord) {
  const owned = asXmlRecord(asset.OWNED_PROPERTY);
  const detail = asXmlRecord(owned.OWNED_PROPERTY_DETAIL);
  // The property's fields are spread first, so that a field of the same name below replaces them,
  // even with undefined where the detail leaves it out. Moving the spread down would undo that.
  return {
    ...parseLoanProperty(owned.PROPERTY),
    sourceLabel: xmlString(asset.label),
    sourcePath: deal.pathOf(asset),
    borrowerLabels: ownersOf(deal, "ASSET", asset),
    isSubjectProperty: xmlBoolean(detail.OwnedPropertySubjectIndicator),
    disposition: xmlString(detail.OwnedPropertyDispositionStatusType),
    ownedPropertyLienUPBAmount: xmlNumber(detail.OwnedPropertyLienUPBAmount),
    // The owner's actual rent, which the property's estimated rents must not replace.
    grossRentalIncome: xmlNumber(detail.OwnedPropertyRentalIncomeGrossAmount),
    netRentalIncome: xmlNumber(detail.OwnedPropertyRentalIncomeNetAmount),
    monthlyExpenseAmount: xmlNumber(detail.OwnedPropertyMaintenanceExpenseAmount),
  };
}

/**
 * Nothing is filtered here: debts that are excluded or being paid off stay in the list with their
 * flags, and a caller that adds up payments has to look at them. The sourceLabel is also what the
 * LIEN links of a house lead to, so it is needed to match a mortgage with its property.
 */
export function readDebts(deal: Deal) {
  return xmlItems(deal.element.LIABILITIES, "LIABILITY").map((liability) => {
    const detail = asXmlRecord(liability.LIABILITY_DETAIL);
    return {
      sourceLabel: xmlString(liability.label),
      sourcePath: deal.pathOf(liability),
      borrowerLabels: ownersOf(deal, "LIABILITY", liability),
      accountId: xmlString(detail.LiabilityAccountIdentifier),
      holderName: xmlString(xmlPath(liability, "LIABILITY_HOLDER", "NAME").FullName),
      type: xmlString(detail.LiabilityType),
      typeOtherDescription: xmlString(detail.LiabilityTypeOtherDescription),
      balance: xmlNumber(detail.LiabilityUnpaidBalanceAmount),
      monthlyPayment: xmlNumber(detail.LiabilityMonthlyPaymentAmount),
      remainingTermMonths: xmlNumber(detail.LiabilityRemainingTermMonthsCount),
      isExcluded: xmlBoolean(detail.LiabilityExclusionIndicator),
      isBeingPaidOff: xmlBoolean(detail.LiabilityPayoffStatusIndicator),
      helocMaximumBalanceAmount: xmlNumber(detail.HELOCMaximumBalanceAmount),
      paymentIncludesTaxesInsurance: xmlBoolean(detail.LiabilityPaymentIncludesTaxesInsuranceIndicator),
      subjectLoanResubordination: xmlBoolean(detail.SubjectLoanResubordinationIndicator),
      mortgageType: xmlString(detail.MortgageType),
    };
  });
}

/** Support payments and the like, which the borrowers owe each month and no credit report shows. */
export function readExpenses(deal: Deal) {
  // An expense has no detail element in between; its values stand on the element itself, apart
  // from the exclusion.
  return xmlItems(deal.element.EXPENSES, "EXPENSE").map((expense) => ({
    sourcePath: deal.pathOf(expense),
    mismoKey: xmlString(expense.label),
    borrowerLabels: ownersOf(deal, "EXPENSE", expense),
    type: xmlString(expense.ExpenseType),
    typeOtherDescription: xmlString(expense.ExpenseTypeOtherDescription),
    monthlyPaymentAmount: xmlNumber(expense.ExpenseMonthlyPaymentAmount),
    remainingTermMonths: xmlNumber(expense.ExpenseRemainingTermMonthsCount),
    excluded: xmlBoolean(xmlExtension(expense, "EXPENSE_EXTENSION").ExpenseExclusionIndicator),
  }));
}
