import { type HousingCostKey, monthlyAmountCents, resolveHousingCosts } from "@velto/loan/fees/housing-costs";
import { JUNIOR_LIENS, monthsLeft, MORTGAGES } from "@velto/loan/debts/debt-kinds";
import { isKept } from "@velto/loan/houses/homes-under-liens";
import { costsOf } from "@velto/loan/houses/monthly-sums";
import { countedCents } from "@velto/income/counted-income";
import { formatLoanKey } from "@velto/loan/loan-key";
import { propertyToMismo } from "@velto/loan/property/property-classification";
import { isVaRateReduction, purposeOf } from "@velto/loan/scenarios/choices";
import { catalogInputKey } from "@velto/loan/scenarios/pricing-answers";
import { mismo, valuesOf } from "@velto/loan/vocabulary/mismo";
import { ACCOUNT_KINDS, agencyKind, DEBT_KINDS, GIFTS } from "@velto/mismo/agency-kinds";
import { JOINT_CREDIT, LIEN } from "@velto/mismo/deal";
import { type LoanFile, writeMismo34Loan } from "@velto/mismo/write-loan";
import { attempt, pricingFacts } from "@velto/pricing/pricing-facts";
import { centsToDollars, dollarsToCents } from "@velto/utils/money";
import { splitTitle } from "@velto/utils/title";
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { unseal } from "../files/seal";
import { amountOf, closingCosts } from "../pricing/closingCosts";
import { BUYDOWNS, OTHER_COSTS, VA_RATE_REDUCTION } from "../mismoImport/terms";
import { reportsOf } from "../pricing/creditScores";
import { mainJobOf } from "./employments";
import { peopleOf } from "./loanPeople";
import { propertyFacts } from "./properties";
import { isWhole } from "./taxNumber";
import { rowsOfLoan } from "../rows";

type Costs = Awaited<ReturnType<typeof closingCosts>>;
type Borrower = NonNullable<LoanFile["borrowers"]>[number];
/** By the row's id, what relationships in the file name it by. */
type Labels = ReadonlyMap<string, string>;

const labelled = (kind: string, rows: readonly { _id: string }[]): Labels =>
  new Map(rows.map(({ _id }, index) => [_id, `${kind}_${index + 1}`]));

const labelsOf = (labels: Labels, ids: readonly string[]) => ids.flatMap((id) => labels.get(id) ?? []);

/**
 * The whole loan as the agencies and other systems take it, in one of its scenarios. Taxpayer numbers are still sealed:
 * only what leaves the program has them open.
 */
