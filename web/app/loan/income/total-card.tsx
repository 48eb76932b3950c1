import {
  Collapsible,
  CollapsibleArrow,
  CollapsibleContent,
  CollapsibleTrigger,
} from "@velto/ui/components/collapsible";
import { CircleInfo16 } from "@velto/ui/components/icons/16px/circle-info";
import { TriangleExclamation } from "@velto/ui/components/icons/16px/triangle-exclamation";
import { dollarText } from "@velto/utils/money";
import { Figure } from "@/components/figure";
import type { IncomeSummary } from "./income-summary";

const ICONS = {
  error: <TriangleExclamation aria-hidden="true" className="text-destructive" />,
  warning: <TriangleExclamation aria-hidden="true" className="text-warning" />,
  info: <CircleInfo16 aria-hidden="true" className="text-info" />,
};

const CARD = "rounded-2xl border bg-card px-4 py-3 shadow-xs";

/** What a job counts with, and why. */
export function TotalCard({ summary: { rows, messages } }: { summary: IncomeSummary }) {
  return (
    <div className="flex flex-col gap-3 pb-8">
      <div className={CARD}>
        {rows ? (
          <dl className="grid grid-cols-[1fr_auto] gap-x-4 gap-y-1.5">
            {rows.map(({ label, amount }) => (
              <div key={label} className="contents">
                <dt className="text-muted-foreground">{label}</dt>
                <dd className="text-right">
                  <Figure>{dollarText(amount)}</Figure>
                </dd>
              </div>
            ))}
            <div className="col-span-full my-1 border-t" />
            <dt className="font-medium">Total Monthly Income</dt>
            <dd className="text-right">
              <Figure className="font-medium">{dollarText(rows.reduce((sum, { amount }) => sum + amount, 0))}</Figure>
            </dd>
          </dl>
        ) : (
          <p className="text-muted-foreground">Complete the required inputs to preview qualifying income.</p>
        )}
      </div>
      {messages.map(({ type, message, calculationSteps }) => (
        <div key={message} className={CARD}>
          <div className="flex gap-2.5">
            <span className="flex h-lh shrink-0 items-center [&_svg]:size-4">{ICONS[type]}</span>
            <p className="min-w-0 wrap-anywhere">{message}</p>
          </div>
          {calculationSteps.length > 0 && (
            <Collapsible defaultOpen={type !== "info"} className="mt-2 pl-6.5">
              <CollapsibleTrigger className="flex items-center gap-1 text-xs font-medium text-muted-foreground">
                Calculation Details
                <CollapsibleArrow />
              </CollapsibleTrigger>
              <CollapsibleContent>
                <ol className="flex flex-col gap-1 pt-1.5 text-xs text-muted-foreground">
                  {calculationSteps.map((step) => (
                    <li key={step}>{step}</li>
                  ))}
                </ol>
              </CollapsibleContent>
            </Collapsible>
          )}
        </div>
      ))}
    </div>
  );
}
