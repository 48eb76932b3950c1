import type { DocumentField } from "./types";

const RECURRING_FREQUENCIES = ["Weekly", "Monthly", "Quarterly", "Annually"];
const AGREEMENT_TYPES = ["Modification", "Forbearance", "Repayment Plan", "Reinstatement"];
const EMPLOYMENT_STATUSES = ["Active", "Inactive", "On Leave", "Unknown"];
// Pay stubs and electronic reports name the same periods in two ways.
const PAYSTUB_PERIODS = ["Hourly", "Weekly", "Bi-Weekly", "Semi-Monthly", "Monthly", "Annually"];
const REPORTED_PERIODS = ["Hourly", "Weekly", "Biweekly", "Semimonthly", "Monthly", "Annual"];

const optional = (field: DocumentField): DocumentField => ({ ...field, optional: true });

/** The fields of a payment history; `source` says where it was read, `payments` what was paid. */
function paymentHistory(source: string, payments = "payments"): DocumentField[] {
  return [
    {
      key: "history_start_date",
      label: "Payment History Start Date",
      type: "date",
      description: `The first payment date ${source}.`,
    },
    {
      key: "history_end_date",
      label: "Payment History End Date",
      type: "date",
      description: `The most recent payment date ${source}.`,
    },
    {
      key: "months_covered",
      label: "Months Covered",
      type: "number",
      description: `The number of consecutive monthly ${payments} ${source}.`,
    },
    {
      key: "history_has_gaps",
      label: "History Has Gaps",
      type: "boolean",
      description: "Whether any month in the payment history is missing.",
    },
    ...[
      ["late_30_days_count", "30-Day Late Payments", "30 days"],
      ["late_60_days_count", "60-Day Late Payments", "60 days"],
      ["late_90_plus_days_count", "90-Day Late Payments", "90 days"],
    ].map(([key, label, days]): DocumentField => ({
      key: key!,
      label: label!,
      type: "number",
      description: `The number of ${payments} made at least ${days} late.`,
    })),
  ];
}

export const alimonyCourtOrderFields: readonly DocumentField[] = [
  {
    key: "financial_institution_name",
    label: "Financial Institution",
    type: "text",
    description: "The institution through which the obligation is paid.",
    optional: true,
  },
  {
    key: "account_number_last_four",
    label: "Account Number Last Four",
    type: "text",
    description: "The last four digits of the account that receives the payments.",
    optional: true,
  },
  {
    key: "borrower_name",
    label: "Recipient Name",
    type: "text",
    description: "The name of the borrower should match the recipient name in the court order.",
  },
  {
    key: "recurring_dollar_amount",
    label: "Dollar Amount",
    type: "number",
    description: "The court-ordered dollar amount of the recurring obligation to be paid to the recipient.",
  },
  {
    key: "recurring_frequency",
    label: "Recurring Frequency",
    type: "enum",
    description: "How often the obligation is paid.",
    options: RECURRING_FREQUENCIES,
  },
  { key: "start_date", label: "Start Date", type: "date", description: "The date on which the obligation begins." },
  {
    key: "end_date",
    label: "End Date",
    type: "date",
    description: "The date on which the obligation ends.",
    optional: true,
  },
];

export const alimonyAwardLetterFields: readonly DocumentField[] = [
  {
    key: "recipient_name",
    label: "Recipient Name",
    type: "text",
    description: "The name of the borrower should match the recipient name in the award letter.",
  },
  {
    key: "recurring_dollar_amount",
    label: "Dollar Amount",
    type: "number",
    description: "The court-ordered dollar amount of the recurring obligation to be paid to the recipient.",
  },
  {
    key: "recurring_frequency",
    label: "Recurring Frequency",
    type: "enum",
    description: "How often the obligation is paid.",
    options: RECURRING_FREQUENCIES,
  },
];

export const bankStatementFields = paymentHistory("supported by the statements", "mortgage payments").map(optional);
export const canceledCheckFields = paymentHistory("supported by the canceled checks");
export const paymentHistoryFields = paymentHistory("in the documented history");
export const servicerHistoryFields = paymentHistory("in the servicer history");

export const hardshipAgreementFields: readonly DocumentField[] = [
  { key: "agreement_date", label: "Agreement Date", type: "date", description: "The date of the current agreement." },
  {
    key: "agreement_type",
    label: "Agreement Type",
    type: "enum",
    description: "The kind of relief that the agreement grants.",
    options: AGREEMENT_TYPES,
  },
  {
    key: "required_monthly_payment",
    label: "Required Monthly Payment",
    type: "number",
    description: "The monthly payment that the agreement requires.",
  },
];