export async function loanFileOf(
  ctx: QueryCtx,
  loan: Doc<"newLoans">,
  scenario: Doc<"loanScenarios">,
): Promise<LoanFile> {
  const [people, costs, reports, jobs, accounts, houses] = await Promise.all([
    peopleOf(ctx, loan._id),
    closingCosts(ctx, loan, scenario),
    reportsOf(ctx, loan._id, Date.now()),
    rowsOfLoan(ctx, "loanEmployments", loan._id),
    rowsOfLoan(ctx, "loanAssets", loan._id),
    rowsOfLoan(ctx, "loanProperties", loan._id),
  ]);
  const { source } = costs;
  const borrowers = people.filter(({ borrower }) => borrower);
  const borrowerLabels = labelled("BORROWER", borrowers);
  const jobLabels = labelled("EMPLOYER", jobs);
  const subject = houses.find(({ _id }) => _id === loan.subjectPropertyId);
  // A home that the borrower is buying isn't theirs yet.
  const owned = houses.filter((house) => house !== subject || scenario.purpose?.kind === "refinance");
  // Of what none of the borrowers owns, the agencies count nothing.
  const ownersOf = (ids: readonly string[]) => {
    const labels = labelsOf(borrowerLabels, ids);
    return labels.length > 0 ? labels : [...borrowerLabels.values()].slice(0, 1);
  };
  const debts = source.liabilities.filter(({ closesWithLoan }) => !closesWithLoan);
  const expenses = debts.filter((debt) => expenseType(debt));
  const accountsOwed = debts.filter((debt) => !expenses.includes(debt));
  const houseLabels = labelled("HOUSE", owned);
  const kept = accounts.filter(({ type }) => !PURCHASE_CREDITS[type]);
  const on = ({ _id }: Doc<"loanProperties">) => accountsOwed.filter(({ homeId }) => homeId === _id);
  const credited = new Map(reports.flatMap((report) => (report ? [[report.creditReportIdentifier, report]] : [])));
  return {
    borrowers: await Promise.all(
      borrowers.map((person) => borrowerOf(ctx, { person, source, jobs, borrowerLabels, jobLabels })),
    ),
    assets: kept.map((asset, index) => ({
      sourceLabel: `ASSET_${index + 1}`,
      ...agencyKind(ACCOUNT_KINDS, asset.type),
      fundsSourceType: asset.fundsSourceType,
      accountId: asset.accountId,
      amount: asset.amount,
      holderName: asset.holderName,
      includedInAssetAccount:
        asset.depositedIntoAssetId !== undefined || (GIFTS.includes(asset.type) ? false : undefined),
      borrowerLabels: ownersOf(asset.borrowerIds),
    })),
    properties: owned.map((house) => ({
      ...homeOf(house),
      sourceLabel: houseLabels.get(house._id),
      isSubjectProperty: house === subject,
      borrowerLabels: ownersOf([]),
      disposition: house === subject || isKept(house, on(house), scenario) ? "Retain" : "PendingSale",
      // The new payment holds what the loan's own home costs.
      monthlyExpenseAmount:
        house === subject
          ? undefined
          : centsToDollars(costsOf({ ...house, costs: propertyFacts(house).costs }, on(house))),
    })),
    relationships: [
      ...accountsOwed.flatMap(({ homeId = "", isHomeAssumed }, index) => {
        const from = isHomeAssumed ? undefined : houseLabels.get(homeId);
        return from ? [{ from, to: `LIABILITY_${index + 1}`, type: LIEN }] : [];
      }),
      ...borrowers.flatMap(({ _id, borrower }, index) => {
        const first = borrowers.findIndex((each) => each.borrower?.borrowerPairId === borrower?.borrowerPairId);
        const [from, to] = [borrowers[first]!._id, _id].map((id) => borrowerLabels.get(id));
        return first < index ? [{ from, to, type: JOINT_CREDIT }] : [];
      }),
    ],
    debts: accountsOwed.map((debt, index) => ({
      sourceLabel: `LIABILITY_${index + 1}`,
      ...agencyKind(DEBT_KINDS, debt.type),
      accountId: debt.accountId,
      holderName: debt.holderName,
      balance: debt.balance,
      monthlyPayment: debt.monthlyPayment,
      helocMaximumBalanceAmount: debt.type === "HELOC" ? debt.highLimit : undefined,
      isBeingPaidOff: debt.isBeingPaidOff,
      isExcluded: debt.isExcluded && !debt.isBeingPaidOff,
      remainingTermMonths: monthsLeft(debt),
      paymentIncludesTaxesInsurance:
        MORTGAGES.includes(debt.type) || (JUNIOR_LIENS.includes(debt.type) ? false : undefined),
      subjectLoanResubordination:
        (JUNIOR_LIENS.includes(debt.type) && debt.homeId === loan.subjectPropertyId && !debt.isBeingPaidOff) ||
        undefined,
      borrowerLabels: ownersOf(debt.borrowerIds),
    })),
    expenses: expenses.map((debt, index) => ({
      mismoKey: `EXPENSE_${index + 1}`,
      type: expenseType(debt),
      monthlyPaymentAmount: debt.monthlyPayment,
      remainingTermMonths: debt.remainingTermMonths,
      excluded: debt.isExcluded || undefined,
      borrowerLabels: ownersOf(debt.borrowerIds),
    })),
    relatedLoans: source.liabilities
      .filter(({ closesWithLoan }) => closesWithLoan)
      .map((lien, index) => ({
        mismoKey: `RELATED_LOAN_${index + 1}`,
        lenderName: lien.holderName,
        heloc: lien.type === "HELOC",
        lienPriorityType: lien.type === "ThirdPositionMortgageLien" ? "ThirdLien" : "SecondLien",
        noteAmount: lien.balance,
        helocBalanceAmount: lien.type === "HELOC" ? lien.balance : undefined,
        helocMaximumBalanceAmount: lien.type === "HELOC" ? lien.highLimit : undefined,
        initialPrincipalAndInterestPaymentAmount: lien.monthlyPayment,
        originationFunds: [{ sourceType: lien.fundsSourceType ?? "Lender" }],
      })),
    creditReports: [...credited.values()].map(({ creditReportIdentifier: identifier, borrowerIds }) => ({
      identifier,
      borrowerLabels: labelsOf(borrowerLabels, borrowerIds),
    })),
    subjectProperty: subject && {
      ...homeOf(subject),
      usageType: source.scenario.proposedPropertyUsageType?.value ?? subject.usageType,
      purchasePrice: centsToDollars(source.scenario.purchasePriceAmountCents) ?? subject.purchasePrice,
      netRentalIncome: netRentOf(source),
    },
    ...creditsOf(source.scenario, accounts),
    loanOfficer: await officerOf(ctx, loan),
    loanSetup: termsOf(loan, costs, accounts),
  };
}

