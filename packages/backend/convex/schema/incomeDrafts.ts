import { v } from "convex/values";
import { literals } from "convex-helpers/validators";

const variablePay = { overtime: v.number(), bonus: v.number(), commission: v.number(), tips: v.number() };

/** The income calculator's entries for one job, in dollars. */
export const vIncomeDraft = v.union(
  v.object({
    kind: v.literal("employment"),
    payType: v.string(),
    payRate: v.number(),
    ratePeriod: literals("hourly", "weekly", "biweekly", "semimonthly", "monthly", "annual"),
    payPeriodEndDate: v.string(),
    employerStartDate: v.string(),
    ytd: v.object({ ...variablePay, gross: v.number() }),
    priorYears: v.array(
      v.object({
        year: v.number(),
        evidenceType: literals("w2", "year_end_paystub", "wvoe"),
        gross: v.number(),
        breakdown: v.optional(v.object({ ...variablePay, base: v.number() })),
        historicalHourlyRate: v.optional(v.number()),
      }),
    ),
  }),
  v.object({
    kind: v.literal("self_employment"),
    taxForm: literals("schedule_c", "form_1065", "form_1120s", "form_1120"),
    businessStartDate: v.string(),
    ownershipStartDate: v.string(),
    taxYears: v.array(
      v.object({
        year: v.number(),
        months: v.number(),
        ownershipPercent: v.number(),
        netProfitOrOrdinaryIncome: v.number(),
        depreciation: v.number(),
        depletion: v.number(),
        amortization: v.number(),
        casualtyLoss: v.number(),
        nonRecurringIncome: v.number(),
        nonRecurringLoss: v.number(),
        homeOffice: v.number(),
        guaranteedPayments: v.number(),
        officerCompensation: v.number(),
        distributions: v.number(),
        mealsAndTravel: v.number(),
        shortTermDebt: v.number(),
      }),
    ),
  }),
);
