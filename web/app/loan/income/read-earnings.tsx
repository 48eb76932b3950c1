import type { EmploymentIncomeDraft, RatePeriod } from "@velto/income/qualifying/income-types";
import { readAs, ReadValues, type ReadValue } from "../finances/read-values";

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
        const rate = readAs(documents, "rate_of_pay", "number");
        const frequency = readAs(documents, "pay_rate_type", "string");
        const period = frequency && PERIODS[frequency.value.toLowerCase().replace(/[^a-z]/g, "")];
        const end = readAs(documents, "pay_period_end_date", "string");
        const gross = readAs(documents, "year_to_date_gross_earnings", "number");
        const years = documents.flatMap(({ title, values }): ReadValue[] => {
          const { wages, tax_year: name } = values;
          const year = draft.priorYears.find((each) => String(each.year) === String(name));
          if (typeof wages !== "number" || year?.evidenceType !== "w2") return [];
          const use = () =>
            onChange((current) => ({
              ...current,
              priorYears: current.priorYears.map((each) =>
                each.year === year.year ? { year: each.year, evidenceType: "w2", gross: wages } : each,
              ),
            }));
          return [{ label: `${year.year} W-2`, value: wages, title, isEntered: year.gross === wages, use }];
        });
        return [
          rate && {
            ...rate,
            label: "Pay Rate",
            isEntered: rate.value === draft.payRate,
            use: () => set({ payRate: rate.value }),
          },
          period && {
            ...frequency,
            label: "Pay Frequency",
            isEntered: period === draft.ratePeriod,
            use: () => set({ ratePeriod: period }),
          },
          end && {
            ...end,
            label: "Period End Date",
            isEntered: end.value === draft.payPeriodEndDate,
            use: () => set({ payPeriodEndDate: end.value }),
          },
          gross && {
            ...gross,
            label: "YTD Total",
            isEntered: gross.value === draft.ytd.gross,
            // The base isn't stored: it is what the other parts leave of the sum.
            use: () => onChange((current) => ({ ...current, ytd: { ...current.ytd, gross: gross.value } })),
          },
          ...years,
        ];
      }}
    />
  );
}