async function officerOf(ctx: QueryCtx, loan: Doc<"newLoans">): Promise<LoanFile["loanOfficer"]> {
  const officer = loan.assignedLoanOfficerId && (await ctx.db.get(loan.assignedLoanOfficerId));
  const user = officer && (await ctx.db.get(officer.userId));
  const company = await ctx.db.get(loan.orgId);
  if (!user || !company) return undefined;
  return { fullName: officer.fullName, email: user.email, company: company.name, nmlsNumber: company.nmlsNumber };
}

/** The file itself, with its taxpayer numbers: it is made when it leaves, and never stored. */
export const openLoanFile = (file: LoanFile, orgId: Id<"organizations">): string => {
  const open = (sealed: string | undefined) => sealed && unseal(sealed, orgId).replaceAll(/\D/g, "");
  return writeMismo34Loan({
    ...file,
    borrowers: file.borrowers?.map(({ contact, ...borrower }) => ({
      ...borrower,
      contact: { ...contact, ssn: open(contact?.ssn), itin: open(contact?.itin) },
    })),
  });
};

const EXPENSES = new Map(valuesOf(mismo.ExpenseBase).map((type) => [splitTitle(type), type]));

/** Support and the like are stored as debts without a creditor, by the name of their kind. */
const expenseType = ({ type, holderName, balance, accountId }: Doc<"loanLiabilities">) =>
  type === "Other" && !balance && !accountId && holderName !== "Other" ? EXPENSES.get(holderName) : undefined;

interface PersonSource {
  person: Doc<"loanPeople">;
  source: Pick<Costs["source"], "incomes">;
  jobs: readonly Doc<"loanEmployments">[];
  borrowerLabels: Labels;
  jobLabels: Labels;
}

