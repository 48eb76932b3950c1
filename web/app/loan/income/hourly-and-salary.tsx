import {
  type EmploymentIncomeDraft,
  type PriorIncomeYear,
  type RatePeriod,
  weeklyHoursOf,
} from "@velto/income/qualifying/income-types";
import { Frame, FrameHeader, FramePanel, FrameTitle } from "@velto/ui/components/frame";
import { roundToCent } from "@velto/utils/money";
import { DollarField } from "@/components/inputs/dollar-input";
import { SegmentedToggle } from "@/components/inputs/segmented-toggle";
import { preloadable } from "@/lib/data/preloadable";
import { ChoiceField, DateField, FieldGrid, FigureField } from "./calculator-fields";
import { baseOf, breakdownOf } from "./income-summary";

const RATE_PERIODS: Record<RatePeriod, string> = {
  hourly: "Hourly",
  weekly: "Weekly",
  biweekly: "Biweekly",
  semimonthly: "Semimonthly",
  monthly: "Monthly",
  annual: "Annual",
};

const PAY_TYPES = { salary: "Fixed", variable_hourly: "Varying hours", commission_only: "Commission only" } as const;
type PayType = keyof typeof PAY_TYPES;

const EVIDENCE = [
  { label: "W-2", value: "w2" },
  { label: "Paystub", value: "year_end_paystub" },
  { label: "WVOE", value: "wvoe" },
] as const satisfies { label: string; value: PriorIncomeYear["evidenceType"] }[];

const PARTS = { base: "Base", overtime: "Overtime", bonus: "Bonus", commission: "Commission", tips: "Tips" } as const;
type Part = keyof typeof PARTS;
type Parts = Record<Part, number>;
const PART_NAMES = Object.keys(PARTS) as Part[];

/** To the cent: a sum of amounts must not differ from what is written below it. */
const sumOf = (parts: Parts) => roundToCent(PART_NAMES.reduce((sum, part) => sum + parts[part], 0));

const partsOf = (ytd: EmploymentIncomeDraft["ytd"]): Parts => {
  const { overtime, bonus, commission, tips } = ytd;
  return { base: baseOf(ytd), overtime, bonus, commission, tips };
};

/** This year's earnings with one part changed. The base isn't stored: it is the rest of the gross. */
function withYearToDate(ytd: EmploymentIncomeDraft["ytd"], part: Part, amount: number) {
  const parts = { ...partsOf(ytd), [part]: roundToCent(amount) };
  const { base: _rest, ...stored } = parts;
  return { ...stored, gross: sumOf(parts) };
}

/** A W-2 tells the sum alone; a pay stub and an employer's word tell the parts. */
function withEvidence(year: PriorIncomeYear, evidenceType: PriorIncomeYear["evidenceType"]): PriorIncomeYear {
  const breakdown = breakdownOf(year);
  if (evidenceType === "w2") return { evidenceType, gross: sumOf(breakdown), year: year.year };
  return { ...year, evidenceType, breakdown, gross: sumOf(breakdown) };
}

interface HourlyAndSalaryProps {
  draft: EmploymentIncomeDraft;
  onChange: (change: (draft: EmploymentIncomeDraft) => EmploymentIncomeDraft) => void;
}

