import { normalizeZipCode } from "@velto/utils/zip-code";
import { JOINT_CREDIT, LIEN } from "./deal";
import type { Mismo34Loan } from "./mismo-34-loan";
import { type XmlTree, writeXml } from "./write-xml";

/** The known facts of a loan, in the form in which `parseMismo34Loan` gives them. */
export type LoanFile = Some<Mismo34Loan> & {
  /** The number under which the service can have the credit report issued again. */
  creditReports?: { identifier: string; borrowerLabels: string[] }[];
  /** The officer who takes the application, and the company with its number at the NMLS. */
  loanOfficer?: { fullName: string; email: string; company: string; nmlsNumber?: string | undefined } | undefined;
};
type Some<Fact> = Fact extends readonly (infer Item)[]
  ? Some<Item>[]
  : Fact extends object
    ? { [Name in keyof Fact]?: Some<Fact[Name]> }
    : Fact;
type Part<Name extends keyof LoanFile> = NonNullable<LoanFile[Name]>;
type One<Name extends keyof LoanFile> = Part<Name> extends readonly (infer Item)[] ? Item : never;
type Borrower = One<"borrowers">;

const money = (dollars: number | undefined) => dollars?.toFixed(2);
const number = (value: number | undefined) => (value === undefined ? undefined : String(Number(value.toFixed(6))));
const flag = (answer: boolean | undefined) => (answer === undefined ? undefined : String(answer));
const yesNo = (answer: boolean | undefined) => (answer === undefined ? undefined : answer ? "Yes" : "No");
const capital = (word: string | undefined) => word && word[0]!.toUpperCase() + word.slice(1);

/** The standard asks for a description of every kind that it doesn't know. */
const kind = (name: string, type: string | undefined, description?: string): Record<string, XmlTree> => ({
  [name]: type,
  [`${name}OtherDescription`]: type === "Other" ? description || type : undefined,
});

/** Additions of the agencies stand in an extension element, under their own prefix. */
function added(name: string, content: Record<string, XmlTree>): XmlTree {
  const own = Object.entries(content).map(([key, value]) => [`ULAD:${key}`, value]);
  return { OTHER: { [`ULAD:${name}`]: Object.fromEntries(own) } };
}

const USAGES: Readonly<Record<string, string>> = { Investor: "Investment" };
const PRIOR_USAGES = { PR: "PrimaryResidence", SH: "SecondHome", SR: "SecondHome", IP: "Investment" } as const;
const PRIOR_TITLES = { S: "Sole", SP: "JointWithSpouse", O: "JointWithOtherThanSpouse" } as const;
const PROVIDERS = {
  conventional: "Conventional",
  fha: "FHA",
  va: "VA",
  usda: "USDARuralDevelopment",
  other: "Other",
} as const;
const CASH_OUT = { refi: "NoCashOut", refiCashOut: "CashOut", purchase: undefined } as const;

interface Address {
  streetAddress?: string | undefined;
  unitNumber?: string | undefined;
  city?: string | undefined;
  state?: string | undefined;
  zip?: string | undefined;
  county?: string | undefined;
  countryCode?: string | undefined;
}

const address = (
  { streetAddress, unitNumber, city, state, zip, county, countryCode }: Address,
  type?: string,
): XmlTree => ({
  AddressLineText: streetAddress,
  AddressType: type,
  AddressUnitIdentifier: unitNumber,
  CityName: city,
  CountryCode: countryCode,
  CountyName: county,
  PostalCode: zip && normalizeZipCode(zip),
  StateCode: state?.toUpperCase(),
});