async function borrowerOf(
  ctx: QueryCtx,
  { person, source, jobs, borrowerLabels, jobLabels }: PersonSource,
): Promise<Borrower> {
  const of = <Table extends "loanPersonResidences" | "loanPersonDeclarations" | "loanPersonDemographics">(
    table: Table,
  ) =>
    ctx.db
      .query(table as "loanPersonResidences")
      .withIndex("by_personId", (q) => q.eq("personId", person._id))
      .collect() as Promise<unknown> as Promise<Doc<Table>[]>;
  const [residences, [declarations], [demographics]] = await Promise.all([
    of("loanPersonResidences"),
    of("loanPersonDeclarations"),
    of("loanPersonDemographics"),
  ]);
  const { mailingAddress, dependents = [] } = person;
  const number = isWhole(person.taxpayerIdentifier, person.orgId) ? person.taxpayerIdentifier : undefined;
  const incomes = source.incomes.filter(({ personId }) => personId === person._id);
  const isTheirs = ({ personId }: { personId: string }) => personId === person._id;
  return {
    sourceLabel: borrowerLabels.get(person._id),
    contact: {
      firstName: person.firstName,
      middleName: person.middleName,
      lastName: person.lastName,
      suffix: person.suffixName,
      dateOfBirth: person.birthDate,
      email: person.email,
      phones: { mobile: person.mobilePhone, home: person.homePhone, work: person.workPhone },
      ssn: number?.type === "SSN" ? number.valueSealed : undefined,
      itin: number?.type === "ITIN" ? number.valueSealed : undefined,
    },
    maritalStatus: person.maritalStatusType && MARITAL_STATUSES[person.maritalStatusType.value],
    dependentsCount: dependents.length || undefined,
    dependentsAges: dependents.flatMap(({ ageYears }) => ageYears ?? []),
    militaryServices: (person.militaryServices ?? []).map(({ status, branch, expectedCompletionDate }) => ({
      status: status.value,
      branch: branch?.value,
      expectedCompletionDate,
    })),
    mailingAddresses: mailingAddress ? [addressOf(mailingAddress)] : [],
    residences: residences.map((residence) => ({
      ...addressOf(residence.address),
      residencyType: residence.residencyType,
      residencyBasisType: residence.residencyBasisType,
      residencyDurationMonths: residence.reportedDurationMonths,
      monthlyExpenseAmount: centsToDollars(residence.monthlyRentAmountCents),
    })),
    employers: jobs.filter(isTheirs).map((job) => ({
      ...jobFacts(job, jobs.filter(isTheirs), incomes),
      sourceLabel: jobLabels.get(job._id),
      fullName: job.employerName,
      positionDescription: job.positionDescription,
      startDate: job.startDate,
      endDate: job.endDate,
      status: job.employmentStatusType,
      isSelfEmployment: job.selfEmployedIndicator ?? false,
    })),
    incomes: incomes
      .filter((income) => !isOfOwnBusiness(income, jobs))
      .map(({ _id, incomeType, monthlyAmountCents, source: payer }) => ({
        sourceLabel: `INCOME_${source.incomes.findIndex((income) => income._id === _id) + 1}`,
        incomeType: incomeType.value,
        incomeTypeOtherDescription: incomeType.description,
        monthlyTotalAmount: centsToDollars(monthlyAmountCents),
        employmentIncomeIndicator: payer.kind === "employment" || incomeType.value.startsWith("Military"),
        employerLabel: payer.kind === "employment" ? jobLabels.get(payer.employmentId) : undefined,
      })),
    ...(declarations && answersOf(declarations)),
    ...demographics?.answers,
  };
}

type Job = Doc<"loanEmployments">;
type Income = PersonSource["source"]["incomes"][number];

/** From a quarter of a business on, the agencies count its owner as self-employed. */
const ownsBusiness = ({ selfEmployedIndicator, ownershipInterestType }: Job) =>
  selfEmployedIndicator === true && ownershipInterestType !== "LessThan25Percent";

/** What it earns stands with the business itself. */
const isOfOwnBusiness = ({ source: payer }: Income, jobs: readonly Job[]): boolean =>
  payer.kind === "employment" &&
  jobs.some((job) => job._id === payer.employmentId && job.employmentStatusType === "Current" && ownsBusiness(job));

/** What the agencies ask of each job that goes on. */
function jobFacts(
  job: Job,
  jobs: readonly Job[],
  incomes: readonly Income[],
): NonNullable<Borrower["employers"]>[number] {
  if (job.employmentStatusType !== "Current") return {};
  const main = mainJobOf(jobs);
  const earned = incomes.filter(({ source: payer }) => payer.kind === "employment" && payer.employmentId === job._id);
  return {
    classification: main && (job === main ? "Primary" : "Secondary"),
    isSpecialRelationship: job.isSpecialRelationship ?? (ownsBusiness(job) ? false : undefined),
    isForeignIncome: job.isForeignIncome ?? false,
    isSeasonalIncome: job.isSeasonalIncome ?? false,
    ...(job.selfEmployedIndicator && {
      ownershipInterestType: ownsBusiness(job) ? "GreaterThanOrEqualTo25Percent" : "LessThan25Percent",
    }),
    ...(ownsBusiness(job) && {
      monthlyIncomeAmount: earned.reduce((cents, income) => cents + countedCents(income), 0) / 100,
    }),
  };
}

