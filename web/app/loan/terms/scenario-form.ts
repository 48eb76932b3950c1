import type { api } from "@velto/backend/convex/_generated/api";
import {
  hasUsedVaBenefit,
  isVaRateReduction,
  type LoanPurpose,
  OCCUPANCIES,
  type Occupancy,
  occupancyOf,
  purposeOf,
  PURPOSES,
} from "@velto/loan/scenarios/choices";
import { loanAmountUpdate } from "@velto/loan/scenarios/loan-amount";
import { centsToDollars, dollarsToCents } from "@velto/utils/money";
import type { FunctionArgs } from "convex/server";
import type { LoanScenario } from "@/lib/records/loan-file-records";

export type ScenarioUpdate = FunctionArgs<typeof api.loanScenarios.update>["update"];

type Rate = NonNullable<ScenarioUpdate["rate"]>;
type StepDown = Extract<ScenarioUpdate["prepayment"], { kind: "stepDown" }>;

/** The balance that a penalty is a share of, as the controls name it and as it is stored. */
export const bases = {
  CurrentPrincipalBalance: "current",
  ExcessPrincipal: "excess",
  OriginalPrincipalBalance: "original",
  Other: "other",
} as const satisfies Record<string, StepDown["principalBalanceBasis"]>;
export type PenaltyBasis = keyof typeof bases;

export interface PenaltyPeriod {
  numberOfMonths: number;
  prepaymentPercent: number;
  type: "hard" | "soft";
}

export interface PenaltySchedule {
  basedOn: PenaltyBasis;
  periods: PenaltyPeriod[];
}

export type EarlierVaLoan = "none" | "other" | "replaced";

/** What the controls send: dollars, and the words of their own choices. */
export interface ScenarioFormInput {
  loanAmount?: number;
  purchasePrice?: number;
  sellerCredit?: number;
  otherCredits?: number;
  earlierVaLoan?: EarlierVaLoan;
  internalProductId?: string;
  occupancy?: Occupancy | null;
  refiOrPurchase?: LoanPurpose | null;
  interestOnlyMonths?: number;
  maturityTermMonths?: number;
  amortizationTermMonths?: number;
  lienPriorityType?: ScenarioUpdate["lienPriorityType"];
  rateType?: Rate["kind"];
  armFixedMonths?: number;
  qualifyWithPrincipalAndInterest?: boolean;
  hasPrepaymentPenalty?: boolean;
  prepaymentPenaltyConfig?: PenaltySchedule;
  collectedPoints?: number;
  lenderCredit?: number;
  lockPeriodDays?: number;
}

/** A stored scenario in the words and units of the controls. */
export function scenarioForForm<Scenario extends LoanScenario>(scenario: Scenario) {
  const { rate, pricing, prepayment, qualification } = scenario;
  return {
    ...scenario,
    amortizationType: rate?.kind === "adjustable" ? "AdjustableRate" : rate && "Fixed",
    collectedPoints: pricing?.collectedPointsPercent,
    earlierVaLoan: earlierVaLoanOf(scenario),
    hasPrepaymentPenalty: prepayment !== undefined && prepayment.kind !== "none",
    interestOnlyMonths: scenario.interestOnlyTermMonths,
    interestRate: rate?.noteRatePercent,
    lenderCredit: centsToDollars(pricing?.lenderCreditAmountCents),
    loanAmount: centsToDollars(scenario.baseLoanAmountCents),
    lockPeriodDays: pricing?.pricingPeriodDays,
    otherCredits: centsToDollars(scenario.otherCreditsAmountCents),
    occupancy: occupancyOf(scenario),
    prepaymentPenaltyConfig: scheduleOf(penaltyOf(prepayment)),
    purchasePrice: centsToDollars(scenario.purchasePriceAmountCents),
    qualifyWithPrincipalAndInterest: qualification?.qualifyingPaymentBasis === "fullyAmortizing",
    refiOrPurchase: purposeOf(scenario),
    sellerCredit: centsToDollars(scenario.sellerCreditAmountCents),
  };
}

const earlierVaLoanOf = (scenario: LoanScenario): EarlierVaLoan =>
  isVaRateReduction(scenario) ? "replaced" : hasUsedVaBenefit(scenario) ? "other" : "none";

export type ScenarioForm = ReturnType<typeof scenarioForForm>;

