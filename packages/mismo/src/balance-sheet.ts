import type { Deal } from "./deal";
import { parseLoanProperty } from "./property";
import { asXmlRecord, xmlBoolean, xmlExtension, xmlItems, xmlNumber, xmlPath, xmlString } from "./values";
import type { XmlRecord } from "./xml";

const assetElements = ({ element }: Deal) => xmlItems(element.ASSETS, "ASSET");

export function readAssets(deal: Deal) {
  return assetElements(deal)
    .filter((asset) => asset.OWNED_PROPERTY === undefined)
    .map((asset) => readAsset(deal, asset));
}

function readAsset(deal: Deal, asset: XmlRecord) {
  const detail = asXmlRecord(asset.ASSET_DETAIL);
  const extension = xmlExtension(detail, "ASSET_DETAIL_EXTENSION");
  const sourceLabel = xmlString(asset.label);
  return {
    sourceLabel,
    sourcePath: deal.pathOf(asset),
    borrowerLabels: deal.linked("ASSET_IsAssociatedWith_ROLE", sourceLabel),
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
  return {
    ...parseLoanProperty(owned.PROPERTY),
    sourceLabel: xmlString(asset.label),
    sourcePath: deal.pathOf(asset),
    isSubjectProperty: xmlBoolean(detail.OwnedPropertySubjectIndicator),
    disposition: xmlString(detail.OwnedPropertyDispositionStatusType),
    ownedPropertyLienUPBAmount: xmlNumber(detail.OwnedPropertyLienUPBAmount),
    // What the owner collects, which the property's estimated rents must not stand in for.
    grossRentalIncome: xmlNumber(detail.OwnedPropertyRentalIncomeGrossAmount),
    netRentalIncome: xmlNumber(detail.OwnedPropertyRentalIncomeNetAmount),
    monthlyExpenseAmount: xmlNumber(detail.OwnedPropertyMaintenanceExpenseAmount),
  };
}

export function readDebts(deal: Deal) {
  return xmlItems(deal.element.LIABILITIES, "LIABILITY").map((liability) => {
    const detail = asXmlRecord(liability.LIABILITY_DETAIL);
    const sourceLabel = xmlString(liability.label);
    return {
      sourceLabel,
      sourcePath: deal.pathOf(liability),
      borrowerLabels: deal.linked("LIABILITY_IsAssociatedWith_ROLE", sourceLabel),
      accountId: xmlString(detail.LiabilityAccountIdentifier),
      holderName: xmlString(xmlPath(liability, "LIABILITY_HOLDER", "NAME").FullName),
      type: xmlString(detail.LiabilityType),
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
