import { api } from "@velto/backend/convex/_generated/api";
import { Button } from "@velto/ui/components/button";
import { Suspense, useRef, useState } from "react";
import { openCreateLoan } from "@/app/pipeline/entry/open-create-loan";
import { openEncompassImport } from "@/app/pipeline/entry/open-encompass-import";
import { openMismoImport } from "@/app/pipeline/entry/open-mismo-import";
import { useFastQuery } from "@/lib/data/queries";
import { AddressFields } from "@/components/form/address-fields";
import { useAppForm } from "@/components/form/form-hook";
import { borrowerSchema, emptyDraft, type LoanDraft, propertySchema, sourceSchema } from "./create-loan-form";
import { MissingLeadSource } from "./missing-lead-source";
import { useCreateLoan } from "./use-create-loan";
import { WizardStep } from "./wizard-step";

const ADDRESS = { streetAddress: "streetAddress", city: "city", county: "county", state: "state", zip: "zip" } as const;

/** Asks for borrower, property and lead source one after the other. `draft` opens the last step of an earlier attempt. */
export function CreateLoanModal({ draft }: { draft?: LoanDraft }) {
  const sources = useFastQuery(api.leadProviders.list, {});
  const create = useCreateLoan(openCreateLoan);
  const [step, setStep] = useState(draft ? 2 : 0);
  const defaults = draft ?? emptyDraft(sources[0]?._id ?? "");

  const borrower = useAppForm({
    defaultValues: defaults.borrower,
    validators: { onDynamic: borrowerSchema },
    onSubmit: () => setStep(1),
  });
  const property = useAppForm({
    defaultValues: defaults.property,
    validators: { onDynamic: propertySchema },
    onSubmit: () => setStep(2),
  });
  const source = useAppForm({
    defaultValues: defaults.source,
    validators: { onDynamic: sourceSchema },
    onSubmit: ({ value }) =>
      create({ borrower: borrower.state.values, property: property.state.values, source: value }),
  });

  const missingSource = sources.length === 0 && (
    <MissingLeadSource>Add a lead source before creating a loan.</MissingLeadSource>
  );
  return (
    <>
      <WizardStep
        isCurrent={step === 0}
        onSubmit={() => borrower.handleSubmit()}
        footer={
          <>
            <MismoFileButton />
            <Suspense>
              <EncompassButton />
            </Suspense>
            <Button type="submit">Enter Property Address</Button>
          </>
        }
      >
        {missingSource}
        <div className="grid grid-cols-[minmax(0,1fr)_4rem_minmax(0,1fr)] items-start gap-4">
          <borrower.AppField name="firstName">
            {(field) => <field.TextField label="First Name" required autoComplete="off" />}
          </borrower.AppField>
          <borrower.AppField name="middleInitial">
            {(field) => <field.TextField label="M.I." autoComplete="off" />}
          </borrower.AppField>
          <borrower.AppField name="lastName">
            {(field) => <field.TextField label="Last Name" required autoComplete="off" />}
          </borrower.AppField>
        </div>
        <borrower.AppField name="email">
          {(field) => <field.TextField label="Email" type="email" required autoComplete="off" />}
        </borrower.AppField>
        <borrower.AppField name="phone">
          {(field) => <field.PhoneField label="Phone" required autoComplete="off" />}
        </borrower.AppField>
      </WizardStep>

      <WizardStep
        isCurrent={step === 1}
        onSubmit={() => property.handleSubmit()}
        footer={
          <>
            <Button variant="outline" onClick={() => setStep(0)}>
              Back
            </Button>
            <Button type="submit">Select Lead Source</Button>
          </>
        }
      >
        <AddressFields form={property} fields={ADDRESS} label="Address" ignorePasswordManager />
      </WizardStep>

      <source.Subscribe selector={({ isSubmitting }) => isSubmitting}>
        {(isSubmitting) => (
          <WizardStep
            isCurrent={step === 2}
            onSubmit={() => source.handleSubmit()}
            footer={
              <>
                <Button variant="outline" disabled={isSubmitting} onClick={() => setStep(1)}>
                  Back
                </Button>
                <Button type="submit" disabled={isSubmitting}>
                  {isSubmitting ? "Creating…" : "Create Loan"}
                </Button>
              </>
            }
          >
            {missingSource}
            <source.AppField name="leadProviderId">
              {(field) => (
                <field.SelectField
                  label="Lead Source"
                  required
                  items={sources.map(({ _id, name }) => ({ value: _id, label: name }))}
                  itemToStringValue={({ value }) => value}
                />
              )}
            </source.AppField>
          </WizardStep>
        )}
      </source.Subscribe>
    </>
  );
}

function EncompassButton() {
  const connection = useFastQuery(api.orgConnections.getByKind, { kind: "encompass" });
  if (connection?.status !== "healthy") return null;
  return (
    <Button variant="outline" onClick={openEncompassImport}>
      From Encompass
    </Button>
  );
}

/** The other way to a loan: from the file of another system. */
function MismoFileButton() {
  const input = useRef<HTMLInputElement>(null);
  return (
    <>
      <input
        ref={input}
        type="file"
        accept=".xml"
        aria-label="Import MISMO XML"
        hidden
        onChange={(event) => {
          const [file] = event.target.files ?? [];
          // Else the same file couldn't be chosen again.
          event.target.value = "";
          if (file) openMismoImport({ file });
        }}
      />
      <Button variant="outline" onClick={() => input.current?.click()}>
        Import MISMO 3.4
      </Button>
    </>
  );
}
