// The vocabularies of loan terms and products that pricing, the stored records and the screens share.
// Their order is the order in which a screen offers them.

export const OCCUPANCIES = ["primary", "secondary", "investment"] as const;

/**
 * Another vocabulary than `LOAN_PURPOSE_TYPES` below: "refiCashOut" here is "Cash-Out Refinance"
 * there. A value of one list has to be translated before it is compared with the other.
 */
export const LOAN_PURPOSES = ["refi", "purchase", "refiCashOut"] as const;

export const PROGRAM_PROVIDERS = ["conventional", "fha", "va", "usda", "nonQm", "other"] as const;

export const AMORTIZATION_TYPES = [
  "AdjustableRate",
  "Fixed",
  "GEM",
  "GPM",
  "GraduatedPaymentARM",
  "Other",
  "RateImprovementMortgage",
  "Step",
] as const;

export const ADJUSTMENT_RULE_TYPES = ["First", "Subsequent"] as const;

/**
 * "Biweekly" and "Semimonthly" are not synonyms: every two weeks makes 26 payments a year, twice a
 * month makes 24.
 */
export const PAYMENT_FREQUENCY_TYPES = [
  "Annual",
  "AtMaturity",
  "Biweekly",
  "Monthly",
  "Other",
  "Quarterly",
  "Semiannual",
  "Semimonthly",
  "Weekly",
] as const;

export const INTEREST_RATE_LIFETIME_ADJUSTMENT_CEILING_TYPES = [
  "AbsoluteRequiredCeiling",
  "FactorAddedToTheGreaterOfTheNetCommitmentYieldOrTheOriginalNoteRate",
  "FactorAddedToTheNetCommitmentYield",
  "FactorAddedToTheOriginalNoteRate",
  "NotApplicable",
  "Other",
] as const;

export const INTEREST_RATE_ADJUSTMENT_CALCULATION_METHOD_TYPES = [
  "AddFixedPercentageToCurrentInterestRate",
  "AddFixedPercentageToOriginalInterestRate",
  "AddImpliedMarginToValueOfFinancialIndex",
  "AddIndexChangeToOriginalInterestRate",
  "AddMarginToValueOfFinancialIndex",
  "Other",
  "Renegotiated",
] as const;

export const INTEREST_RATE_ROUNDING_TYPES = ["Down", "Nearest", "NoRounding", "Up"] as const;

export const INCOME_TYPES = [
  "AccessoryUnitIncome",
  "Alimony",
  "AutomobileAllowance",
  "Base",
  "BoarderIncome",
  "Bonus",
  "BorrowerEstimatedTotalMonthlyIncome",
  "CapitalGains",
  "ChildSupport",
  "Commissions",
  "ContractBasis",
  "DefinedContributionPlan",
  "Disability",
  "DividendsInterest",
  "EmploymentRelatedAccount",
  "FosterCare",
  "HousingAllowance",
  "HousingChoiceVoucherProgram",
  "MilitaryBasePay",
  "MilitaryClothesAllowance",
  "MilitaryCombatPay",
  "MilitaryFlightPay",
  "MilitaryHazardPay",
  "MilitaryOverseasPay",
  "MilitaryPropPay",
  "MilitaryQuartersAllowance",
  "MilitaryRationsAllowance",
  "MilitaryVariableHousingAllowance",
  "MiscellaneousIncome",
  "MortgageCreditCertificate",
  "MortgageDifferential",
  "NetRentalIncome",
  "NonBorrowerContribution",
  "NonBorrowerHouseholdIncome",
  "NotesReceivableInstallment",
  "Other",
  "Overtime",
  "Pension",
  "ProposedGrossRentForSubjectProperty",
  "PublicAssistance",
  "RealEstateOwnedGrossRentalIncome",
  "Royalties",
  "SelfEmploymentIncome",
  "SelfEmploymentLoss",
  "SeparateMaintenance",
  "SocialSecurity",
  "SubjectPropertyNetCashFlow",
  "TemporaryLeave",
  "TipIncome",
  "TrailingCoBorrowerIncome",
  "Trust",
  "Unemployment",
  "VABenefitsNonEducational",
  "WorkersCompensation",
] as const;

/**
 * The line between the two kinds with several units runs after four: a building with four is
 * "TwoToFourUnitProperty", one with five "MultifamilyMoreThanFourUnits".
 */
