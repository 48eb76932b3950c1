/*
 * Gathers the terms of a loan into one flat record. readLoanSetup opens the containers of the LOAN
 * element, leaves the larger ones to readers of their own and works out a few values itself: the
 * amount, the term in months and the purpose. The tables below turn the file's words into those of
 * the program, and the original purpose is kept next to the translated one. The property is parsed
 * beforehand, as occupancy and purchase price come from it and not from the loan.
 */
import { readHousingExpenses } from "./borrowers";
import type { parseLoanProperty } from "./property";
import {
  asXmlArray,
  asXmlRecord,
  factsOf,
  mapped,
  whenNonEmpty,
  whenPresent,
  xmlBoolean,
  xmlDate,
  xmlExtension,
  xmlItems,
  xmlNumber,
  xmlPath,
  xmlString,
} from "./values";
import type { XmlRecord, XmlValue } from "./xml";

/**
 * The keys are the usage types of the property. An investment is called "Investor" here, but
 * "Investment" in the table for a borrower's former home, so the two tables can't be merged.
 */
const OCCUPANCIES = { PrimaryResidence: "primary", SecondHome: "secondary", Investor: "investment" } as const;
/**
 * "Other" is a provider in its own right here and differs from a loan that states no mortgage
 * type.
 */
const PROVIDERS = {
  Conventional: "conventional",
  FHA: "fha",
  VA: "va",
  USDARuralDevelopment: "usda",
  Other: "other",
} as const;
/**
 * Limited and no cash-out both count as a plain "refi"; the difference can't be told from the
 * result any more.
 */
const REFINANCES = { CashOut: "refiCashOut", LimitedCashOut: "refi", NoCashOut: "refi" } as const;
/**
 * The factors by which months multiplies a count. A unit that is missing here makes the whole
 * period undefined.
 */
const MONTHS_IN = { Month: 1, Year: 12 } as const;

