import { AMORTIZATION_TYPES, INCOME_TYPES } from "@velto/definitions/loan-definitions";
import { literals } from "convex-helpers/validators";
import { mismo, valuesOf } from "./mismo";

// Codes are stored exactly as they stand here, so that a value read from a loan file, chosen on a screen or accepted
// by the backend is one and the same text. Most are the industry standard's own. The order is the one screens offer.
//
// The property lists differ from those of the same names in the loan definitions, which follow another vocabulary. Lists that
// nothing reads yet belong to records that partners and later screens use.

// --- Credit report records ---
export const CREDIT_REPORT_TYPES = [
  "Error",
  "LoanQuality",
  "LoanQualityCompare",
  "Merge",
  "MergePlus",
  "MortgageOnly",
  "NonTraditional",
  "Other",
  "RiskScoresOnly",
  "RMCR",
  "RMCRForeign",
  "Status",
] as const;
export const vCreditReportType = literals(...CREDIT_REPORT_TYPES);

export const CREDIT_REQUEST_ACTION_TYPES = [
  "Submit",
  "ForceNew",
  "Other",
  "Reissue",
  "Retrieve",
  "SecondaryUseNotification",
  "StatusQuery",
  "Update",
  "Upgrade",
] as const;
export const vCreditRequestActionType = literals(...CREDIT_REQUEST_ACTION_TYPES);

export const CREDIT_LIABILITY_ACCOUNT_OWNERSHIP_TYPES = valuesOf(mismo.CreditLiabilityAccountOwnershipBase);
export const vCreditLiabilityAccountOwnershipType = mismo.CreditLiabilityAccountOwnershipBase;

export const CREDIT_LIABILITY_ACCOUNT_STATUS_TYPES = valuesOf(mismo.CreditLiabilityAccountStatusBase);
export const vCreditLiabilityAccountStatusType = mismo.CreditLiabilityAccountStatusBase;

export const CREDIT_LIABILITY_ACCOUNT_TYPES = [
  "CreditLine",
  "CreditCard",
  "Installment",
  "Mortgage",
  "Open",
  "Revolving",
  "Unknown",
] as const;
export const vCreditLiabilityAccountType = literals(...CREDIT_LIABILITY_ACCOUNT_TYPES);

export const CREDIT_LIABILITY_CURRENT_RATING_TYPES = valuesOf(mismo.CreditLiabilityCurrentRatingBase);
export const vCreditLiabilityCurrentRatingType = mismo.CreditLiabilityCurrentRatingBase;

export const MARITAL_STATUS_TYPES = valuesOf(mismo.MaritalStatusBase);
export const vMaritalStatus = mismo.MaritalStatusBase;

// --- Borrower ---
const BORROWER_TYPES = ["Borrower", "CoBorrower", "CoSigner", "TitleOnly", "NonTitleSpouse", "Other"] as const;
export const vBorrowerType = literals(...BORROWER_TYPES);

export const MILITARY_STATUSES = [
  "ActiveDuty",
  "ReserveNationalGuardNeverActivated",
  "Separated",
  "Veteran",
  "Other",
] as const;
export const vMilitaryStatus = literals(...MILITARY_STATUSES);

export const MILITARY_BRANCHES = valuesOf(mismo.MilitaryBranchBase);
export const vMilitaryBranch = mismo.MilitaryBranchBase;

export const CITIZEN_RESIDENCY_TYPES = valuesOf(mismo.CitizenshipResidencyBase);
export const vCitizenResidencyType = mismo.CitizenshipResidencyBase;

export const APPLICATION_TAKEN_METHOD_TYPES = valuesOf(mismo.ApplicationTakenMethodBase);
export const vApplicationTakenMethodType = mismo.ApplicationTakenMethodBase;

export const DOMESTIC_RELATIONSHIP_TYPES = valuesOf(mismo.DomesticRelationshipBase);
export const vDomesticRelationshipType = mismo.DomesticRelationshipBase;

export const HMDA_RACE_TYPES = valuesOf(mismo.HMDARaceBase);
export const vHmdaRaceType = mismo.HMDARaceBase;

export const HMDA_ETHNICITY_TYPES = valuesOf(mismo.HMDAEthnicityBase);
export const vHmdaEthnicityType = mismo.HMDAEthnicityBase;

export const HMDA_GENDER_TYPES = valuesOf(mismo.GenderBase);
export const vHmdaGenderType = mismo.GenderBase;

export const BANKRUPTCY_CHAPTER_TYPES = valuesOf(mismo.BankruptcyChapterBase);
export const vBankruptcyChapterType = mismo.BankruptcyChapterBase;

const LANGUAGES = [
  ["ASL", "ASL"],
  ["ARA", "Arabic"],
  ["CAM", "Cambodian"],
  ["CAN", "Cantonese"],
  ["CHI", "Chinese Mandarin"],
  ["CRE", "Creole"],
  ["CZE", "Czech"],
  ["ENG", "English"],
  ["FAR", "Farsi"],
  ["FRE", "French"],
  ["GER", "German"],
  ["HIN", "Hindi"],
  ["HMO", "Hmong"],
  ["IND", "Indonesian"],
  ["ITA", "Italian"],
  ["KOR", "Korean"],
  ["OTH", "Other"],
  ["POL", "Polish"],
  ["POR", "Portuguese"],
  ["RUS", "Russian"],
  ["SPA", "Spanish"],
  ["SWA", "Swahili"],
  ["TUR", "Turkish"],
  ["UKR", "Ukrainian"],
  ["VIE", "Vietnamese"],
] as const;
export const LANGUAGE_CODES = LANGUAGES.map(([code]) => code);
export const vLanguageCode = literals(...LANGUAGE_CODES);