/** Pay rate, earnings of this year and of the years before. */
export const HourlyAndSalary = preloadable(function HourlyAndSalary({ draft, onChange }: HourlyAndSalaryProps) {
  const set = (changed: Partial<EmploymentIncomeDraft>) => onChange((current) => ({ ...current, ...changed }));
  const parts = partsOf(draft.ytd);
  return (
    <div className="flex flex-col gap-8">
      <Frame>
        <FrameHeader>
          <FrameTitle>Current</FrameTitle>
        </FrameHeader>
        <FramePanel className="grid grid-cols-[10rem_1fr] gap-6 @max-md/column:grid-cols-1">
          <div className="flex flex-col gap-4">
            <FigureField
              label="Pay rate"
              min={0}
              step={0.01}
              value={draft.payRate}
              onChange={(payRate) => set({ payRate })}
            />
            <ChoiceField
              label="Pay frequency"
              choices={RATE_PERIODS}
              value={draft.ratePeriod}
              onChange={(ratePeriod) => set({ ratePeriod })}
            />
            <ChoiceField
              label="Pay type"
              choices={PAY_TYPES}
              value={draft.payType in PAY_TYPES ? (draft.payType as PayType) : "salary"}
              onChange={(payType) => set({ payType, ...(payType === "variable_hourly" && { weeklyHours: undefined }) })}
            />
            {draft.ratePeriod === "hourly" && draft.payType !== "variable_hourly" && (
              <FigureField
                label="Hours per week"
                min={0}
                max={168}
                value={weeklyHoursOf(draft)}
                onChange={(hours) => set({ weeklyHours: hours || undefined })}
              />
            )}
            <DateField
              label="Period end date"
              value={draft.payPeriodEndDate}
              onChange={(payPeriodEndDate) => set({ payPeriodEndDate })}
            />
            <DateField
              label="Employment start date"
              value={draft.employerStartDate}
              onChange={(employerStartDate) => set({ employerStartDate })}
            />
          </div>
          <div className="flex flex-col gap-3">
            {PART_NAMES.map((part) => (
              <DollarField
                key={part}
                label={`YTD ${PARTS[part]}`}
                value={parts[part]}
                onValueChange={(amount) =>
                  onChange((current) => ({ ...current, ytd: withYearToDate(current.ytd, part, amount) }))
                }
              />
            ))}
            <div className="border-t pt-3">
              <DollarField label="Total" readOnly value={draft.ytd.gross} />
            </div>
          </div>
        </FramePanel>
      </Frame>
      <FieldGrid>
        {draft.priorYears.map((year, index) => (
          <PriorYear
            key={year.year}
            year={year}
            onChange={(change) =>
              onChange((current) => ({
                ...current,
                priorYears: current.priorYears.map((each, position) => (position === index ? change(each) : each)),
              }))
            }
          />
        ))}
      </FieldGrid>
    </div>
  );
});

interface PriorYearProps {
  year: PriorIncomeYear;
  onChange: (change: (year: PriorIncomeYear) => PriorIncomeYear) => void;
}

/** Two years stand side by side: the amounts give way to their names, all by the same width. */
const NARROW = "grid-cols-[minmax(4.75rem,1fr)_minmax(0,8rem)] gap-x-2";

const PriorYear = preloadable(function PriorYear({ year, onChange }: PriorYearProps) {
  const parts = breakdownOf(year);
  return (
    <Frame>
      <FrameHeader>
        <FrameTitle>{year.year}</FrameTitle>
      </FrameHeader>
      <FramePanel className="flex flex-col gap-3 px-3">
        <SegmentedToggle
          label="Calculation Method"
          items={EVIDENCE}
          value={year.evidenceType}
          onValueChange={(evidence) => {
            if (evidence !== year.evidenceType) onChange((current) => withEvidence(current, evidence));
          }}
        />
        {year.evidenceType === "w2" ? (
          <DollarField
            label="Gross earnings"
            className="grid-cols-1 gap-y-2"
            value={year.gross}
            onValueChange={(gross) => onChange((current) => ({ ...current, gross }))}
          />
        ) : (
          PART_NAMES.map((part) => (
            <DollarField
              key={part}
              label={PARTS[part]}
              className={NARROW}
              value={parts[part]}
              onValueChange={(amount) =>
                onChange((current) => {
                  const breakdown = { ...breakdownOf(current), [part]: roundToCent(amount) };
                  return { ...current, breakdown, gross: sumOf(breakdown) };
                })
              }
            />
          ))
        )}
      </FramePanel>
    </Frame>
  );
});