function property(home: Part<"subjectProperty">): Record<string, XmlTree> {
  return {
    ADDRESS: address(home),
    PROJECT: { PROJECT_DETAIL: { ProjectLegalStructureType: home.projectLegalStructureType } },
    PROPERTY_DETAIL: {
      AttachmentType: home.attachmentType,
      ConstructionMethodType: home.constructionMethodType,
      FinancedUnitCount: number(home.numberOfUnits),
      PropertyAcquiredDate: home.acquisitionDate,
      PropertyEstateType: home.propertyEstateType,
      PropertyEstimatedValueAmount: money(home.estimatedValue),
      PropertyStructureBuiltYear: home.yearBuilt,
      PropertyUsageType: home.usageType && (USAGES[home.usageType] ?? home.usageType),
      PUDIndicator: flag(home.isPud),
      RentalEstimatedGrossMonthlyRentAmount: money(home.grossRentalIncome),
      RentalEstimatedNetMonthlyRentAmount: money(home.netRentalIncome),
    },
    SALES_CONTRACTS: { SALES_CONTRACT: { SALES_CONTRACT_DETAIL: { SalesContractAmount: money(home.purchasePrice) } } },
  };
}

function party(borrower: Borrower): XmlTree {
  const { contact = {}, mailingAddresses = [], sourceLabel } = borrower;
  // Digits alone: members write phone numbers in many ways.
  const phone = (role: "Mobile" | "Home" | "Work", text = ""): XmlTree => {
    const number = text.replace(/^\+1|\D/g, "");
    return (
      number && {
        CONTACT_POINT_DETAIL: { ContactPointRoleType: role },
        CONTACT_POINT_TELEPHONE: { ContactPointTelephoneValue: number },
      }
    );
  };
  const { mobile, home, work } = contact.phones ?? {};
  const taxNumber = (type: string, value: string | undefined): XmlTree =>
    value && { TaxpayerIdentifierType: type, TaxpayerIdentifierValue: value };
  return {
    ADDRESSES: { ADDRESS: mailingAddresses.map((mailing) => address(mailing, "Mailing")) },
    INDIVIDUAL: {
      CONTACT_POINTS: {
        CONTACT_POINT: [
          phone("Mobile", mobile),
          phone("Home", home),
          phone("Work", work),
          contact.email && { CONTACT_POINT_EMAIL: { ContactPointEmailValue: contact.email } },
        ],
      },
      NAME: {
        FirstName: contact.firstName,
        LastName: contact.lastName,
        MiddleName: contact.middleName,
        SuffixName: contact.suffix,
      },
    },
    ROLES: {
      ROLE: {
        "@xlink:label": sourceLabel,
        BORROWER: borrowerRole(borrower),
        ROLE_DETAIL: { PartyRoleType: "Borrower" },
      },
    },
    TAXPAYER_IDENTIFIERS: {
      TAXPAYER_IDENTIFIER: [
        taxNumber("SocialSecurityNumber", contact.ssn),
        taxNumber("IndividualTaxpayerIdentificationNumber", contact.itin),
      ],
    },
  };
}

