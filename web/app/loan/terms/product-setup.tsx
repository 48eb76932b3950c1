import {
  isSupplementalPricingField,
  SUPPLEMENTAL_PRICING_FIELDS,
  type SupplementalPricingField,
} from "@velto/definitions/pricing-inputs";
import { catalogInputKey } from "@velto/loan/scenarios/pricing-answers";
import {
  Collapsible,
  CollapsibleArrow,
  CollapsibleContent,
  CollapsibleTrigger,
} from "@velto/ui/components/collapsible";
import type { Requirement } from "@velto/pricing/shelf";
import type { MouseEvent } from "react";
import { Link } from "@/lib/navigation/link";
import type { ProductOption } from "../summary/product-combobox";
import { ControlGrid } from "./controls";
import { setupDestination } from "./setup-destination";
import { assumptionOf, type PricingAnswers, type QuestionContext, SupplementalQuestion } from "./supplemental-question";

const assumedFields: ReadonlySet<string> = new Set(
  SUPPLEMENTAL_PRICING_FIELDS.filter((field) => assumptionOf(field) !== undefined),
);

/** "Months since" is asked below the event itself. */
function requiredQuestions({ setupRequirements }: ProductOption): SupplementalPricingField[] {
  const asked = setupRequirements
    .map(({ key }) => (key === "creditEventMonths" ? "noCreditEvent" : key))
    .filter((key) => isSupplementalPricingField(key));
  return [...new Set(asked)];
}

function optionalQuestions(
  required: readonly SupplementalPricingField[],
  answers: PricingAnswers,
  missingFields: readonly Requirement[],
) {
  const isAnswered = (field: SupplementalPricingField) => Object.hasOwn(answers, catalogInputKey(field));
  return SUPPLEMENTAL_PRICING_FIELDS.filter(
    (field) =>
      field !== "creditEventMonths" &&
      !required.includes(field) &&
      (assumedFields.has(field) ||
        missingFields.some(({ key }) => key === field) ||
        isAnswered(field) ||
        (field === "noCreditEvent" && isAnswered("creditEventMonths"))),
  );
}

interface ProductSetupProps extends QuestionContext {
  product: ProductOption;
  loanKey: string;
  /** What some investors still have to know, though others have rates. */
  missingFields: readonly Requirement[];
}

/** Why the product has no rates, and what would bring them; else what to confirm before they are quoted. */
export function ProductSetup({ product, loanKey, missingFields, ...context }: ProductSetupProps) {
  const { group, hasRates, needsSetup, reasons, name, setupRequirements } = product;
  const required = needsSetup ? requiredQuestions(product) : [];
  const optional = optionalQuestions(required, context.answers, missingFields);
  const isIneligible = group === "ineligible";
  return (
    <div className="flex flex-col gap-5 border-t pt-5">
      {(isIneligible || (!hasRates && !needsSetup && reasons.length > 0)) && (
        <div role="status" className="text-sm">
          <p className="font-medium">
            {isIneligible ? "This product is unavailable for the current loan." : "Current pricing is unavailable."}
          </p>
          <ul className="list-disc ps-5 text-muted-foreground">
            {reasons.map((reason) => (
              <li key={reason}>{reason}</li>
            ))}
          </ul>
        </div>
      )}
      {hasRates && !isIneligible && reasons.length > 0 && (
        <ul className="flex flex-col gap-1 text-sm text-muted-foreground">
          {reasons.map((reason) => (
            <li key={reason}>{reason}</li>
          ))}
        </ul>
      )}
      {needsSetup && (
        <div className="flex flex-col gap-4">
          <div>
            <h4 className="text-sm font-semibold">Complete product setup</h4>
            <p className="text-sm text-muted-foreground">Add the remaining details to see rates for {name}.</p>
          </div>
          <ul className="flex flex-col gap-1.5 text-sm empty:hidden">
            {setupRequirements
              .filter(({ key }) => !isSupplementalPricingField(key))
              .map(({ key, label }) => (
                <li key={key}>
                  {label} · <DestinationLink {...setupDestination(key, loanKey)} />
                </li>
              ))}
          </ul>
          {required.length > 0 && <Questions fields={required} {...context} />}
        </div>
      )}
      <Collapsible>
        <CollapsibleTrigger className="flex items-center gap-2 self-start text-sm font-medium">
          <CollapsibleArrow />
          Additional pricing details
        </CollapsibleTrigger>
        <CollapsibleContent>
          <div className="flex flex-col gap-5 pt-4">
            <p className="text-muted-foreground">
              Uncommon conditions use the assumptions shown below. Change them when applicable; recorded loan facts take
              precedence.
            </p>
            <Questions fields={optional} {...context} />
          </div>
        </CollapsibleContent>
      </Collapsible>
    </div>
  );
}

const Questions = ({ fields, ...context }: QuestionContext & { fields: readonly SupplementalPricingField[] }) => (
  <ControlGrid>
    {fields.map((field) => (
      <SupplementalQuestion key={field} field={field} {...context} />
    ))}
  </ControlGrid>
);

const LINK = "text-app-blue-foreground underline-offset-4 hover:underline";

/** The window's address knows no regions: the page itself goes there, and into the first control. */
function goToRegion(event: MouseEvent<HTMLAnchorElement>) {
  event.preventDefault();
  const region = document.querySelector(event.currentTarget.hash);
  region?.scrollIntoView({ block: "start", behavior: "smooth" });
  region?.querySelector<HTMLElement>("button, input")?.focus({ preventScroll: true });
}

function DestinationLink({ href, label }: ReturnType<typeof setupDestination>) {
  if (!href.startsWith("#"))
    return (
      <Link href={href} className={LINK}>
        {label}
      </Link>
    );
  return (
    <a href={href} className={LINK} onClick={goToRegion}>
      {label}
    </a>
  );
}
