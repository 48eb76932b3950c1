import { Frame, FrameHeader, FramePanel, FrameTitle } from "@velto/ui/components/frame";
import { createPart } from "@velto/ui/lib/parts/create-part";
import type { ReactNode } from "react";
import { preloadable } from "@/lib/data/preloadable";

interface FormSectionProps {
  title: string;
  /** Stands at the end of the title's line. */
  action?: ReactNode;
  children?: ReactNode;
}

export const FormSection = preloadable(function FormSection({ title, action, children }: FormSectionProps) {
  return (
    <Frame aria-label={title}>
      <FrameHeader className="flex-row items-center justify-between">
        <FrameTitle>{title}</FrameTitle>
        {action}
      </FrameHeader>
      <FramePanel className="flex flex-col gap-5">{children}</FramePanel>
    </Frame>
  );
});

/** Fields side by side. */
export const FormRow = createPart(
  "FormRow",
  "div",
  "form-row",
  "grid grid-cols-2 items-start gap-4 @max-sm/column:grid-cols-1",
);

/** Password managers leave these fields alone. */
export const NOT_OWN = { autoComplete: "off", "data-1p-ignore": "true" } as const;