/** A penalty that is switched off keeps its schedule, so that it comes back as it was. */
function penaltyOf(prepayment: LoanScenario["prepayment"]): StepDown | undefined {
  return prepayment?.kind === "none" ? (prepayment.retainedStepDown as StepDown | undefined) : prepayment;
}

function scheduleOf(penalty: StepDown | undefined): PenaltySchedule | undefined {
  if (!penalty) return undefined;
  const { steps, principalBalanceBasis } = penalty;
  return {
    basedOn:
      (Object.keys(bases) as PenaltyBasis[]).find((name) => bases[name] === principalBalanceBasis) ??
      "CurrentPrincipalBalance",
    periods: steps.map(({ throughMonth, penaltyPercent, penaltyType = "hard" }, index) => ({
      numberOfMonths: throughMonth - (steps[index - 1]?.throughMonth ?? 0),
      prepaymentPercent: penaltyPercent,
      type: penaltyType,
    })),
  };
}

function storedSchedule({ basedOn, periods }: PenaltySchedule): StepDown {
  let throughMonth = 0;
  const steps = periods.map(({ numberOfMonths, prepaymentPercent, type }) => {
    throughMonth += numberOfMonths;
    return { throughMonth, penaltyPercent: prepaymentPercent, penaltyType: type };
  });
  return { kind: "stepDown", durationMonths: throughMonth, principalBalanceBasis: bases[basedOn], steps };
}

/** What the controls' input changes of a scenario as it is stored now. */
export function scenarioFormPatch(scenario: LoanScenario, input: ScenarioFormInput): ScenarioUpdate {
  const update: ScenarioUpdate = {};
  if (input.loanAmount !== undefined)
    Object.assign(update, loanAmountUpdate(scenario, dollarsToCents(input.loanAmount)));
  if (input.purchasePrice !== undefined) update.purchasePriceAmountCents = dollarsToCents(input.purchasePrice);
  if (input.sellerCredit !== undefined) update.sellerCreditAmountCents = dollarsToCents(input.sellerCredit);
  if (input.otherCredits !== undefined) update.otherCreditsAmountCents = dollarsToCents(input.otherCredits);
  if (input.earlierVaLoan)
    Object.assign(update, {
      hasUsedVaBenefit: input.earlierVaLoan !== "none",
      replacesVaLoan: input.earlierVaLoan === "replaced",
    });
  if (input.internalProductId) update.internalProductId = input.internalProductId;
  if (input.occupancy !== undefined)
    update.proposedPropertyUsageType = input.occupancy && { value: OCCUPANCIES[input.occupancy] };
  if (input.refiOrPurchase !== undefined) update.purpose = input.refiOrPurchase && PURPOSES[input.refiOrPurchase];
  if (input.interestOnlyMonths !== undefined) update.interestOnlyTermMonths = input.interestOnlyMonths;
  if (input.maturityTermMonths !== undefined) update.maturityTermMonths = input.maturityTermMonths;
  if (input.amortizationTermMonths !== undefined) update.amortizationTermMonths = input.amortizationTermMonths;
  if (input.lienPriorityType !== undefined) update.lienPriorityType = input.lienPriorityType;
  const rate = ratePatch(scenario.rate, input);
  if (rate) update.rate = rate;
  if (input.qualifyWithPrincipalAndInterest !== undefined)
    update.qualification = {
      ...scenario.qualification,
      qualifyingPaymentBasis: input.qualifyWithPrincipalAndInterest ? "fullyAmortizing" : "note",
    };
  if (input.hasPrepaymentPenalty === false) {
    const retainedStepDown = penaltyOf(scenario.prepayment);
    update.prepayment = { kind: "none", ...(retainedStepDown && { retainedStepDown }) };
  } else if (input.prepaymentPenaltyConfig) update.prepayment = storedSchedule(input.prepaymentPenaltyConfig);
  return update;
}

function ratePatch(rate: Rate | undefined, { rateType, armFixedMonths }: ScenarioFormInput): Rate | undefined {
  const ofKind = (kind: Rate["kind"]): Rate =>
    rate?.kind === kind
      ? rate
      : { kind, ...(rate?.noteRatePercent !== undefined && { noteRatePercent: rate.noteRatePercent }) };
  if (armFixedMonths !== undefined) return { ...ofKind("adjustable"), firstRateChangeMonths: armFixedMonths };
  return rateType && ofKind(rateType);
}