export const PROPERTY_TYPES = [
  "SingleFamily",
  "Condominium",
  "Townhouse",
  "Cooperative",
  "TwoToFourUnitProperty",
  "MultifamilyMoreThanFourUnits",
  "ManufacturedMobileHome",
  "CommercialNonResidential",
  "HomeAndBusinessCombined",
  "MixedUseResidential",
  "Farm",
  "Land",
] as const;

/**
 * "Investment" and "Investor" are separate values, so a test for one misses the other.
 * `OCCUPANCIES` spells its own values differently, with "primary" where this list has
 * "PrimaryResidence".
 */
export const PROPERTY_USAGE_TYPES = ["PrimaryResidence", "Investment", "SecondHome", "Other", "Investor"] as const;

export const UNIT_TYPES = [
  "Apartment",
  "Basement",
  "Building",
  "Condo",
  "Department",
  "Floor",
  "Front",
  "Hangar",
  "Key",
  "Lobby",
  "Lot",
  "Lower",
  "Office",
  "Penthouse",
  "Pier",
  "Rear",
  "Room",
  "Side",
  "Space",
  "Stop",
  "Suite",
  "Trailer",
  "Unit",
  "Upper",
] as const;

/**
 * Spaces and hyphens are part of these values, as in "NoCash-Out Refinance". They must be matched
 * exactly as written.
 */
export const LOAN_PURPOSE_TYPES = [
  "ConstructionToPermanent",
  "NoCash-Out Refinance",
  "Purchase",
  "ConstructionOnly",
  "Cash-Out Refinance",
  "Other",
] as const;

export const PRODUCT_PROGRAMS = [
  "standard",
  "homeReady",
  "homePossible",
  "refiNow",
  "refiPossible",
  "fhaStreamline",
  "fhaCreditQualifyingStreamline",
  "vaIrrrl",
  "vaCreditQualifyingIrrrl",
  "jumboSmart",
  "superJumbo",
  "jumbo",
  "mhAdvantage",
  "rezPoolPlus",
  "newrezExpress",
  "fha203h",
  "hud184",
  "medicalProfessional",
  "dscr",
  "homeEquity",
] as const;

export const LIEN_POSITIONS = ["first", "second"] as const;

export const RATE_TYPES = ["fixed", "arm"] as const;

export const DOCUMENTATION_TYPES = ["full", "bank12", "bank24", "pnl", "assetDepletion", "1099"] as const;

export const CREDIT_SCORE_MODELS = ["classicFico", "vantageScore4", "fico10T"] as const;
/**
 * Typed by the list above, so a model added there won't compile until it has a label here.
 */
export const CREDIT_SCORE_MODEL_LABELS: Record<(typeof CREDIT_SCORE_MODELS)[number], string> = {
  classicFico: "Classic FICO",
  vantageScore4: "VantageScore 4.0",
  fico10T: "FICO Score 10T",
};

/** Why a score was set by hand: nobody has ordered a report yet. */
export const SIMULATED_CREDIT = "Simulated Credit";

/**
 * Strings, because they are joined to a suffix: "30" and "FC" give "30FC". The order here is also
 * the order of the terms in `PRODUCT_CODE`.
 */
const PRODUCT_TERMS = ["30", "25", "20", "15"] as const;
/**
 * Some suffixes begin with another one, as "FFS" and "FFM" do with "FF". Compare whole codes,
 * since a test of the beginning alone would take "30FFS" for "30FF".
 */
const PRODUCT_SUFFIXES = ["FC", "FCA", "FCR", "FCM", "FF", "FFS", "FFM", "FV", "FVI", "FVM"] as const;
/**
 * Four terms with ten suffixes make 40 codes, and the three fixed names bring them to 43. A new
 * term or suffix reaches both this type and `PRODUCT_CODE` by itself. A new fixed name must be
 * written in both: the compiler refuses one that only the list has, but not one that the list
 * lacks.
 */
type ProductCode =
  | "DSCR"
  | "NON_QM_FULL_DOC"
  | "NON_QM_BANK_STATEMENT"
  | `${(typeof PRODUCT_TERMS)[number]}${(typeof PRODUCT_SUFFIXES)[number]}`;

/** Investor cash-flow and non-QM products, then every suffix for each term in years. */
export const PRODUCT_CODE: readonly ProductCode[] = [
  "DSCR",
  "NON_QM_FULL_DOC",
  "NON_QM_BANK_STATEMENT",
  ...PRODUCT_TERMS.flatMap((years) => PRODUCT_SUFFIXES.map((suffix) => `${years}${suffix}` as const)),
];