// --- Assets and liabilities ---
export const ASSET_TYPES = valuesOf(mismo.AssetBase);
export const vAssetType = mismo.AssetBase;

export const LIABILITY_TYPES = valuesOf(mismo.LiabilityBase);
export const vLiabilityType = mismo.LiabilityBase;

export const HOUSING_EXPENSE_TYPES = valuesOf(mismo.HousingExpenseBase);
export const vHousingExpenseType = mismo.HousingExpenseBase;

export const CLOSING_ADJUSTMENT_ITEM_TYPES = [
  "FuelCosts",
  "Gift",
  "Grant",
  "LenderCredit",
  "Other",
  "ProceedsOfSubordinateLiens",
  "RebateCredit",
  "RelocationFunds",
  "RentFromSubjectProperty",
  "RepairCompletionEscrowHoldback",
  "Repairs",
  "SatisfactionOfSubordinateLien",
  "SellerCredit",
  "SellersEscrowAssumption",
  "SellersMortgageInsuranceAssumption",
  "SellersReserveAccountAssumption",
  "Services",
  "SubordinateFinancingProceeds",
  "SweatEquity",
  "TenantSecurityDeposit",
  "TitlePremiumAdjustment",
  "TradeEquity",
  "UnpaidUtilityEscrowHoldback",
] as const;
export const vClosingAdjustmentItemType = literals(...CLOSING_ADJUSTMENT_ITEM_TYPES);

export const PURCHASE_CREDIT_TYPES = [
  "BuydownFund",
  "CommitmentOriginationFee",
  "EarnestMoney",
  "EmployerAssistedHousing",
  "FederalAgencyFundingFeeRefund",
  "GiftOfEquity",
  "LeasePurchaseFund",
  "MIPremiumRefund",
  "Other",
  "RelocationFunds",
  "SweatEquity",
  "TradeEquity",
  "TradeEquityFromPropertySwap",
] as const;
export const vPurchaseCreditType = literals(...PURCHASE_CREDIT_TYPES);

// --- Property ---
export const PROPERTY_TYPES = [
  "SingleFamily",
  "Condo",
  "PUD",
  "Townhouse",
  "Manufactured",
  "Multi-Family",
  "Co-op",
] as const;
export const vPropertyType = literals(...PROPERTY_TYPES);

export const PROPERTY_USAGE_TYPES = ["PrimaryResidence", "Investment", "SecondHome", "Other"] as const;
export const vPropertyUsageType = literals(...PROPERTY_USAGE_TYPES);

export const ATTACHMENT_TYPES = valuesOf(mismo.AttachmentBase);
export const vAttachmentType = mismo.AttachmentBase;

export const CONSTRUCTION_METHOD_TYPES = [
  "Manufactured",
  "MobileHome",
  "Modular",
  "OnFrameModular",
  "SiteBuilt",
  "Other",
] as const;
export const vConstructionMethodType = literals(...CONSTRUCTION_METHOD_TYPES);

export const PROPERTY_ESTATE_TYPES = valuesOf(mismo.PropertyEstateBase);
export const vPropertyEstateType = mismo.PropertyEstateBase;

export const PROJECT_LEGAL_STRUCTURE_TYPES = [
  "Condominium",
  "Cooperative",
  "CommonInterestApartment",
  "Unknown",
] as const;
export const vProjectLegalStructureType = literals(...PROJECT_LEGAL_STRUCTURE_TYPES);

export const PROJECT_DESIGN_TYPES = [
  "GardenProject",
  "HighriseProject",
  "MidriseProject",
  "TownhouseRowhouse",
  "Other",
] as const;
export const vProjectDesignType = literals(...PROJECT_DESIGN_TYPES);

export const OWNED_PROPERTY_DISPOSITION_STATUS_TYPES = valuesOf(mismo.OwnedPropertyDispositionStatusBase);
export const vOwnedPropertyDispositionStatusType = mismo.OwnedPropertyDispositionStatusBase;

export const RESIDENCY_BASIS_TYPES = valuesOf(mismo.BorrowerResidencyBasisBase);
export const vResidencyBasisType = mismo.BorrowerResidencyBasisBase;

export const TITLE_MANNER_TYPES = [
  "CommunityProperty",
  "Individual",
  "JointTenants",
  "JointTenantsWithRightOfSurvivorship",
  "LeasedFee",
  "LifeEstate",
  "Other",
  "TenantsByTheEntirety",
  "TenantsInCommon",
  "Unassigned",
] as const;
export const vTitleMannerType = literals(...TITLE_MANNER_TYPES);

// --- Loan terms and income ---
export const vAmortizationType = literals(...AMORTIZATION_TYPES);
export const vIncomeType = literals(...INCOME_TYPES);

export const LIEN_PRIORITY_TYPES = valuesOf(mismo.LienPriorityBase);
export const vLienPriorityType = mismo.LienPriorityBase;

export const REFINANCE_PURPOSE_TYPES = valuesOf(mismo.RefinancePrimaryPurposeBase);
export const vRefinancePurposeType = mismo.RefinancePrimaryPurposeBase;

export const MISMO_LOAN_PURPOSE_TYPES = valuesOf(mismo.LoanPurposeBase);
export const vMismoLoanPurposeType = mismo.LoanPurposeBase;

export const MORTGAGE_TYPES = valuesOf(mismo.MortgageBase);
export const vMortgageType = mismo.MortgageBase;
