import type { EmploymentIncomeDraft, RatePeriod } from "@velto/income/qualifying/income-types";
import { format } from "date-fns";
import { readDate } from "@/components/inputs/date-text";
import { type ReadValue, ReadValues } from "../finances/read-values";

interface ReadEarningsProps {
  employmentId: string;
  draft: EmploymentIncomeDraft;
  onChange: (change: (draft: EmploymentIncomeDraft) => EmploymentIncomeDraft) => void;
}

/** Pay stubs write them in several ways: "Bi-Weekly", "Semimonthly", "Annually". */
const PERIODS: Record<string, RatePeriod> = {
  hourly: "hourly",
  weekly: "weekly",
  biweekly: "biweekly",
  semimonthly: "semimonthly",
  monthly: "monthly",
  annual: "annual",
  annually: "annual",
};

/** What pay stubs and W-2s say of a job, beside what the calculator counts with. */
export function ReadEarnings({ employmentId, draft, onChange }: ReadEarningsProps) {
  const set = (changed: Partial<EmploymentIncomeDraft>) => onChange((current) => ({ ...current, ...changed }));
  return (
    <ReadValues
      entity={{ type: "employment", id: employmentId }}
      valuesIn={(documents) => {
        const rates = documents.flatMap(({ title, values }): ReadValue[] => {
          const { rate_of_pay: payRate, pay_rate_type: name } = values;
          const ratePeriod =
            PERIODS[
              String(name)
                .toLowerCase()
                .replace(/[^a-z]/g, "")
            ];
          if (typeof payRate !== "number" || !ratePeriod) return [];
          const isEntered = payRate === draft.payRate && ratePeriod === draft.ratePeriod;
          return [{ label: "Pay Rate", value: payRate, title, isEntered, use: () => set({ payRate, ratePeriod }) }];
        });
        // Earnings of a year say nothing without the day up to which they count.
        const earnings = documents.flatMap(({ title, values }): ReadValue[] => {
          const { year_to_date_gross_earnings: gross, pay_period_end_date: payPeriodEndDate } = values;
          const end = typeof payPeriodEndDate === "string" ? readDate(payPeriodEndDate) : undefined;
          if (typeof gross !== "number" || typeof payPeriodEndDate !== "string" || !end) return [];
          const isEntered = gross === draft.ytd.gross && payPeriodEndDate === draft.payPeriodEndDate;
          const use = () => onChange((current) => ({ ...current, payPeriodEndDate, ytd: { ...current.ytd, gross } }));
          return [{ label: `YTD Total, ${format(end, "M/d/yyyy")}`, value: gross, title, isEntered, use }];
        });
        const years = documents.flatMap(({ title, values }): ReadValue[] => {
          const { wages: gross, tax_year: name } = values;
          const year = draft.priorYears.find((each) => String(each.year) === String(name));
          if (typeof gross !== "number" || year?.evidenceType !== "w2") return [];
          const use = () =>
            onChange((current) => ({
              ...current,
              priorYears: current.priorYears.map((each) => (each.year === year.year ? { ...year, gross } : each)),
            }));
          return [{ label: `${year.year} W-2`, value: gross, title, isEntered: year.gross === gross, use }];
        });
        return [rates[0], earnings[0], ...years];
      }}
    />
  );
}