/** The terms of the loan that the application is about. */
export function readLoanSetup(loan: XmlRecord, property: ReturnType<typeof parseLoanProperty> | undefined) {
  const terms = asXmlRecord(loan.TERMS_OF_LOAN);
  const amortization = xmlPath(loan, "AMORTIZATION", "AMORTIZATION_RULE");
  // Worked out ahead of the record because it is used twice: as a field of its own, and as the
  // term where the file gives no usable maturity. An amortization of 30 years without a maturity
  // gives 360 for both; with a maturity of 7 years, termInMonths is 84 and the amortization stays
  // 360.
  const amortizationTermInMonths = months(amortization, "LoanAmortizationPeriod");
  const investor = asXmlRecord(loan.INVESTOR_LOAN_INFORMATION);
  const product = xmlPath(loan, "LOAN_PRODUCT", "LOAN_PRODUCT_DETAIL");
  const qualification = asXmlRecord(loan.QUALIFICATION);
  const hmda = xmlPath(loan, "HMDA_LOAN", "HMDA_LOAN_DETAIL");
  const refinance = asXmlRecord(loan.REFINANCE);
  const closing = xmlPath(loan, "CLOSING_INFORMATION", "CLOSING_INFORMATION_DETAIL");
  // The two spreads come first, so a field below replaces one of the same name. The loan amount
  // falls back with "||" and not "??", because a base amount of 0 counts as not stated as well;
  // the note amount less the financed fee is taken then. With "??" such a loan would keep the
  // amount 0. Without a property, occupancy and purchasePrice have no source and stay undefined.
  return {
    ...readDetail(asXmlRecord(loan.LOAN_DETAIL)),
    ...readAdjustment(asXmlRecord(loan.ADJUSTMENT)),
    affordableLending: whenPresent(loan.AFFORDABLE_LENDING, (lending) => ({
      communityLendingProductType: xmlString(lending.CommunityLendingProductType),
      communitySecondsRepaymentType: xmlString(lending.CommunitySecondsRepaymentType),
    })),
    amortizationTermInMonths,
    amortizationType: xmlString(amortization.AmortizationType),
    buydown: whenPresent(loan.BUYDOWN, readBuydown),
    cashFromBorrowerAtClosingAmount: xmlNumber(closing.CashFromBorrowerAtClosingAmount),
    cashToBorrowerAtClosingAmount: xmlNumber(closing.CashToBorrowerAtClosingAmount),
    estimatedClosingDate: xmlDate(closing.LoanEstimatedClosingDate),
    construction: whenPresent(loan.CONSTRUCTION, (construction) => ({
      loanType: xmlString(construction.ConstructionLoanType),
      closingType: xmlString(construction.ConstructionToPermanentClosingType),
      improvementCostsAmount: xmlNumber(construction.ConstructionImprovementCostsAmount),
      landOriginalCostAmount: xmlNumber(construction.LandOriginalCostAmount),
    })),
    disclosedIndexRatePercent: xmlNumber(terms.DisclosedIndexRatePercent),
    discountPointsTotalAmount: xmlNumber(product.DiscountPointsTotalAmount),
    escrowedItems: whenPresent(loan.ESCROW, (escrow) =>
      factsOf(xmlItems(escrow.ESCROW_ITEMS, "ESCROW_ITEM"), (item) =>
        xmlString(asXmlRecord(item.ESCROW_ITEM_DETAIL).EscrowItemType),
      ),
    ),
    governmentLoan: whenPresent(loan.GOVERNMENT_LOAN, readGovernmentLoan),
    hmdaHoepaLoanStatus: xmlBoolean(hmda.HMDA_HOEPALoanStatusIndicator),
    hmdaRateSpreadPercent: xmlNumber(hmda.HMDARateSpreadPercent),
    housingExpenses: whenPresent(loan.HOUSING_EXPENSES, readHousingExpenses),
    interestOnlyTermInMonths: xmlNumber(asXmlRecord(loan.INTEREST_ONLY).InterestOnlyTermMonthsCount),
    interestRate: xmlNumber(terms.NoteRatePercent),
    investorProductPlanIdentifier: xmlString(investor.InvestorProductPlanIdentifier),
    lienPriorityType: xmlString(terms.LienPriorityType),
    loanAmount: xmlNumber(terms.BaseLoanAmount) || amountWithoutFee(loan),
    loanIdentifiers: whenPresent(loan.LOAN_IDENTIFIERS, (identifiers) =>
      xmlItems(identifiers, "LOAN_IDENTIFIER").map((identifier) => ({
        type: xmlString(identifier.LoanIdentifierType),
        value: xmlString(identifier.LoanIdentifier),
      })),
    ),
    loanPurposeType: xmlString(terms.LoanPurposeType),
    loanProgramIdentifiers: whenPresent(loan.LOAN_PROGRAMS, (programs) =>
      factsOf(xmlItems(programs, "LOAN_PROGRAM"), (program) => xmlString(program.LoanProgramIdentifier)),
    ),
    noteAmount: xmlNumber(terms.NoteAmount),
    occupancy: mapped(property?.usageType, OCCUPANCIES),
    paymentRule: whenNonEmpty(asXmlRecord(loan.PAYMENT).PAYMENT_RULE, (rule) => ({
      scheduledFirstPaymentDate: xmlDate(rule.ScheduledFirstPaymentDate),
      paymentFrequencyType: xmlString(rule.PaymentFrequencyType),
      paymentFrequencyTypeOtherDescription: xmlString(rule.PaymentFrequencyTypeOtherDescription),
    })),
    positiveRentalHistory: xmlBoolean(
      xmlExtension(qualification, "QUALIFICATION_EXTENSION").PositiveRentalHistoryIndicator,
    ),
    programProvider: mapped(xmlString(terms.MortgageType), PROVIDERS),
    projectedReservesAmount: xmlNumber(qualification.ProjectedReservesAmount),
    purchasePrice: property?.purchasePrice,
    qualifyingRatePercent: xmlNumber(qualification.QualifyingRatePercent),
    refiOrPurchase: purposeOf(xmlString(terms.LoanPurposeType), refinance),
    refinanceProgramIdentifier: xmlString(product.RefinanceProgramIdentifier),
    refinanceReason: xmlString(refinance.RefinancePrimaryPurposeType),
    // The totals that the system behind the file has worked out.
    statedMonthlyDebtsAmount: xmlNumber(qualification.TotalLiabilitiesMonthlyPaymentAmount),
    statedMonthlyIncomeAmount: xmlNumber(qualification.TotalMonthlyIncomeAmount),
    termInMonths: months(xmlPath(loan, "MATURITY", "MATURITY_RULE"), "LoanMaturityPeriod") ?? amortizationTermInMonths,
    urla: whenNonEmpty(urlaOf(loan), readUrla),
  };
}