export const payoffStatementFields: readonly DocumentField[] = [
  { key: "statement_date", label: "Statement Date", type: "date", description: "The date of the payoff statement." },
  {
    key: "payoff_amount",
    label: "Payoff Amount",
    type: "number",
    description: "The amount that pays off the mortgage.",
  },
  {
    key: "good_through_date",
    label: "Good Through Date",
    type: "date",
    description: "The date through which the payoff amount is valid.",
  },
];

export const mortgageStatementFields: readonly DocumentField[] = [
  {
    key: "borrower_name",
    label: "Borrower Name",
    type: "text",
    description: "The borrower's name on the mortgage account.",
  },
  {
    key: "property_address",
    label: "Property Address",
    type: "text",
    description: "The address of the mortgaged property.",
  },
  { key: "statement_date", label: "Statement Date", type: "date", description: "The date of the mortgage statement." },
  {
    key: "unpaid_principal_balance",
    label: "Unpaid Principal Balance",
    type: "number",
    description: "The principal that is still owed.",
  },
  {
    key: "required_monthly_payment",
    label: "Required Monthly Payment",
    type: "number",
    description: "The required monthly payment, including escrow when applicable.",
  },
  {
    key: "payment_due_date",
    label: "Payment Due Date",
    type: "date",
    description: "The date on which the next payment is due.",
  },
  {
    key: "servicer_name",
    label: "Servicer Name",
    type: "text",
    description: "The mortgage servicer's name.",
    optional: true,
  },
  {
    key: "escrow_amount",
    label: "Escrow Amount",
    type: "number",
    description: "The part of the payment that goes into escrow.",
    optional: true,
  },
  {
    key: "account_status",
    label: "Account Status",
    type: "text",
    description: "The current payment, delinquency, forbearance, or repayment-plan status.",
    optional: true,
  },
  ...paymentHistory("shown on the statement").map(optional),
];

export const verificationOfMortgageFields: readonly DocumentField[] = [
  {
    key: "borrower_name",
    label: "Borrower Name",
    type: "text",
    description: "The borrower's name on the mortgage account.",
  },
  {
    key: "property_address",
    label: "Property Address",
    type: "text",
    description: "The address of the mortgaged property.",
  },
  {
    key: "statement_date",
    label: "Verification Date",
    type: "date",
    description: "The date on which the servicer verified the account.",
  },
  {
    key: "unpaid_principal_balance",
    label: "Unpaid Principal Balance",
    type: "number",
    description: "The principal that is still owed.",
  },
  {
    key: "required_monthly_payment",
    label: "Required Monthly Payment",
    type: "number",
    description: "The required monthly payment on the account.",
  },
  {
    key: "payment_due_date",
    label: "Payment Due Date",
    type: "date",
    description: "The date on which the next payment is due.",
  },
  ...paymentHistory("in the verified history"),
  {
    key: "servicer_name",
    label: "Servicer Name",
    type: "text",
    description: "The mortgage servicer's name.",
    optional: true,
  },
  {
    key: "account_status",
    label: "Account Status",
    type: "text",
    description: "The current payment, delinquency, forbearance, or repayment-plan status.",
    optional: true,
  },
];

export const paystubFields: readonly DocumentField[] = [
  {
    key: "employer_name",
    label: "Employer Name",
    type: "text",
    description: "The employer's name on the pay stub.",
    optional: true,
  },
  { key: "pay_date", label: "Pay Date", type: "date", description: "The date the pay was issued." },
  {
    key: "year_to_date_gross_earnings",
    label: "Year to Date Gross Earnings",
    type: "number",
    description: "The gross earnings of the year so far.",
  },
  {
    key: "pay_period_end_date",
    label: "Pay Period End Date",
    type: "date",
    description: "The last day of the pay period.",
  },
  {
    key: "rate_of_pay",
    label: "Rate of Pay",
    type: "number",
    description: "The pay for each period of the pay rate type.",
  },
  {
    key: "pay_rate_type",
    label: "Pay Rate Type",
    type: "enum",
    description: "The period that the rate of pay is for.",
    options: PAYSTUB_PERIODS,
  },
  {
    key: "year_to_date_overtime",
    label: "YTD Overtime",
    type: "number",
    description: "The overtime paid this year so far.",
  },
  { key: "year_to_date_bonus", label: "YTD Bonus", type: "number", description: "The bonuses paid this year so far." },
  {
    key: "year_to_date_commissions",
    label: "YTD Commissions",
    type: "number",
    description: "The commissions paid this year so far.",
  },
  {
    key: "year_to_date_other_earnings",
    label: "YTD Other Earnings",
    type: "number",
    description: "Earnings of any other kind paid this year so far.",
  },
];