const MARITAL_STATUSES = { Married: "married", Unmarried: "unmarried", Separated: "separated" } as const;
const PRIOR_USAGES = { PrimaryResidence: "PR", SecondHome: "SH", Investment: "IP" } as const;
const PRIOR_TITLES = { Sole: "S", JointWithSpouse: "SP", JointWithOtherThanSpouse: "O" } as const;
const YES_NO = { Yes: true, No: false, Unknown: undefined } as const;

function answersOf(given: Doc<"loanPersonDeclarations">): Borrower {
  return {
    citizenshipResidencyType: given.citizenshipResidencyType,
    intentToOccupy: YES_NO[given.intentToOccupyType ?? "Unknown"],
    homeownerPastThreeYears: YES_NO[given.homeownerPastThreeYearsType ?? "Unknown"],
    homeownerPastThreeYearsPropertyType: given.priorPropertyUsageType && PRIOR_USAGES[given.priorPropertyUsageType],
    homeownerPastThreeYearsTitleHeld: given.priorPropertyTitleType && PRIOR_TITLES[given.priorPropertyTitleType],
    specialBorrowerSellerRelationship: given.specialBorrowerSellerRelationshipIndicator,
    undisclosedBorrowedFunds: given.undisclosedBorrowedFundsIndicator,
    undisclosedBorrowedFundsAmount: centsToDollars(given.undisclosedBorrowedFundsAmountCents),
    undisclosedMortgageApplication: given.undisclosedMortgageApplicationIndicator,
    undisclosedCreditApplication: given.undisclosedCreditApplicationIndicator,
    propertyProposedCleanEnergyLien: given.propertyProposedCleanEnergyLienIndicator,
    undisclosedComakerOfNote: given.undisclosedComakerOfNoteIndicator,
    outstandingJudgements: given.outstandingJudgmentsIndicator,
    presentlyDelinquent: given.presentlyDelinquentIndicator,
    partyToLawsuit: given.partyToLawsuitIndicator,
    priorPropertyDeedInLieuConveyed: given.priorPropertyDeedInLieuConveyedIndicator,
    priorPropertyShortSaleCompleted: given.priorPropertyShortSaleCompletedIndicator,
    priorPropertyForeclosureCompleted: given.priorPropertyForeclosureCompletedIndicator,
    bankruptcyIndicator: given.bankruptcyIndicator,
    bankruptcyChapters: (given.bankruptcyChapters ?? []).map(({ value }) => value),
    firstTimeHomebuyer: given.borrowerFirstTimeHomebuyerIndicator,
  };
}

function addressOf(address: Doc<"loanPersonResidences">["address"]) {
  return {
    streetAddress: [address.addressLine1, address.addressLine2].filter(Boolean).join(" ") || undefined,
    unitNumber: address.unitIdentifier,
    city: address.city,
    state: address.stateCode,
    zip: address.postalCode,
    countryCode: address.countryCode,
  };
}

function homeOf(home: Doc<"loanProperties">) {
  const { classification } = propertyFacts(home);
  const described = attempt(() => classification && propertyToMismo(classification));
  const kind = ("result" in described && described.result) || {};
  return {
    streetAddress: [home.streetAddress, home.addressLine2].filter(Boolean).join(" "),
    unitNumber: home.unitNumber,
    city: home.city,
    state: home.state,
    zip: home.zip,
    county: home.county,
    countryCode: home.countryCode,
    attachmentType: kind.AttachmentType,
    constructionMethodType: kind.ConstructionMethodType,
    numberOfUnits: kind.FinancedUnitCount,
    isPud: kind.PUDIndicator,
    projectLegalStructureType: kind.ProjectLegalStructureType,
    propertyEstateType: kind.PropertyEstateType,
    usageType: home.usageType,
    acquisitionDate: home.acquisitionDate,
    yearBuilt: home.yearBuilt,
    estimatedValue: home.estimatedValue,
    grossRentalIncome: home.grossRentalIncome,
  };
}