function borrowerRole(borrower: Borrower): XmlTree {
  const { bankruptcyChapters = [], dependentsAges = [], employers = [], incomes = [], residences = [] } = borrower;
  return {
    BANKRUPTCIES: {
      BANKRUPTCY: bankruptcyChapters.map((chapter) => ({ BANKRUPTCY_DETAIL: { BankruptcyChapterType: chapter } })),
    },
    BORROWER_DETAIL: {
      BorrowerBirthDate: borrower.contact?.dateOfBirth,
      DependentCount: number(borrower.dependentsCount),
      MaritalStatusType: capital(borrower.maritalStatus),
    },
    CURRENT_INCOME: {
      CURRENT_INCOME_ITEMS: {
        CURRENT_INCOME_ITEM: incomes.map((income) => ({
          "@xlink:label": income.sourceLabel,
          CURRENT_INCOME_ITEM_DETAIL: {
            CurrentIncomeMonthlyTotalAmount: money(income.monthlyTotalAmount),
            EmploymentIncomeIndicator: flag(income.employmentIncomeIndicator),
            ...kind("IncomeType", income.incomeType, income.incomeTypeOtherDescription),
          },
        })),
      },
    },
    DECLARATION: { DECLARATION_DETAIL: declarations(borrower) },
    DEPENDENTS: { DEPENDENT: dependentsAges.map((age) => ({ DependentAgeYearsCount: number(age) })) },
    EMPLOYERS: {
      EMPLOYER: employers.map((employer) => ({
        "@xlink:label": employer.sourceLabel,
        EMPLOYMENT: {
          EmploymentBorrowerSelfEmployedIndicator: flag(employer.isSelfEmployment),
          EmploymentClassificationType: employer.classification,
          EmploymentEndDate: employer.endDate,
          EmploymentMonthlyIncomeAmount: money(employer.monthlyIncomeAmount),
          EmploymentPositionDescription: employer.positionDescription,
          EmploymentStartDate: employer.startDate,
          EmploymentStatusType: employer.status,
          OwnershipInterestType: employer.ownershipInterestType,
          SpecialBorrowerEmployerRelationshipIndicator: flag(employer.isSpecialRelationship),
          EXTENSION: added("EMPLOYMENT_EXTENSION", {
            ForeignIncomeIndicator: flag(employer.isForeignIncome),
            SeasonalIncomeIndicator: flag(employer.isSeasonalIncome),
          }),
        },
        LEGAL_ENTITY: { LEGAL_ENTITY_DETAIL: { FullName: employer.fullName } },
      })),
    },
    GOVERNMENT_MONITORING: monitoring(borrower),
    MILITARY_SERVICES: {
      MILITARY_SERVICE: (borrower.militaryServices ?? []).map((service) => ({
        MilitaryBranchType: service.branch,
        MilitaryServiceExpectedCompletionDate: service.expectedCompletionDate,
        MilitaryStatusType: service.status,
      })),
    },
    RESIDENCES: {
      RESIDENCE: residences.map((residence) => ({
        ADDRESS: address(residence),
        LANDLORD: { LANDLORD_DETAIL: { MonthlyRentAmount: money(residence.monthlyExpenseAmount) } },
        RESIDENCE_DETAIL: {
          BorrowerResidencyBasisType: residence.residencyBasisType,
          BorrowerResidencyDurationMonthsCount: number(residence.residencyDurationMonths),
          BorrowerResidencyType: residence.residencyType,
        },
      })),
    },
  };
}

function declarations(borrower: Borrower): XmlTree {
  const { homeownerPastThreeYearsPropertyType: usage, homeownerPastThreeYearsTitleHeld: title } = borrower;
  return {
    BankruptcyIndicator: flag(borrower.bankruptcyIndicator),
    BorrowerFirstTimeHomebuyerIndicator: flag(borrower.firstTimeHomebuyer),
    CitizenshipResidencyType: borrower.citizenshipResidencyType,
    HomeownerPastThreeYearsType: yesNo(borrower.homeownerPastThreeYears),
    IntentToOccupyType: yesNo(borrower.intentToOccupy),
    OutstandingJudgmentsIndicator: flag(borrower.outstandingJudgements),
    PartyToLawsuitIndicator: flag(borrower.partyToLawsuit),
    PresentlyDelinquentIndicator: flag(borrower.presentlyDelinquent),
    PriorPropertyDeedInLieuConveyedIndicator: flag(borrower.priorPropertyDeedInLieuConveyed),
    PriorPropertyForeclosureCompletedIndicator: flag(borrower.priorPropertyForeclosureCompleted),
    PriorPropertyShortSaleCompletedIndicator: flag(borrower.priorPropertyShortSaleCompleted),
    PriorPropertyTitleType: title && PRIOR_TITLES[title],
    PriorPropertyUsageType: usage && PRIOR_USAGES[usage],
    PropertyProposedCleanEnergyLienIndicator: flag(borrower.propertyProposedCleanEnergyLien),
    UndisclosedBorrowedFundsAmount: money(borrower.undisclosedBorrowedFundsAmount),
    UndisclosedBorrowedFundsIndicator: flag(borrower.undisclosedBorrowedFunds),
    UndisclosedComakerOfNoteIndicator: flag(borrower.undisclosedComakerOfNote),
    UndisclosedCreditApplicationIndicator: flag(borrower.undisclosedCreditApplication),
    UndisclosedMortgageApplicationIndicator: flag(borrower.undisclosedMortgageApplication),
    EXTENSION: added("DECLARATION_DETAIL_EXTENSION", {
      SpecialBorrowerSellerRelationshipIndicator: flag(borrower.specialBorrowerSellerRelationship),
    }),
  };
}