export const w2Fields: readonly DocumentField[] = [
  {
    key: "employer_name",
    label: "Employer Name",
    type: "text",
    description: "The employer's name on the statement.",
    optional: true,
  },
  {
    key: "tax_year",
    label: "Tax Year",
    type: "number",
    description: "The calendar year reported by the Wage and Tax Statement.",
  },
];

export const writtenVoeFields: readonly DocumentField[] = [
  {
    key: "employer_name",
    label: "Employer Name",
    type: "text",
    description: "The name of the employer who completed the verification.",
    optional: true,
  },
];

export const electronicVerificationFields: readonly DocumentField[] = [
  {
    key: "report_as_of_date",
    label: "Report As Of Date",
    type: "date",
    description: "The date up to which the report is current.",
  },
  { key: "employer_name", label: "Employer Name", type: "text", description: "The employer's name in the report." },
  {
    key: "employment_status",
    label: "Employment Status",
    type: "enum",
    description: "Whether the borrower still works for the employer.",
    options: EMPLOYMENT_STATUSES,
  },
  {
    key: "employment_start_date",
    label: "Employment Start Date",
    type: "date",
    description: "The first day of this employment.",
  },
  { key: "job_title", label: "Job Title", type: "text", description: "The borrower's position." },
  {
    key: "base_pay_rate",
    label: "Base Pay Rate",
    type: "number",
    description: "The base pay for each base pay period.",
  },
  {
    key: "base_pay_period",
    label: "Base Pay Period",
    type: "enum",
    description: "The period that the base pay rate is for.",
    options: REPORTED_PERIODS,
  },
  {
    key: "average_hours_per_week",
    label: "Average Hours Per Week",
    type: "number",
    description: "The hours worked in an average week.",
  },
  {
    key: "year_to_date_through_date",
    label: "Year To Date Through Date",
    type: "date",
    description: "The ending date for the year-to-date earnings totals.",
  },
  {
    key: "year_to_date_gross_earnings",
    label: "Year To Date Gross Earnings",
    type: "number",
    description: "The gross earnings paid in the current year so far.",
  },
  {
    key: "year_to_date_base_earnings",
    label: "Year To Date Base Earnings",
    type: "number",
    description: "The base earnings paid in the current year so far.",
  },
  {
    key: "year_to_date_overtime",
    label: "Year To Date Overtime",
    type: "number",
    description: "The overtime paid in the current year so far.",
  },
  {
    key: "year_to_date_bonus",
    label: "Year To Date Bonus",
    type: "number",
    description: "The bonuses paid in the current year so far.",
  },
  {
    key: "year_to_date_commissions",
    label: "Year To Date Commissions",
    type: "number",
    description: "The commissions paid in the current year so far.",
  },
  {
    key: "year_to_date_other_earnings",
    label: "Year To Date Other Earnings",
    type: "number",
    description: "The other earnings paid in the current year so far.",
  },
  {
    key: "prior_year_gross_earnings",
    label: "Prior Year Gross Earnings",
    type: "number",
    description: "The gross earnings paid in the prior calendar year.",
  },
  {
    key: "prior_year_overtime",
    label: "Prior Year Overtime",
    type: "number",
    description: "The overtime paid in the prior calendar year.",
  },
  {
    key: "prior_year_bonus",
    label: "Prior Year Bonus",
    type: "number",
    description: "The bonuses paid in the prior calendar year.",
  },
  {
    key: "prior_year_commissions",
    label: "Prior Year Commissions",
    type: "number",
    description: "The commissions paid in the prior calendar year.",
  },
  {
    key: "prior_year_other_earnings",
    label: "Prior Year Other Earnings",
    type: "number",
    description: "The other earnings paid in the prior calendar year.",
  },
  {
    key: "second_prior_year_gross_earnings",
    label: "Second Prior Year Gross Earnings",
    type: "number",
    description: "The gross earnings paid two calendar years ago.",
  },
  {
    key: "second_prior_year_overtime",
    label: "Second Prior Year Overtime",
    type: "number",
    description: "The overtime paid two calendar years ago.",
  },
  {
    key: "second_prior_year_bonus",
    label: "Second Prior Year Bonus",
    type: "number",
    description: "The bonuses paid two calendar years ago.",
  },
  {
    key: "second_prior_year_commissions",
    label: "Second Prior Year Commissions",
    type: "number",
    description: "The commissions paid two calendar years ago.",
  },
  {
    key: "second_prior_year_other_earnings",
    label: "Second Prior Year Other Earnings",
    type: "number",
    description: "The other earnings paid two calendar years ago.",
  },
];
