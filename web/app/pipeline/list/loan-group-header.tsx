import { salesStage } from "@velto/loan/derived-standing";
import { LOAN_GROUP_ICON_COLORS } from "@velto/loan/loan-lifecycle";
import { CalendarOne16 } from "@velto/ui/components/icons/16px/calendar-one";
import { ChevronTriangle16 } from "@velto/ui/components/icons/16px/chevron-triangle";
import { cn } from "@velto/ui/lib/parts/cn";
import { LoanSalesIcon, LoanStageIcon, LoanStateIcon } from "@/app/pipeline/entry/lifecycle-icons";
import { getGroupLabel, type LoanGroup, type LoanGrouping } from "./loan-groups";
import type { LoanRow } from "@/lib/records/loan-lists";
import { LOAN_GROUP_HEADER } from "./loan-list-look";

interface LoanGroupHeaderProps {
  group: LoanGroup;
  groupBy: LoanGrouping;
  today: number;
  isExpanded: boolean;
  onToggle: () => void;
}

/** Opens and closes a group of loans, and stays in view while its loans scroll by. */
export function LoanGroupHeader({ group, groupBy, today, isExpanded, onToggle }: LoanGroupHeaderProps) {
  const count = group.rows.length;
  return (
    <button
      type="button"
      aria-expanded={isExpanded}
      onClick={onToggle}
      className={cn(
        LOAN_GROUP_HEADER,
        "sticky top-0 z-10 text-start outline-none focus-visible:ring-2 focus-visible:ring-ring focus-visible:ring-inset",
      )}
    >
      <ChevronTriangle16
        aria-hidden="true"
        className={cn("size-4 shrink-0 text-muted-foreground", !isExpanded && "-rotate-90")}
      />
      <GroupIcon loan={group.rows[0]!} groupBy={groupBy} />
      <span className="truncate font-medium">{getGroupLabel(group.rows[0], groupBy, today)}</span>
      <span title={`${count} loaded loans`} className="text-xs text-muted-foreground tabular-nums">
        {count}
      </span>
    </button>
  );
}

function GroupIcon({ loan, groupBy }: { loan: LoanRow; groupBy: LoanGrouping }) {
  const shared = { "aria-hidden": true, className: "size-4 shrink-0" };
  switch (groupBy) {
    case "state":
      return <LoanStateIcon state={loan.state} {...shared} />;
    case "salesMilestone": {
      const milestone = salesStage(loan);
      if (milestone) return <LoanSalesIcon milestone={milestone} {...shared} />;
      return <LoanStageIcon stage={loan.stage} {...shared} />;
    }
    case "stage":
      return <LoanStageIcon stage={loan.stage} {...shared} />;
    case "pipelineStatus":
      return (
        <LoanStageIcon
          stage={loan.stage}
          {...shared}
          className={cn(shared.className, LOAN_GROUP_ICON_COLORS[loan.pipelineStatus])}
        />
      );
    default: {
      const color = groupBy === "closedAt" ? LOAN_GROUP_ICON_COLORS.postClosing : "text-muted-foreground";
      return <CalendarOne16 {...shared} className={cn(shared.className, color)} />;
    }
  }
}