function monitoring(borrower: Borrower): XmlTree {
  const { hmdaEthnicity = [], hmdaEthnicityOrigins = [], hmdaRace = [], hmdaRaceDesignations = [] } = borrower;
  const gender = borrower.hmdaGenderBothSelected ? "ApplicantSelectedBothMaleAndFemale" : borrower.hmdaGender;
  return {
    GOVERNMENT_MONITORING_DETAIL: {
      HMDAEthnicityCollectedBasedOnVisualObservationOrSurnameIndicator: flag(
        borrower.hmdaEthnicityCollectedByObservation,
      ),
      HMDAEthnicityRefusalIndicator: flag(borrower.refusedEthnicity),
      HMDAGenderCollectedBasedOnVisualObservationOrNameIndicator: flag(borrower.hmdaGenderCollectedByObservation),
      HMDAGenderRefusalIndicator: flag(borrower.refusedGender),
      HMDARaceCollectedBasedOnVisualObservationOrSurnameIndicator: flag(borrower.hmdaRaceCollectedByObservation),
      HMDARaceRefusalIndicator: flag(borrower.refusedRace),
      EXTENSION: added("GOVERNMENT_MONITORING_DETAIL_EXTENSION", {
        ApplicationTakenMethodType: borrower.applicationTakenMethod,
        HMDAGenderType: gender,
      }),
    },
    HMDA_ETHNICITY_ORIGINS: {
      HMDA_ETHNICITY_ORIGIN: hmdaEthnicityOrigins.map((origin) => ({
        HMDAEthnicityOriginType: origin,
        HMDAEthnicityOriginTypeOtherDescription:
          origin === "Other" ? borrower.hmdaEthnicityOriginOtherDescription : undefined,
      })),
    },
    HMDA_RACES: {
      HMDA_RACE: hmdaRace.map((race) => ({
        HMDA_RACE_DETAIL: { HMDARaceType: race },
        HMDA_RACE_DESIGNATIONS: {
          HMDA_RACE_DESIGNATION: hmdaRaceDesignations
            .filter(({ raceType }) => raceType === race)
            .map((designation) => ({
              EXTENSION: added("HMDA_RACE_DESIGNATION_EXTENSION", {
                HMDARaceDesignationOtherAsianDescription: designation.otherAsianDescription,
                HMDARaceDesignationOtherPacificIslanderDescription: designation.otherPacificIslanderDescription,
                HMDARaceDesignationType: designation.designationType,
              }),
            })),
        },
      })),
    },
    EXTENSION: added("GOVERNMENT_MONITORING_EXTENSION", {
      HMDA_ETHNICITIES: { "ULAD:HMDA_ETHNICITY": hmdaEthnicity.map((type) => ({ "ULAD:HMDAEthnicityType": type })) },
    }),
  };
}

