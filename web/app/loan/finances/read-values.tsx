import { api } from "@velto/backend/convex/_generated/api";
import { Button } from "@velto/ui/components/button";
import { dollarText } from "@velto/utils/money";
import type { FunctionArgs, FunctionReturnType } from "convex/server";
import { format } from "date-fns";
import { readDate, readPastedDate } from "@/components/inputs/date-text";
import { useQuery } from "@/lib/data/queries";

const { listReadFor } = api.loanDocumentWorkspace;
type Read = FunctionReturnType<typeof listReadFor>[number];

/** A value that a document holds for a field of the form. */
export interface ReadValue {
  label: string;
  value: number;
  /** Of the document. */
  title: string;
  /** The form says the same. */
  isEntered: boolean;
  use: () => unknown;
}

interface ReadValuesProps {
  entity: FunctionArgs<typeof listReadFor>["entity"];
  /** The latest paper comes first. */
  valuesIn: (documents: readonly Read[]) => (ReadValue | undefined)[];
}

/** Up to which day a paper tells, as different kinds name it. */
const DAYS = ["statement_date", "pay_period_end_date", "pay_date"];

function dayOf({ values }: Read): string {
  for (const key of DAYS) {
    const day = readPastedDate(String(values[key]));
    if ("value" in day && day.value) return day.value;
  }
  return "";
}

/** What the documents of an account or a job say, beside what was entered. Nothing where there are none. */
export function ReadValues({ entity, valuesIn }: ReadValuesProps) {
  const documents = useQuery(listReadFor, { entity });
  // Borrowers send January's statement after February's.
  const latestFirst = documents?.toSorted((a, b) => dayOf(b).localeCompare(dayOf(a))) ?? [];
  const values = valuesIn(latestFirst).filter((value) => value !== undefined);
  if (values.length === 0) return null;
  return (
    <section aria-label="From documents" className="flex w-full flex-col gap-2 rounded-xl border px-3 py-2.5">
      <h3 className="text-xs text-muted-foreground">From Documents</h3>
      {values.map(({ label, value, ...read }) => (
        <div key={`${label} ${read.title}`} className="flex min-h-7 items-center gap-3 text-sm">
          <span className="min-w-0 flex-1">
            <span className="block truncate">{label}</span>
            <span className="block truncate text-xs text-muted-foreground">{read.title}</span>
          </span>
          <span className="tabular-nums">{dollarText(value)}</span>
          {read.isEntered ? (
            <span className="w-12 text-center text-xs text-muted-foreground">Entered</span>
          ) : (
            <Button
              size="xs"
              variant="outline"
              className="w-12"
              aria-label={`Use ${dollarText(value)}`}
              onClick={() => read.use()}
            >
              Use
            </Button>
          )}
        </div>
      ))}
    </section>
  );
}

/** The amount that the latest paper has under a name, with that paper's day. */
export function amountAs(documents: readonly Read[], key: string): { value: number; title: string } | undefined {
  for (const document of documents) {
    const value = document.values[key];
    const day = readDate(dayOf(document));
    const title = day ? `${format(day, "M/d/yyyy")} · ${document.title}` : document.title;
    if (typeof value === "number") return { value, title };
  }
  return undefined;
}
