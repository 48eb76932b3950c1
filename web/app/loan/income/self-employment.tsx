import type {
  BusinessTaxForm,
  SelfEmploymentIncomeDraft,
  SelfEmploymentTaxYear,
} from "@velto/income/qualifying/income-types";
import { Frame, FrameDescription, FrameHeader, FramePanel, FrameTitle } from "@velto/ui/components/frame";
import { preloadable } from "@/lib/data/preloadable";
import { ChoiceField, DateField, FieldGrid, FigureField } from "./calculator-fields";

const TAX_FORMS: Record<BusinessTaxForm, string> = {
  schedule_c: "Schedule C",
  form_1065: "Form 1065",
  form_1120s: "Form 1120-S",
  form_1120: "Form 1120",
};

const ANALYSES: Record<BusinessTaxForm, string> = {
  schedule_c: "Schedule C cash-flow analysis",
  form_1065: "Partnership cash-flow analysis",
  form_1120s: "S corporation cash-flow analysis",
  form_1120: "C corporation cash-flow analysis",
};

type Figure = Exclude<keyof SelfEmploymentTaxYear, "year">;

const LABELS: Record<Figure, string> = {
  months: "Months covered",
  ownershipPercent: "Ownership percentage",
  netProfitOrOrdinaryIncome: "Net profit or ordinary income",
  depreciation: "Depreciation",
  depletion: "Depletion",
  amortization: "Amortization",
  casualtyLoss: "Casualty loss",
  nonRecurringIncome: "Nonrecurring income",
  nonRecurringLoss: "Nonrecurring loss",
  homeOffice: "Business use of home",
  guaranteedPayments: "Guaranteed payments",
  officerCompensation: "Owner W-2 wages / officer compensation",
  distributions: "Distributions received",
  mealsAndTravel: "Nondeductible meals & travel",
  shortTermDebt: "Short-term debt payable",
};

const commonFields: readonly Figure[] = [
  "months",
  "ownershipPercent",
  "netProfitOrOrdinaryIncome",
  "depreciation",
  "depletion",
  "amortization",
  "casualtyLoss",
  "nonRecurringIncome",
  "nonRecurringLoss",
];
const SHARED: readonly Figure[] = ["distributions", "mealsAndTravel", "shortTermDebt"];
const fieldsForForm: Record<BusinessTaxForm, readonly Figure[]> = {
  schedule_c: ["homeOffice", "mealsAndTravel"],
  form_1065: ["guaranteedPayments", ...SHARED],
  form_1120s: ["officerCompensation", ...SHARED],
  form_1120: ["officerCompensation", ...SHARED],
};

/** Losses are entered too, so most figures have no bounds. */
const BOUNDS: { [Key in Figure]?: { min: number; max: number; step: number; description?: string } } = {
  months: { min: 1, max: 12, step: 1 },
  ownershipPercent: {
    min: 0,
    max: 100,
    step: 0.01,
    description: "Use this analysis for ownership of at least 25%.",
  },
};

interface SelfEmploymentProps {
  draft: SelfEmploymentIncomeDraft;
  onChange: (change: (draft: SelfEmploymentIncomeDraft) => SelfEmploymentIncomeDraft) => void;
}

/** What a business leaves its owner, from the tax return. */
export const SelfEmployment = preloadable(function SelfEmployment({ draft, onChange }: SelfEmploymentProps) {
  const set = (changed: Partial<SelfEmploymentIncomeDraft>) => onChange((current) => ({ ...current, ...changed }));
  const { taxForm } = draft;
  const setFigure = (index: number, figure: Figure, value: number) =>
    onChange((current) => ({
      ...current,
      taxYears: current.taxYears.map((year, position) => (position === index ? { ...year, [figure]: value } : year)),
    }));
  return (
    <div className="flex flex-col gap-8">
      <Frame>
        <FrameHeader>
          <FrameTitle>Business & Tax Return</FrameTitle>
          <FrameDescription>
            Enter income from the tax return. For 1099 commission, use the complete Schedule C rather than the 1099
            alone.
          </FrameDescription>
        </FrameHeader>
        <FramePanel className="flex flex-col gap-4">
          <ChoiceField
            label="Tax form"
            choices={TAX_FORMS}
            value={taxForm}
            onChange={(form) => set({ taxForm: form })}
          />
          <FieldGrid>
            <DateField
              label="Business start date"
              value={draft.businessStartDate}
              onChange={(businessStartDate) => set({ businessStartDate })}
            />
            <DateField
              label="Ownership start date"
              value={draft.ownershipStartDate}
              onChange={(ownershipStartDate) => set({ ownershipStartDate })}
            />
          </FieldGrid>
        </FramePanel>
      </Frame>
      <div>
        <h2 className="text-base font-semibold">Tax-Return Cash Flow</h2>
        <p className="text-muted-foreground">
          Enter values from the signed return, including negative losses. Record ownership for each year.
        </p>
      </div>
      {draft.taxYears.map((year, index) => (
        <Frame key={year.year}>
          <FrameHeader>
            <FrameTitle>{year.year}</FrameTitle>
            <FrameDescription>{ANALYSES[taxForm]}</FrameDescription>
          </FrameHeader>
          <FramePanel>
            {/* One of the fields has a line of explanation above it. */}
            <FieldGrid className="items-end">
              {[...commonFields, ...fieldsForForm[taxForm]].map((figure) => (
                <FigureField
                  key={figure}
                  label={LABELS[figure]}
                  step={0.01}
                  {...BOUNDS[figure]}
                  value={year[figure]}
                  onChange={(value) => setFigure(index, figure, value)}
                />
              ))}
            </FieldGrid>
          </FramePanel>
        </Frame>
      ))}
    </div>
  );
});
