import { Badge } from "@velto/ui/components/badge";
import { CalendarToday16 } from "@velto/ui/components/icons/16px/calendar-today";
import { Lightning16 } from "@velto/ui/components/icons/16px/lightning";
import { wholeDollarText } from "@velto/utils/money";
import { createAppColumnHelper } from "@/components/table/column-helper";
import { OFFICERS, type SampleLoan, STAGES } from "./sample-loans";

const helper = createAppColumnHelper<SampleLoan>();

const day = new Intl.DateTimeFormat("en-US", { month: "short", day: "numeric", timeZone: "UTC" });

const toOptions = (values: readonly string[]) => values.map((value) => ({ value, label: value }));

/** Twelve columns of every kind. */
export const createLoanColumns = (onOfficerChange: (loan: SampleLoan, officer: string) => void) =>
  helper.columns([
    helper.display({
      id: "select",
      header: "Select",
      hideHeader: true,
      width: 40,
      cell: ({ cell }) => <cell.CheckboxCell />,
    }),
    helper.accessor("loanNumber", {
      header: "Loan",
      width: 88,
      cell: ({ cell, getValue }) => <cell.TextCell className="font-mono text-xs">{getValue()}</cell.TextCell>,
    }),
    helper.accessor("borrower", {
      header: "Borrower",
      width: "fill",
      minWidth: 160,
      filter: { type: "text" },
      meta: { orderable: true },
      cell: ({ cell, getValue }) => <cell.TextCell className="font-medium">{getValue()}</cell.TextCell>,
    }),
    helper.accessor("stage", {
      header: "Stage",
      width: 120,
      filter: { type: "enum", icon: <Lightning16 />, options: toOptions(STAGES) },
      meta: { groupOrders: ["updatedAt"] },
      cell: ({ getValue }) => <Badge color="blue">{getValue()}</Badge>,
    }),
    helper.accessor("state", { header: "State", align: "center", width: 76, filter: { type: "enum" } }),
    helper.accessor("purpose", { header: "Purpose", minWidth: 104, filter: { type: "enum" } }),
    helper.accessor("leadSource", { header: "Lead Source", minWidth: 112, filter: { type: "enum" } }),
    helper.accessor("officer", {
      header: "Loan Officer",
      width: 136,
      meta: { groupOrders: ["updatedAt", "borrower"] },
      cell: ({ cell, getValue, row }) => (
        <cell.ComboboxCell
          label="Loan Officer"
          options={toOptions(OFFICERS)}
          value={getValue()}
          onValueChange={(officer) => onOfficerChange(row.original, String(officer))}
        />
      ),
    }),
    helper.accessor("creditScore", { header: "Credit", align: "right", width: 84, filter: { type: "number" } }),
    helper.accessor("rate", {
      header: "Rate",
      align: "right",
      width: 84,
      cell: ({ cell, getValue }) => (
        <cell.TextCell className="tabular-nums">{`${getValue().toFixed(3)}%`}</cell.TextCell>
      ),
    }),
    helper.accessor("closingAt", {
      header: "Closing",
      align: "right",
      width: 92,
      filter: { type: "date", icon: <CalendarToday16 /> },
      cell: ({ cell, getValue }) => {
        const closingAt = getValue();
        return <cell.TextCell>{closingAt === undefined ? undefined : day.format(closingAt)}</cell.TextCell>;
      },
    }),
    helper.accessor("amount", {
      header: "Amount",
      align: "right",
      width: 108,
      meta: { orderable: true },
      cell: ({ cell, getValue }) => (
        <cell.TextCell className="font-medium tabular-nums">{wholeDollarText(getValue())}</cell.TextCell>
      ),
    }),
  ]);