/** What has been paid or promised for a purchase is no account: the agencies take it with the loan. */
const PURCHASE_CREDITS: { readonly [Type in Doc<"loanAssets">["type"]]?: string } = {
  EarnestMoneyCashDepositTowardPurchase: "EarnestMoney",
  EmployerAssistance: "EmployerAssistedHousing",
  RelocationMoney: "RelocationFunds",
};

function creditsOf(
  scenario: Costs["source"]["scenario"],
  accounts: readonly Doc<"loanAssets">[],
): Pick<LoanFile, "adjustmentItems" | "purchaseCredits"> {
  const item = (type: string, amountCents: number | undefined) =>
    amountCents ? [{ type, amount: amountCents / 100 }] : [];
  return {
    adjustmentItems: [
      ...item("LenderCredit", scenario.pricing?.lenderCreditAmountCents),
      ...item("SellerCredit", scenario.sellerCreditAmountCents),
    ],
    purchaseCredits: [
      ...accounts.flatMap(({ type, amount }) =>
        PURCHASE_CREDITS[type] ? item(PURCHASE_CREDITS[type], dollarsToCents(amount)) : [],
      ),
      ...item("Other", scenario.otherCreditsAmountCents),
    ],
  };
}

/** A member's answer about the buydown holds over the file that the loan came from. */
function buydownOf({ scenario, pricing }: Costs["source"]): { durationMonths?: number } | undefined {
  const answer = pricing?.answers?.[catalogInputKey("temporaryBuydown")]?.value;
  const months = Object.keys(BUYDOWNS).find((each) => BUYDOWNS[Number(each)] === answer);
  if (answer !== undefined) return months ? { durationMonths: Number(months) } : undefined;
  return scenario.buydown as { durationMonths?: number } | undefined;
}

function termsOf(
  loan: Doc<"newLoans">,
  { source, working }: Costs,
  accounts: readonly Doc<"loanAssets">[],
): LoanFile["loanSetup"] {
  const { scenario } = source;
  const { purpose, rate, noteAmountCents, baseLoanAmountCents = noteAmountCents, interestOnlyTermMonths } = scenario;
  const isUndetermined = purpose?.kind === "refinance" && !purpose.cashOut;
  // Where nothing is financed on top, only a loan that could have such a fee says so.
  const canHaveFee = ["fha", "va", "usda"].includes(scenario.program?.family ?? "");
  const added = noteAmountCents === undefined ? 0 : noteAmountCents - baseLoanAmountCents!;
  const hasFee = added > 0 || (noteAmountCents !== undefined && canHaveFee);
  const points = amountOf(working.calculation.derived, "discountPoints") ?? 0;
  const { summary } = working;
  // Others take off what has been paid for the purchase already.
  const paid = accounts.reduce(
    (cents, { type, amount = 0 }) => cents + (PURCHASE_CREDITS[type] ? dollarsToCents(amount) : 0),
    0,
  );
  const cash = summary.cashToCloseAmountCents === null ? null : summary.cashToCloseAmountCents - paid;
  const buydown = buydownOf(source);
  return {
    applicationReceivedDate: loan.applicationDate,
    estimatedClosingDate: loan.anticipatedClosingDate,
    loanIdentifiers: [{ type: "LenderLoan", value: formatLoanKey(loan) }],
    refiOrPurchase: isUndetermined ? undefined : purposeOf(scenario),
    loanPurposeType: isUndetermined ? "Refinance" : undefined,
    programProvider: scenario.program?.family,
    lienPriorityType: scenario.lienPriorityType,
    loanAmount: centsToDollars(baseLoanAmountCents),
    noteAmount: centsToDollars(noteAmountCents),
    interestRate: rate?.noteRatePercent,
    amortizationType: rate && (rate.kind === "adjustable" ? "AdjustableRate" : "Fixed"),
    armFixedPeriodMonths: rate?.firstRateChangeMonths,
    termInMonths: scenario.maturityTermMonths,
    amortizationTermInMonths: scenario.amortizationTermMonths,
    // Unknown is for how long, not whether.
    interestOnly: interestOnlyTermMonths !== 0,
    interestOnlyTermInMonths: interestOnlyTermMonths || undefined,
    qualifyingRatePercent: scenario.qualification?.qualifyingRatePercent,
    temporaryBuydown: buydown ? true : undefined,
    buydown: buydown?.durationMonths ? { durationMonths: buydown.durationMonths } : undefined,
    governmentLoan: isVaRateReduction(scenario) ? { refinanceType: VA_RATE_REDUCTION } : undefined,
    constructionLoan: scenario.works === "construction" || undefined,
    renovationLoan: scenario.works === "renovation" || undefined,
    hasPrepaymentPenalty: scenario.prepayment?.kind === "stepDown" ? true : undefined,
    hasEscrow: scenario.escrowElection && scenario.escrowElection !== "none",
    // Where the account holds all, the flag says so.
    escrowedItems: scenario.escrowElection === "taxesOnly" ? ["PropertyTax"] : [],
    discountPointsTotalAmount: centsToDollars(points || undefined),
    housingExpenses: housingExpenses(source),
    statedMonthlyIncomeAmount: centsToDollars(source.monthlyIncomeAmountCents),
    statedMonthlyDebtsAmount: centsToDollars(source.monthlyLiabilityAmountCents),
    cashFromBorrowerAtClosingAmount: cash !== null && cash > 0 ? cash / 100 : undefined,
    cashToBorrowerAtClosingAmount: cash !== null && cash < 0 ? -cash / 100 : undefined,
    urla: {
      miAndFundingFeeFinancedAmount: hasFee ? added / 100 : undefined,
      // What is lent for the fee is owed for it too: without its sum others would take it off the cash from the borrower.
      miAndFundingFeeTotalAmount: hasFee ? added / 100 : undefined,
      estimatedClosingCostsAmount: (summary.totalLoanCostsAmountCents - points) / 100,
      prepaidItemsEstimatedAmount: summary.totalOtherCostsAmountCents / 100,
    },
  };
}