function assets({ assets: accounts = [], properties = [] }: LoanFile): XmlTree {
  return {
    ASSET: [
      ...accounts.map((asset) => ({
        "@xlink:label": asset.sourceLabel,
        ASSET_DETAIL: {
          AssetAccountIdentifier: asset.accountId,
          AssetCashOrMarketValueAmount: money(asset.amount),
          ...kind("AssetType", asset.type, asset.typeOtherDescription),
          ...kind("FundsSourceType", asset.fundsSourceType),
          EXTENSION: added("ASSET_DETAIL_EXTENSION", {
            IncludedInAssetAccountIndicator: flag(asset.includedInAssetAccount),
          }),
        },
        ASSET_HOLDER: { NAME: { FullName: asset.holderName } },
      })),
      ...properties.map((house) => ({
        "@xlink:label": house.sourceLabel,
        OWNED_PROPERTY: {
          OWNED_PROPERTY_DETAIL: {
            OwnedPropertyDispositionStatusType: house.disposition,
            OwnedPropertyMaintenanceExpenseAmount: money(house.monthlyExpenseAmount),
            OwnedPropertyRentalIncomeGrossAmount: money(house.grossRentalIncome),
            OwnedPropertySubjectIndicator: flag(house.isSubjectProperty),
          },
          PROPERTY: property({ ...house, grossRentalIncome: undefined }),
        },
      })),
    ],
  };
}

const liability = (debt: One<"debts">): XmlTree => ({
  "@xlink:label": debt.sourceLabel,
  LIABILITY_DETAIL: {
    HELOCMaximumBalanceAmount: money(debt.helocMaximumBalanceAmount),
    LiabilityAccountIdentifier: debt.accountId,
    LiabilityExclusionIndicator: flag(debt.isExcluded),
    LiabilityMonthlyPaymentAmount: money(debt.monthlyPayment),
    LiabilityPaymentIncludesTaxesInsuranceIndicator: flag(debt.paymentIncludesTaxesInsurance),
    LiabilityPayoffStatusIndicator: flag(debt.isBeingPaidOff),
    LiabilityRemainingTermMonthsCount: number(debt.remainingTermMonths),
    ...kind("LiabilityType", debt.type, debt.typeOtherDescription),
    LiabilityUnpaidBalanceAmount: money(debt.balance),
    SubjectLoanResubordinationIndicator: flag(debt.subjectLoanResubordination),
  },
  LIABILITY_HOLDER: { NAME: { FullName: debt.holderName } },
});

const expense = (owed: One<"expenses">): XmlTree => ({
  "@xlink:label": owed.mismoKey,
  ExpenseMonthlyPaymentAmount: money(owed.monthlyPaymentAmount),
  ExpenseRemainingTermMonthsCount: number(owed.remainingTermMonths),
  ...kind("ExpenseType", owed.type, owed.typeOtherDescription),
  EXTENSION: added("EXPENSE_EXTENSION", { ExpenseExclusionIndicator: flag(owed.excluded) }),
});