/** Some systems state only what the note says, which holds the financed fee as well. */
function amountWithoutFee(loan: XmlRecord): number | undefined {
  const note = xmlNumber(asXmlRecord(loan.TERMS_OF_LOAN).NoteAmount);
  // The fee stands in the URLA data and not among the terms, so it is fetched from there directly.
  // It is the financed part, not the total fee, as just the financed part is included in the note.
  const fee = xmlNumber(asXmlRecord(asXmlRecord(urlaOf(loan)).URLA_DETAIL).MIAndFundingFeeFinancedAmount);
  // A note of 305,250 with a financed fee of 5,250 gives 300,000. A missing fee counts as 0, which
  // leaves the note amount as it is, but without a note there is nothing to start from. The
  // rounding to cents removes the remainders of binary fractions: 0.3 - 0.1 would otherwise be
  // 0.19999999999999998 instead of 0.2.
  return note === undefined ? undefined : Math.round((note - (fee ?? 0)) * 100) / 100;
}

function readDetail(detail: XmlRecord) {
  // Several of these flags just say that a feature exists, such as interestOnly, temporaryBuydown
  // and constructionLoan. Their terms come from other elements of the loan and aren't compared
  // with the flags, so one can be there without the other. The fixed period is already counted in
  // months and needs no conversion.
  return {
    applicationReceivedDate: xmlDate(detail.ApplicationReceivedDate),
    armFixedPeriodMonths: xmlNumber(detail.InitialFixedPeriodEffectiveMonthsCount),
    belowMarketSubordinateFinancing: xmlBoolean(detail.BelowMarketSubordinateFinancingIndicator),
    constructionLoan: xmlBoolean(detail.ConstructionLoanIndicator),
    conversionOfContractForDeed: xmlBoolean(detail.ConversionOfContractForDeedIndicator),
    energyImprovementAmount: xmlNumber(xmlExtension(detail, "LOAN_DETAIL_EXTENSION").EnergyImprovementAmount),
    energyRelatedImprovements: xmlBoolean(detail.EnergyRelatedImprovementsIndicator),
    hasEscrow: xmlBoolean(detail.EscrowIndicator),
    hasBalloon: xmlBoolean(detail.BalloonIndicator),
    hasPrepaymentPenalty: xmlBoolean(detail.PrepaymentPenaltyIndicator),
    interestOnly: xmlBoolean(detail.InterestOnlyIndicator),
    negativeAmortization: xmlBoolean(detail.NegativeAmortizationIndicator),
    renovationLoan: xmlBoolean(detail.RenovationLoanIndicator),
    temporaryBuydown: xmlBoolean(detail.BuydownTemporarySubsidyFundingIndicator),
    totalMortgagedPropertiesCount: xmlNumber(detail.TotalMortgagedPropertiesCount),
    totalSubordinateFinancingAmount: xmlNumber(detail.TotalSubordinateFinancingAmount),
  };
}

