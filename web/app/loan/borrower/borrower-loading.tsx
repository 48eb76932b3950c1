import { Skeleton } from "@velto/ui/components/block-skeleton";
import { Switch } from "@velto/ui/components/switch";
import { SplitLayout, SplitLayoutContent, SplitLayoutPanel } from "@/components/layout/split-layout";
import { preloadable } from "@/lib/data/preloadable";
import { FormRow, FormSection } from "./form-section";

/** A field that is still to come. */
export const FormFieldSkeleton = preloadable(function FormFieldSkeleton({ label }: { label: string }) {
  return (
    <div aria-hidden="true" className="flex w-full flex-col gap-2">
      <span className="text-sm/4 font-medium">{label}</span>
      <Skeleton className="h-8 w-full" />
    </div>
  );
});

const rows = (...lines: string[][]) =>
  lines.map((labels) => (
    <FormRow key={labels[0]}>
      {labels.map((label) => (
        <FormFieldSkeleton key={label} label={label} />
      ))}
    </FormRow>
  ));

/** Placeholder of a borrower's page, and of an employer's. */
export const BorrowerLoading = preloadable(function BorrowerLoading() {
  return (
    <SplitLayout aria-busy="true" aria-label="Borrower details">
      <SplitLayoutContent>
        <output className="sr-only">Loading borrower…</output>
        <div className="flex flex-col gap-8">
          <FormSection title="Identity">
            {rows(["First Name", "Last Name"], ["Date of Birth", "SSN"], ["Marital Status", "Number of Dependents"])}
          </FormSection>
          <FormSection title="Contact">{rows(["Email", "Phone"])}</FormSection>
          <FormSection
            title="Current Residence"
            action={
              <span className="flex items-center gap-2 text-sm text-muted-foreground">
                Same as mailing address?
                <Switch disabled aria-label="Same as mailing address?" />
              </span>
            }
          >
            <FormFieldSkeleton label="Street Address" />
            {rows(["Address Line 2", "Unit"], ["City", "State"])}
          </FormSection>
          <FormSection title="Military">{rows(["Status", "Branch"])}</FormSection>
        </div>
      </SplitLayoutContent>
      <SplitLayoutPanel title="">
        <div className="flex flex-col gap-3">
          <Skeleton className="h-16 w-full rounded-2xl" />
          <Skeleton className="h-14 w-full rounded-2xl" />
          <Skeleton className="h-14 w-full rounded-2xl" />
        </div>
      </SplitLayoutPanel>
    </SplitLayout>
  );
});