function loan({ loanSetup: terms = {}, adjustmentItems = [], purchaseCredits = [] }: LoanFile): XmlTree {
  const { refiOrPurchase, programProvider, urla = {}, buydown } = terms;
  return {
    "@LoanRoleType": "SubjectLoan",
    "@xlink:label": "SUBJECT_LOAN",
    AMORTIZATION: {
      AMORTIZATION_RULE: {
        AmortizationType: terms.amortizationType,
        LoanAmortizationPeriodCount: number(terms.amortizationTermInMonths),
        LoanAmortizationPeriodType: terms.amortizationTermInMonths ? "Month" : undefined,
      },
    },
    BUYDOWN: { BUYDOWN_RULE: { BuydownDurationMonthsCount: number(buydown?.durationMonths) } },
    CLOSING_INFORMATION: {
      CLOSING_ADJUSTMENT_ITEMS: {
        CLOSING_ADJUSTMENT_ITEM: adjustmentItems.map(({ amount, type }) => ({
          CLOSING_ADJUSTMENT_ITEM_DETAIL: {
            ClosingAdjustmentItemAmount: money(amount),
            ClosingAdjustmentItemType: type,
          },
        })),
      },
      CLOSING_INFORMATION_DETAIL: {
        CashFromBorrowerAtClosingAmount: money(terms.cashFromBorrowerAtClosingAmount),
        CashToBorrowerAtClosingAmount: money(terms.cashToBorrowerAtClosingAmount),
        LoanEstimatedClosingDate: terms.estimatedClosingDate,
      },
    },
    DOCUMENT_SPECIFIC_DATA_SETS: {
      DOCUMENT_SPECIFIC_DATA_SET: {
        URLA: {
          URLA_DETAIL: {
            EstimatedClosingCostsAmount: money(urla.estimatedClosingCostsAmount),
            MIAndFundingFeeFinancedAmount: money(urla.miAndFundingFeeFinancedAmount),
            MIAndFundingFeeTotalAmount: money(urla.miAndFundingFeeTotalAmount),
            PrepaidItemsEstimatedAmount: money(urla.prepaidItemsEstimatedAmount),
          },
        },
      },
    },
    ESCROW: {
      ESCROW_ITEMS: {
        ESCROW_ITEM: (terms.escrowedItems ?? []).map((type) => ({ ESCROW_ITEM_DETAIL: { EscrowItemType: type } })),
      },
    },
    GOVERNMENT_LOAN: { GovernmentRefinanceType: terms.governmentLoan?.refinanceType },
    HOUSING_EXPENSES: {
      HOUSING_EXPENSE: (terms.housingExpenses ?? []).map((cost) => ({
        HousingExpensePaymentAmount: money(cost.paymentAmount),
        HousingExpenseTimingType: cost.timingType,
        ...kind("HousingExpenseType", cost.type),
      })),
    },
    INTEREST_ONLY: { InterestOnlyTermMonthsCount: number(terms.interestOnlyTermInMonths) },
    LOAN_DETAIL: {
      ApplicationReceivedDate: terms.applicationReceivedDate,
      BuydownTemporarySubsidyFundingIndicator: flag(terms.temporaryBuydown),
      ConstructionLoanIndicator: flag(terms.constructionLoan),
      EscrowIndicator: flag(terms.hasEscrow),
      InitialFixedPeriodEffectiveMonthsCount: number(terms.armFixedPeriodMonths),
      InterestOnlyIndicator: flag(terms.interestOnly),
      PrepaymentPenaltyIndicator: flag(terms.hasPrepaymentPenalty),
      RenovationLoanIndicator: flag(terms.renovationLoan),
    },
    LOAN_IDENTIFIERS: {
      LOAN_IDENTIFIER: (terms.loanIdentifiers ?? []).map(({ type, value }) => ({
        LoanIdentifier: value,
        LoanIdentifierType: type,
      })),
    },
    LOAN_PRODUCT: { LOAN_PRODUCT_DETAIL: { DiscountPointsTotalAmount: money(terms.discountPointsTotalAmount) } },
    MATURITY: {
      MATURITY_RULE: {
        LoanMaturityPeriodCount: number(terms.termInMonths),
        LoanMaturityPeriodType: terms.termInMonths ? "Month" : undefined,
      },
    },
    ORIGINATION_SYSTEMS: { ORIGINATION_SYSTEM: { LoanOriginationSystemName: "Velto" } },
    PURCHASE_CREDITS: {
      PURCHASE_CREDIT: purchaseCredits.map(({ amount, type }) => ({
        PurchaseCreditAmount: money(amount),
        ...kind("PurchaseCreditType", type),
      })),
    },
    QUALIFICATION: {
      QualifyingRatePercent: number(terms.qualifyingRatePercent),
      TotalLiabilitiesMonthlyPaymentAmount: money(terms.statedMonthlyDebtsAmount),
      TotalMonthlyIncomeAmount: money(terms.statedMonthlyIncomeAmount),
    },
    REFINANCE: { RefinanceCashOutDeterminationType: refiOrPurchase && CASH_OUT[refiOrPurchase] },
    TERMS_OF_LOAN: {
      BaseLoanAmount: money(terms.loanAmount),
      LienPriorityType: terms.lienPriorityType,
      LoanPurposeType: refiOrPurchase
        ? refiOrPurchase === "purchase"
          ? "Purchase"
          : "Refinance"
        : terms.loanPurposeType,
      ...kind("MortgageType", programProvider && PROVIDERS[programProvider]),
      NoteAmount: money(terms.noteAmount),
      NoteRatePercent: number(terms.interestRate),
    },
  };
}

