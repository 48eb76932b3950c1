import { LOAN_STAGE_LABELS, LOAN_STATE_LABELS } from "@velto/loan/loan-lifecycle";
import { DescriptionDetails, DescriptionList, DescriptionTerm } from "@velto/ui/components/description-list";
import { wholeDollarText } from "@velto/utils/money";
import type { SnapshotCall } from "@velto/voice/state/snapshot";
import type { ReactNode } from "react";
import { Link } from "@/lib/navigation/link";
import type { CallDetails, CallInfo } from "./call-details";

type LinkedLoan = NonNullable<CallInfo["loanWithRelations"]>;

const addressOf = ({ subjectProperty: property }: LinkedLoan): string =>
  [property?.streetAddress, property?.city, property?.state?.toUpperCase(), property?.zip].filter(Boolean).join(", ");

function amountOf({ activeScenario }: LinkedLoan): string | undefined {
  const cents = activeScenario?.baseLoanAmountCents;
  return cents === undefined ? undefined : wholeDollarText(cents / 100);
}

interface LoanInfoProps {
  call: SnapshotCall;
  details: CallDetails;
}

/** Shows who is calling, and about which loan. */
export function LoanInfo({ call, details: { info, phone, loanKey } }: LoanInfoProps) {
  const loan = info?.loanWithRelations;
  const link = loanKey && (
    <Link href={`/loans/${encodeURIComponent(loanKey)}`} className="underline underline-offset-4 hover:text-primary">
      {loanKey}
    </Link>
  );
  return (
    <DescriptionList dense>
      <Fact name="Phone">{phone ?? "Unknown"}</Fact>
      <Fact name="Loan">{link || loan?.loanNumber || missingLoan(call, info)}</Fact>
      {loan && (
        <>
          <Fact name="Stage">{LOAN_STAGE_LABELS[loan.stage]}</Fact>
          <Fact name="Status">{LOAN_STATE_LABELS[loan.state]}</Fact>
          <Fact name="Property">{addressOf(loan) || "Not Provided"}</Fact>
          <Fact name="Loan Amount">{amountOf(loan) ?? "Not Provided"}</Fact>
        </>
      )}
    </DescriptionList>
  );
}

function missingLoan({ voiceCallId }: SnapshotCall, info: CallInfo | undefined): string {
  if (!info && voiceCallId) return "Loading Call Details…";
  return info?.voiceCall.loanId ? "Unavailable" : "No Linked Loan";
}

const Fact = ({ name, children }: { name: string; children: ReactNode }) => (
  <>
    <DescriptionTerm>{name}</DescriptionTerm>
    <DescriptionDetails className="tabular-nums">{children}</DescriptionDetails>
  </>
);