function readAdjustment(adjustment: XmlRecord) {
  const change = xmlPath(adjustment, "RATE_OR_PAYMENT_CHANGE_OCCURRENCES", "RATE_OR_PAYMENT_CHANGE_OCCURRENCE");
  const rate = asXmlRecord(adjustment.INTEREST_RATE_ADJUSTMENT);
  // The index rules are lifted out to the top level, although they lie in the same element as the
  // limits on the rate. The limits over the lifetime are one record, while those per change are a
  // list, in which adjustmentRuleType tells the rules apart.
  return {
    adjustmentChangeIndexRatePercent: xmlNumber(change.AdjustmentChangeIndexRatePercent),
    armIndexRules: whenPresent(rate.INDEX_RULES, (rules) =>
      xmlItems(rules, "INDEX_RULE").map((rule) => ({
        sourceType: xmlString(rule.IndexSourceType),
        sourceTypeOtherDescription: xmlString(rule.IndexSourceTypeOtherDescription),
      })),
    ),
    interestRateAdjustment: whenNonEmpty(adjustment.INTEREST_RATE_ADJUSTMENT, (rules) => ({
      interestRateLifetimeAdjustmentRule: whenPresent(rules.INTEREST_RATE_LIFETIME_ADJUSTMENT_RULE, (rule) => ({
        ceilingRatePercent: xmlNumber(rule.CeilingRatePercent),
        floorRatePercent: xmlNumber(rule.FloorRatePercent),
        maximumIncreaseRatePercent: xmlNumber(rule.MaximumIncreaseRatePercent),
        maximumDecreaseRatePercent: xmlNumber(rule.MaximumDecreaseRatePercent),
        firstRateChangeMonthsCount: xmlNumber(rule.FirstRateChangeMonthsCount),
        marginRatePercent: xmlNumber(rule.MarginRatePercent),
      })),
      interestRatePerChangeAdjustmentRules: whenPresent(rules.INTEREST_RATE_PER_CHANGE_ADJUSTMENT_RULES, (perChange) =>
        xmlItems(perChange, "INTEREST_RATE_PER_CHANGE_ADJUSTMENT_RULE").map((rule) => ({
          adjustmentRuleType: xmlString(rule.AdjustmentRuleType),
          perChangeMaximumIncreaseRatePercent: xmlNumber(rule.PerChangeMaximumIncreaseRatePercent),
          perChangeMaximumDecreaseRatePercent: xmlNumber(rule.PerChangeMaximumDecreaseRatePercent),
          perChangeRateAdjustmentFrequencyMonthsCount: xmlNumber(rule.PerChangeRateAdjustmentFrequencyMonthsCount),
        })),
      ),
    })),
  };
}

function readBuydown(buydown: XmlRecord) {
  const rule = asXmlRecord(buydown.BUYDOWN_RULE);
  const occurrence = xmlPath(buydown, "BUYDOWN_OCCURRENCES", "BUYDOWN_OCCURRENCE");
  // The facts of a buydown lie in three places next to each other: the rule, an occurrence and the
  // funds. The funds can have several sources, so their types are a list.
  return {
    durationMonths: xmlNumber(rule.BuydownDurationMonthsCount),
    increaseRatePercent: xmlNumber(rule.BuydownIncreaseRatePercent),
    initialEffectiveInterestRatePercent: xmlNumber(occurrence.BuydownInitialEffectiveInterestRatePercent),
    fundsSourceTypes: whenPresent(buydown.BUYDOWN_FUNDS, (funds) =>
      factsOf(xmlItems(funds, "BUYDOWN_FUND"), (fund) =>
        xmlString(asXmlRecord(fund.BUYDOWN_FUND_DETAIL).FundsSourceType),
      ),
    ),
  };
}

function readGovernmentLoan(loan: XmlRecord) {
  // The fields for FHA and VA loans stand side by side and are read without a look at the mortgage
  // type. A caller that needs to know which of them apply has programProvider for that.
  return {
    fhaLenderIdentifier: xmlString(loan.FHALoanLenderIdentifier),
    fhaSponsorIdentifier: xmlString(loan.FHALoanSponsorIdentifier),
    refinanceType: xmlString(loan.GovernmentRefinanceType),
    sectionOfActType: xmlString(loan.SectionOfActType),
    fhaMiPremiumRefundAmount: xmlNumber(loan.FHA_MIPremiumRefundAmount),
    mortgageCreditCertificateAmount: xmlNumber(loan.GovernmentMortgageCreditCertificateAmount),
    vaEntitlementAmount: xmlNumber(loan.VAEntitlementAmount),
    vaResidualIncomeAmount: xmlNumber(loan.VAResidualIncomeAmount),
    vaBorrowerCoBorrowerMarried: xmlBoolean(loan.VABorrowerCoBorrowerMarriedIndicator),
  };
}