/** Another loan on the home, and who lends it. */
function loanBeside(beside: One<"relatedLoans">): { loan: XmlTree; lender: XmlTree; label: string } {
  const label = beside.mismoKey ?? "";
  return {
    label,
    loan: {
      "@LoanRoleType": "RelatedLoan",
      "@xlink:label": label,
      HELOC: {
        HELOC_OCCURRENCES: { HELOC_OCCURRENCE: { HELOCBalanceAmount: money(beside.helocBalanceAmount) } },
        HELOC_RULE: { HELOCMaximumBalanceAmount: money(beside.helocMaximumBalanceAmount) },
      },
      LOAN_DETAIL: { HELOCIndicator: flag(beside.heloc) },
      ORIGINATION_FUNDS: {
        ORIGINATION_FUND: (beside.originationFunds ?? []).map(({ sourceType, sourceTypeOtherDescription }) =>
          kind("FundsSourceType", sourceType, sourceTypeOtherDescription),
        ),
      },
      PAYMENT: {
        PAYMENT_RULE: {
          InitialPrincipalAndInterestPaymentAmount: money(beside.initialPrincipalAndInterestPaymentAmount),
        },
      },
      TERMS_OF_LOAN: { LienPriorityType: beside.lienPriorityType, NoteAmount: money(beside.noteAmount) },
    },
    lender: beside.lenderName && {
      LEGAL_ENTITY: { LEGAL_ENTITY_DETAIL: { FullName: beside.lenderName } },
      ROLES: { ROLE: { "@xlink:label": `${label}_LENDER`, ROLE_DETAIL: { PartyRoleType: "NotePayTo" } } },
    },
  };
}

type Link = [from: string | undefined, to: string | undefined, type: string];

/** No record holds these links: which house a mortgage rests on, and who applies together. */
const KEPT_LINKS = [LIEN, JOINT_CREDIT];

function links(file: LoanFile): Link[] {
  const { borrowers = [], assets: accounts = [], properties = [], debts = [], expenses = [], relatedLoans = [] } = file;
  const owned = (kind: string, from: string | undefined, labels: readonly string[] = []): Link[] =>
    labels.map((label) => [from, label, `${kind}_IsAssociatedWith_ROLE`]);
  return [
    ...[...accounts, ...properties].flatMap((asset) => owned("ASSET", asset.sourceLabel, asset.borrowerLabels)),
    ...(file.relationships ?? []).flatMap(({ from, to, type = "" }): Link[] =>
      KEPT_LINKS.includes(type) ? [[from, to, type]] : [],
    ),
    ...borrowers.flatMap(({ incomes = [] }) =>
      incomes.map(({ sourceLabel, employerLabel }): Link => [
        sourceLabel,
        employerLabel,
        "CURRENT_INCOME_ITEM_IsAssociatedWith_EMPLOYER",
      ]),
    ),
    ...expenses.flatMap(({ mismoKey, borrowerLabels }) => owned("EXPENSE", mismoKey, borrowerLabels)),
    ...debts.flatMap((debt) => owned("LIABILITY", debt.sourceLabel, debt.borrowerLabels)),
    ...relatedLoans.flatMap(({ mismoKey, lenderName }): Link[] =>
      lenderName ? [[mismoKey, `${mismoKey}_LENDER`, "LOAN_IsAssociatedWith_ROLE"]] : [],
    ),
    ...(file.creditReports ?? []).flatMap(({ borrowerLabels }, index) =>
      owned("CREDIT", `CREDIT_${index + 1}`, borrowerLabels),
    ),
  ].filter(([from, to]) => from && to);
}

