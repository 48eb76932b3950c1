import { LOAN_STAGE_LABELS } from "@velto/backend/validators/loan-lifecycle";
import { Badge } from "@velto/ui/components/badge";
import { CHECKBOX_BASE, CHECKBOX_COLORS, CheckIcon } from "@velto/ui/components/checkbox";
import { CalendarOne16 } from "@velto/ui/components/icons/16px/calendar-one";
import { Timestamp } from "@velto/ui/components/timestamp";
import { cn } from "@velto/ui/lib/cn";
import { type ReactNode, use } from "react";
import { LoanStageIcon } from "@/components/loans/lifecycle-icons";
import { nextAppointmentFormatter } from "@/lib/loans/dates";
import type { LoanRow } from "@/lib/loans/loan-row";
import { AssignedLoanOfficer, LeadSourceBadge, LoanPurposeBadge } from "./loan-badges";
import { LoanSelectionContext, useIsSelected } from "./loan-selection";

interface LoanColumn {
  id: string;
  header: string;
  className?: string;
  cell: (loan: LoanRow) => ReactNode;
}

const QUIET = "text-muted-foreground";

/** What a wide row shows, from left to right. */
export const loanDisplayColumns: readonly LoanColumn[] = [
  {
    id: "select",
    header: "Select",
    className: "justify-center",
    cell: (loan) => <SelectLoan loan={loan} />,
  },
  {
    id: "subjectPropertyState",
    header: "State",
    cell: ({ subjectPropertyState }) => (
      <Badge color="gray" className="px-1.5">
        {subjectPropertyState?.toUpperCase() || "—"}
      </Badge>
    ),
  },
  {
    id: "identifier",
    header: "Loan",
    className: `font-mono text-xs ${QUIET}`,
    cell: ({ identifier, loanNumber }) => (
      <span title={identifier ?? loanNumber} className="truncate">
        {identifier ?? loanNumber}
      </span>
    ),
  },
  {
    id: "stageDisplay",
    header: "Loan Stage",
    className: "justify-center",
    cell: ({ stage }) => (
      <LoanStageIcon stage={stage} role="img" aria-hidden={false} aria-label={LOAN_STAGE_LABELS[stage]} />
    ),
  },
  {
    id: "borrower",
    header: "Name",
    className: "gap-2 px-1",
    cell: ({ borrowerName, shortSummary }) => (
      <>
        <span title={borrowerName} className="min-w-0 shrink truncate font-medium">
          {borrowerName}
        </span>
        {shortSummary && <span className={`min-w-0 shrink-[9999] truncate text-xs ${QUIET}`}>{shortSummary}</span>}
      </>
    ),
  },
  {
    id: "nextAppointmentDisplay",
    header: "Next Appointment",
    className: `gap-1.5 tabular-nums ${QUIET}`,
    cell: ({ nextAppointmentAt }) => nextAppointmentAt !== undefined && <NextAppointment at={nextAppointmentAt} />,
  },
  {
    id: "leadProvider",
    header: "Lead Source",
    cell: ({ leadSource }) => <LeadSourceBadge leadProvider={leadSource} />,
  },
  { id: "purpose", header: "Purpose", cell: ({ purpose }) => <LoanPurposeBadge purpose={purpose} /> },
  {
    id: "lastContactedAt",
    header: "Last Contacted",
    className: `justify-end whitespace-nowrap tabular-nums ${QUIET}`,
    cell: ({ lastContactedAt }) => (lastContactedAt === undefined ? "-" : <Timestamp date={lastContactedAt} />),
  },
  {
    id: "creationTimeDisplay",
    header: "Created / Funded",
    className: `justify-end whitespace-nowrap tabular-nums ${QUIET}`,
    cell: ({ closedAt, receivedAt }) => (
      <span title={closedAt === undefined ? "Created" : "Funded"}>
        <Timestamp date={closedAt ?? receivedAt} />
      </span>
    ),
  },
  {
    id: "assignedLoanOfficer",
    header: "Loan Officer",
    className: "justify-end",
    cell: (loan) => <AssignedLoanOfficer loan={loan} />,
  },
];

export function NextAppointment({ at }: { at: number }) {
  return (
    <>
      <CalendarOne16 aria-hidden="true" className="size-4 shrink-0" />
      <span className="truncate">{nextAppointmentFormatter.format(at)}</span>
    </>
  );
}

/**
 * Chooses the loan for bulk actions. It fills its cell, so that a click beside the box doesn't open the loan, and it is a
 * plain button, since the list draws one for every row that scrolls by.
 */
function SelectLoan({ loan }: { loan: LoanRow }) {
  const { selection, isDisabled } = use(LoanSelectionContext);
  const isSelected = useIsSelected(loan._id);
  return (
    <button
      type="button"
      // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role
      role="checkbox"
      aria-checked={isSelected}
      aria-label={`Select ${loan.borrowerName}`}
      disabled={isDisabled}
      data-disabled={isDisabled ? "" : undefined}
      data-checked={isSelected ? "" : undefined}
      onClick={(event) => {
        // The row around it is a link.
        event.preventDefault();
        event.stopPropagation();
        selection.toggle(loan._id);
      }}
      className="group/checkbox grid size-8 place-items-center outline-none"
    >
      <span
        className={cn(
          CHECKBOX_COLORS["dark/neutral"],
          CHECKBOX_BASE,
          "invisible group-focus-within/loan:visible group-hover/loan:visible group-focus-visible/loan:visible group-data-checked/checkbox:visible pointer-coarse:visible",
        )}
      >
        {isSelected && <CheckIcon />}
      </span>
    </button>
  );
}