/** What a let home leaves of its rent with the new loan. Agencies ask for it beside the rent. */
function netRentOf(source: Costs["source"]): number | undefined {
  const rate = source.scenario.rate?.noteRatePercent;
  if (rate === undefined || !source.subjectRentAmountCents || source.subjectRentAmountCents < 0) return undefined;
  const sums = attempt(() => pricingFacts(source).debtSums(rate));
  return "result" in sums ? centsToDollars(sums.result?.homeAmountCents) : undefined;
}

/** What the home will cost a month with the new loan. */
function housingExpenses(source: Costs["source"]): NonNullable<LoanFile["loanSetup"]>["housingExpenses"] {
  const { scenario, property } = source;
  const rate = scenario.rate?.noteRatePercent;
  const figures = attempt(() => {
    const { housing, paymentAtRate } = pricingFacts(source);
    return { housing, payment: rate === undefined ? undefined : paymentAtRate(rate) };
  });
  const { housing, payment } = "result" in figures ? figures.result : {};
  const others = resolveHousingCosts(property?.costs, scenario.costOverrides);
  const monthly = (key: HousingCostKey) => others[key] && monthlyAmountCents(others[key]) / 100;
  const costs: [type: string, dollars: number | undefined][] = [
    ["FirstMortgagePrincipalAndInterest", payment?.principalAndInterest],
    ["MIPremium", payment?.mortgageInsurance],
    ["RealEstateTax", housing?.monthlyTax],
    ["HomeownersInsurance", housing?.monthlyInsurance],
    ["HomeownersAssociationDuesAndCondominiumFees", monthly("associationDues")],
    ...Object.entries(OTHER_COSTS).map(([key, type]): [string, number | undefined] => [
      type,
      monthly(key as HousingCostKey),
    ]),
  ];
  return costs.flatMap(([type, paymentAmount]) =>
    paymentAmount ? [{ type, timingType: "Proposed", paymentAmount }] : [],
  );
}