const ROLE = "urn:fdc:mismo.org:2009:residential/";

const creditReport = ({ identifier, borrowerLabels }: One<"creditReports">, index: number): XmlTree => ({
  CREDIT: {
    "@xlink:label": `CREDIT_${index + 1}`,
    CREDIT_REQUEST: {
      CREDIT_REQUEST_DATAS: {
        CREDIT_REQUEST_DATA: {
          CREDIT_REQUEST_DATA_DETAIL: {
            CreditReportIdentifier: identifier,
            CreditReportRequestActionType: "Reissue",
            CreditRequestType: borrowerLabels.length > 1 ? "Joint" : "Individual",
          },
        },
      },
    },
  },
});

const originators = ({ fullName, email, company, nmlsNumber }: Part<"loanOfficer">): XmlTree[] => [
  {
    INDIVIDUAL: {
      CONTACT_POINTS: { CONTACT_POINT: { CONTACT_POINT_EMAIL: { ContactPointEmailValue: email } } },
      NAME: { FullName: fullName },
    },
    ROLES: { ROLE: { ROLE_DETAIL: { PartyRoleType: "LoanOriginator" } } },
  },
  {
    LEGAL_ENTITY: { LEGAL_ENTITY_DETAIL: { FullName: company } },
    ROLES: {
      ROLE: {
        LICENSES: {
          LICENSE: {
            LICENSE_DETAIL: nmlsNumber && {
              LicenseAuthorityLevelType: "Private",
              LicenseIdentifier: nmlsNumber,
              LicenseIssuingAuthorityName: "NationwideMortgageLicensingSystemAndRegistry",
            },
          },
        },
        ROLE_DETAIL: { PartyRoleType: "LoanOriginationCompany" },
      },
    },
  },
];

/** A whole loan application as other systems and the agencies take it; what is read from it is the same loan again. */
export function writeMismo34Loan(file: LoanFile): string {
  const besides = (file.relatedLoans ?? []).map(loanBeside);
  const deal: XmlTree = {
    ASSETS: assets(file),
    COLLATERALS: { COLLATERAL: { SUBJECT_PROPERTY: file.subjectProperty && property(file.subjectProperty) } },
    EXPENSES: { EXPENSE: (file.expenses ?? []).map(expense) },
    LIABILITIES: { LIABILITY: (file.debts ?? []).map(liability) },
    LOANS: { LOAN: [loan(file), ...besides.map((beside) => beside.loan)] },
    PARTIES: {
      PARTY: [
        ...(file.borrowers ?? []).map(party),
        ...(file.loanOfficer ? originators(file.loanOfficer) : []),
        ...besides.map(({ lender }) => lender),
      ],
    },
    RELATIONSHIPS: {
      RELATIONSHIP: links(file).map(([from, to, type]) => ({
        "@xlink:from": from,
        "@xlink:to": to,
        "@xlink:arcrole": ROLE + type,
      })),
    },
    SERVICES: { SERVICE: (file.creditReports ?? []).map(creditReport) },
  };
  const message: XmlTree = {
    "@xmlns": "http://www.mismo.org/residential/2009/schemas",
    "@xmlns:xlink": "http://www.w3.org/1999/xlink",
    "@xmlns:ULAD": "http://www.datamodelextension.org/Schema/ULAD",
    "@MISMOReferenceModelIdentifier": "3.4.032420160128",
    ABOUT_VERSIONS: { ABOUT_VERSION: { AboutVersionIdentifier: "DU Spec 1.9.3" } },
    DEAL_SETS: { DEAL_SET: { DEALS: { DEAL: deal } } },
  };
  return `<?xml version="1.0" encoding="UTF-8"?>\n${writeXml("MESSAGE", message)}`;
}
