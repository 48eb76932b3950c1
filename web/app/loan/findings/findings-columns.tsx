import { Badge } from "@velto/ui/components/badge";
import { Loader } from "@velto/ui/components/loader";
import { StatusDot } from "@velto/ui/components/status-dot";
import { Timestamp } from "@velto/ui/components/timestamp";
import { titleWords } from "@velto/utils/title";
import { createAppColumnHelper } from "@/components/table/column-helper";
import type { Finding } from "../pending/pending-requests";
import { getDecisionColor, productName, shownTime } from "./finding-facts";

const helper = createAppColumnHelper<Finding>();

const DOTS = { green: "READY", yellow: "WARNING", red: "ERROR" } as const;

function resultText({ status, decision }: Finding): string {
  if (status === "pending") return "Running...";
  if (status === "error") return "Error";
  return titleWords(decision) || "Imported report";
}

export const findingsColumns = helper.columns([
  helper.accessor("provider", {
    header: "Product",
    hideHeader: true,
    width: "fill",
    minWidth: 160,
    cell: ({ row: { original: finding } }) => (
      <div className="flex min-w-0 items-center gap-3">
        <span className="flex size-4 shrink-0 items-center justify-center">
          {finding.status === "pending" ? (
            <Loader role="status" aria-label="Running findings" className="size-4" />
          ) : (
            <StatusDot status={finding.status === "error" ? "ERROR" : DOTS[getDecisionColor(finding.decision)]} />
          )}
        </span>
        <div className="flex min-w-0 flex-col text-sm/5">
          <span className="truncate font-medium">{productName(finding.provider)}</span>
          <span className="truncate text-muted-foreground">{resultText(finding)}</span>
        </div>
      </div>
    ),
  }),
  helper.accessor("status", {
    header: "Status",
    align: "right",
    width: "fit",
    minWidth: 88,
    cell: ({ getValue }) => (
      <Badge color={getValue() === "error" ? "red" : "gray"} className="shrink-0">
        {getValue() === "success" ? "Completed" : titleWords(getValue())}
      </Badge>
    ),
  }),
  helper.accessor("collateralRelief", {
    header: "Relief",
    align: "right",
    width: "fit",
    minWidth: 60,
    cell: ({ row: { original: finding } }) =>
      finding.collateralRelief === "Eligible" && (
        <Badge color="green" className="shrink-0">
          {finding.provider === "fannie-mae" ? "PIW" : "ACE"}
        </Badge>
      ),
  }),
  helper.accessor("_creationTime", {
    header: "Created",
    align: "right",
    width: "fit",
    minWidth: 112,
    cell: ({ row }) => <Timestamp className="text-muted-foreground" date={shownTime(row.original)} />,
  }),
]);