/**
 * "Refinance" with "CashOut" gives "refiCashOut", and with "NoCashOut" it gives "refi". A
 * refinance whose cash-out type is missing gives undefined and isn't taken for a plain one.
 */
function purposeOf(
  purpose: string | undefined,
  refinance: XmlRecord,
): "purchase" | (typeof REFINANCES)[keyof typeof REFINANCES] | undefined {
  if (purpose === "Purchase") return "purchase";
  // Other purposes have no counterpart here; the file's own word is still found in
  // loanPurposeType.
  if (purpose !== "Refinance") return undefined;
  return mapped(xmlString(refinance.RefinanceCashOutDeterminationType), REFINANCES);
}

/**
 * The name of the period is completed to two fields: "LoanMaturityPeriod" reads
 * LoanMaturityPeriodCount and LoanMaturityPeriodType. A count of 30 with "Year" gives 30 * 12 =
 * 360, and 360 with "Month" stays 360.
 */
function months(rule: XmlRecord, period: string): number | undefined {
  const count = xmlNumber(rule[`${period}Count`]);
  const unit = mapped(xmlString(rule[`${period}Type`]), MONTHS_IN);
  // A count without a known unit could mean months or years, so it isn't used. For the maturity,
  // undefined is also what lets the amortization term step in; a count of 0 is a result and
  // doesn't.
  return count === undefined || unit === undefined ? undefined : count * unit;
}

function urlaOf(loan: XmlRecord): XmlValue | undefined {
  // A loan can have a data set for each of several documents, and not all of them hold a URLA. The
  // first that does is taken, wherever it stands in the list.
  const sets = asXmlArray(asXmlRecord(loan.DOCUMENT_SPECIFIC_DATA_SETS).DOCUMENT_SPECIFIC_DATA_SET);
  // The element is returned unread because it has two users: readUrla takes its fields, and
  // amountWithoutFee needs just the financed fee.
  return factsOf(sets, (set) => asXmlRecord(set).URLA)[0];
}

function readUrla(urla: XmlRecord) {
  const detail = asXmlRecord(urla.URLA_DETAIL);
  // The financed fee and the total fee are kept apart, since the borrower may pay a part of it in
  // cash. The seller credits stand with the totals, in an extension of URLA_TOTAL, and not in the
  // detail like the rest.
  return {
    alterationsImprovementsAndRepairsAmount: xmlNumber(detail.AlterationsImprovementsAndRepairsAmount),
    estimatedClosingCostsAmount: xmlNumber(detail.EstimatedClosingCostsAmount),
    miAndFundingFeeFinancedAmount: xmlNumber(detail.MIAndFundingFeeFinancedAmount),
    miAndFundingFeeTotalAmount: xmlNumber(detail.MIAndFundingFeeTotalAmount),
    prepaidItemsEstimatedAmount: xmlNumber(detail.PrepaidItemsEstimatedAmount),
    refinanceImprovementCostsAmount: xmlNumber(detail.RefinanceImprovementCostsAmount),
    refinanceIncludingDebtsToBePaidOffAmount: xmlNumber(detail.RefinanceIncludingDebtsToBePaidOffAmount),
    applicationSignedByLoanOriginatorDate: xmlDate(detail.ApplicationSignedByLoanOriginatorDate),
    totalSellerCreditsAmount: xmlNumber(
      xmlExtension(urla.URLA_TOTAL, "URLA_TOTAL_EXTENSION").URLATotalSellerCreditsAmount,
    ),
  };
}
