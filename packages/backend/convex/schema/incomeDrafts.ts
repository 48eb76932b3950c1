import { v } from "convex/values";
import { literals } from "convex-helpers/validators";
import { vUsd } from "./shared";

const variablePay = { overtime: vUsd, bonus: vUsd, commission: vUsd, tips: vUsd };

/** The income calculator's entries for one job. */
export const vIncomeDraft = v.union(
  v.object({
    kind: v.literal("employment"),
    payType: v.string(),
    payRate: vUsd,
    ratePeriod: literals("hourly", "weekly", "biweekly", "semimonthly", "monthly", "annual"),
    weeklyHours: v.optional(v.number()),
    payPeriodEndDate: v.string(),
    employerStartDate: v.string(),
    ytd: v.object({ ...variablePay, gross: vUsd }),
    priorYears: v.array(
      v.object({
        year: v.number(),
        evidenceType: literals("w2", "year_end_paystub", "wvoe"),
        gross: vUsd,
        breakdown: v.optional(v.object({ ...variablePay, base: vUsd })),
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
        netProfitOrOrdinaryIncome: vUsd,
        depreciation: vUsd,
        depletion: vUsd,
        amortization: vUsd,
        casualtyLoss: vUsd,
        nonRecurringIncome: vUsd,
        nonRecurringLoss: vUsd,
        homeOffice: vUsd,
        guaranteedPayments: vUsd,
        officerCompensation: vUsd,
        distributions: vUsd,
        mealsAndTravel: vUsd,
        shortTermDebt: vUsd,
      }),
    ),
  }),
);
