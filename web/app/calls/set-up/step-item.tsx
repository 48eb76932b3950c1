import { AccordionItem, AccordionPanel, AccordionTrigger } from "@velto/ui/components/accordion";
import { CircleCheck } from "@velto/ui/components/icons/16px/circle-check";
import { TriangleExclamation } from "@velto/ui/components/icons/16px/triangle-exclamation";
import { PropertyList, PropertyListDetails, PropertyListTerm } from "@velto/ui/components/property-list";
import { Spinner } from "@velto/ui/components/spinner";
import { TextShimmer } from "@velto/ui/components/text-shimmer";
import { formatPhone } from "@velto/utils/phone";
import { type OnboardingStep, stepLabel } from "./step-texts";

const STATES = {
  success: { label: "Complete", icon: <CircleCheck role="img" aria-label="Complete" className="text-success" /> },
  failed: {
    label: "Failed",
    icon: <TriangleExclamation role="img" aria-label="Failed" className="text-destructive-foreground" />,
  },
  pending: { label: "In progress", icon: <Spinner aria-label="In progress" /> },
};

export function StepItem({ step }: { step: OnboardingStep }) {
  const { label, icon } = STATES[step.status];
  const title = stepLabel(step);
  const details = [{ label: "Status", value: label }, ...(step.details ?? [])];
  return (
    <AccordionItem value={step.id}>
      <AccordionTrigger className="py-3">
        <span className="flex min-w-0 items-center gap-2.5 [&_svg]:size-4">
          {icon}
          {step.status === "pending" ? <TextShimmer>{title}</TextShimmer> : title}
        </span>
      </AccordionTrigger>
      <AccordionPanel className="ps-6.5">
        <PropertyList>
          {details.map((detail) => (
            <div key={detail.label} className="contents">
              <PropertyListTerm>{detail.label}</PropertyListTerm>
              <PropertyListDetails className="text-start">
                {detail.label === "Phone Number" ? formatPhone(detail.value) : detail.value}
              </PropertyListDetails>
            </div>
          ))}
        </PropertyList>
      </AccordionPanel>
    </AccordionItem>
  );
}
