import { splitTitle } from "@velto/utils/title";

// The kinds of accounts and debts that the agencies' services know. They don't count an account of another one, and refuse
// a debt of another one.

export const ACCOUNT_KINDS = [
  "Bond",
  "BridgeLoanNotDeposited",
  "CashOnHand",
  "CertificateOfDepositTimeDeposit",
  "CheckingAccount",
  "GiftOfCash",
  "GiftOfPropertyEquity",
  "Grant",
  "IndividualDevelopmentAccount",
  "LifeInsurance",
  "MoneyMarketFund",
  "MutualFund",
  "Other",
  "PendingNetSaleProceedsFromRealEstateAssets",
  "ProceedsFromSaleOfNonRealEstateAsset",
  "ProceedsFromSecuredLoan",
  "ProceedsFromUnsecuredLoan",
  "RetirementFund",
  "SavingsAccount",
  "Stock",
  "StockOptions",
  "TrustAccount",
];
export const GIFTS = ["GiftOfCash", "GiftOfPropertyEquity", "Grant"];

export const DEBT_KINDS = [
  "CollectionsJudgmentsAndLiens",
  "HELOC",
  "Installment",
  "LeasePayment",
  "MortgageLoan",
  "Open30DayChargeAccount",
  "Other",
  "Revolving",
  "Taxes",
  "TaxLien",
];
/** Secured by a house. */
export const LIENS = ["HELOC", "MortgageLoan"];

const WIDER: Readonly<Record<string, string>> = {
  DeferredStudentLoan: "Installment",
  DelinquentTaxes: "Taxes",
  FirstPositionMortgageLien: "MortgageLoan",
  HomeownersAssociationLien: "CollectionsJudgmentsAndLiens",
  MonetaryJudgment: "CollectionsJudgmentsAndLiens",
  PersonalLoan: "Installment",
  SecondPositionMortgageLien: "MortgageLoan",
  ThirdPositionMortgageLien: "MortgageLoan",
  UnsecuredHomeImprovementLoanInstallment: "Installment",
  UnsecuredHomeImprovementLoanRevolving: "Revolving",
};

/** The service's own word for a kind; one that it doesn't have is described. */
export function agencyKind(kinds: readonly string[], type: string): { type: string; typeOtherDescription?: string } {
  const known = WIDER[type] ?? type;
  return kinds.includes(known) && known !== "Other"
    ? { type: known }
    : { type: "Other", typeOtherDescription: splitTitle(type) };
}

/** The kind that such a description stands for. */
export const describedKind = <Kind extends string>(
  kinds: readonly Kind[],
  { type, typeOtherDescription }: { type?: string | undefined; typeOtherDescription?: string | undefined },
): Kind | undefined =>
  kinds.find((kind) => (type === "Other" ? splitTitle(kind) === typeOtherDescription : kind === type)) ??
  kinds.find((kind) => kind === type);
