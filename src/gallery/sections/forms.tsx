/*
 * Builds a loan form from the app's form hook, with one schema for validation and one object of
 * starting values. Field names, including the dotted address paths, must agree between the schema,
 * the starting values and the markup. Submitting passes through the form's handler to a timer that
 * stands in for saving, so no data leaves the page.
 */
import { z } from "zod";
import { AddressFields } from "@/components/form/address-fields";
import { useAppForm } from "@/components/form/form-hook";
import type { GallerySection } from "../section";

/**
 * The starting purpose must equal one of these values for a segment to be selected at first.
 */
const PURPOSES = [
  { label: "Purchase", value: "purchase" },
  { label: "Refinance", value: "refinance" },
  { label: "Home Equity", value: "equity" },
];

const SOURCES = [
  { label: "Past Client", value: "past-client" },
  { label: "Builder Referral", value: "builder" },
  { label: "Web Form", value: "web" },
];

/**
 * Values are stored as an array of these strings, and two are preselected by the starting values.
 */
const PROGRAMS = [
  { label: "Conventional", value: "conventional" },
  { label: "FHA", value: "fha" },
  { label: "VA", value: "va" },
  { label: "USDA Rural Housing", value: "usda" },
];

/**
 * Required texts use a minimum length of 1, because an untouched input holds an empty string,
 * which a plain string rule accepts. County and state have no minimum and may stay empty.
 */
const rules = z.object({
  name: z.string().min(1, "Enter the borrower's name."),
  phone: z.string().min(1, "Enter the borrower's phone number."),
  address: z.object({
    streetAddress: z.string().min(1, "Enter the street address."),
    city: z.string().min(1, "Enter the city."),
    county: z.string(),
    state: z.string(),
    zip: z.string().min(1, "Enter the ZIP code."),
  }),
  amount: z.number({ error: "Enter the loan amount." }).nullable(),
  term: z.number().nullable(),
  purpose: z.string(),
  source: z.string().min(1, "Select a lead source."),
  programs: z.array(z.string()),
  escrow: z.boolean(),
});

/**
 * Typed as the schema's input, so a missing or misnamed key fails to compile. Values may still
 * break the rules: street, city, ZIP and source are blank and have to be filled in first. The term
 * counts months, so 360 is 30 years and lies on the field's 12-month step.
 */
const defaultValues: z.input<typeof rules> = {
  name: "Dana Whitfield",
  phone: "+12165550123",
  address: { streetAddress: "", city: "", county: "", state: "oh", zip: "" },
  amount: 412_000,
  term: 360,
  purpose: "purchase",
  source: "",
  programs: ["conventional", "fha"],
  escrow: true,
};

/**
 * Resolves after 1.5 seconds, which gives the pending state of the submit button time to be seen.
 */
const wait = () => new Promise((resolve) => setTimeout(resolve, 1500));

/**
 * The browser's own validation is switched off so that messages come from the schema. The submit
 * button sits inside AppForm because it reads the form from context, not from a prop.
 */
function Forms() {
  const form = useAppForm({ defaultValues, validators: { onDynamic: rules }, onSubmit: wait });
  return (
    <form
      noValidate
      className="mx-auto flex max-w-128 flex-col gap-5"
      onSubmit={(event) => {
        // Without this the browser would submit the form natively and reload the page.
        event.preventDefault();
        // The handler returns a promise; void marks it as deliberately not awaited.
        void form.handleSubmit();
      }}
    >
      <form.AppField name="purpose">
        {(field) => <field.SegmentedControlField label="Loan Purpose" items={PURPOSES} />}
      </form.AppField>
      <div className="grid grid-cols-2 items-start gap-4">
        <form.AppField name="name">{(field) => <field.TextField label="Borrower" required />}</form.AppField>
        <form.AppField name="phone">{(field) => <field.PhoneField label="Phone" required />}</form.AppField>
      </div>
      <AddressFields
        form={form}
        label="Property Address"
        ignorePasswordManager
        fields={{
          streetAddress: "address.streetAddress",
          city: "address.city",
          county: "address.county",
          state: "address.state",
          zip: "address.zip",
        }}
      />
      <div className="grid grid-cols-2 items-start gap-4">
        <form.AppField name="amount">
          {(field) => (
            <field.NumberField
              label="Loan Amount"
              description="Before financed fees."
              min={0}
              step={1000}
              format={{ style: "currency", currency: "USD", maximumFractionDigits: 0 }}
            />
          )}
        </form.AppField>
        <form.AppField name="source">
          {(field) => (
            <field.SelectField
              label="Lead Source"
              required
              items={SOURCES}
              itemToStringValue={({ value }) => value}
              placeholder="Select a source"
            />
          )}
        </form.AppField>
      </div>
      <form.AppField name="programs">{(field) => <field.ChipsField label="Programs" items={PROGRAMS} />}</form.AppField>
      <form.AppField name="term">
        {(field) => <field.HorizontalNumberField label="Term" description="In months." min={12} max={480} step={12} />}
      </form.AppField>
      <form.AppField name="escrow">
        {(field) => <field.SwitchField label="Escrow Account" description="Taxes and insurance are paid monthly." />}
      </form.AppField>
      <form.AppForm>
        <div className="flex justify-end">
          <form.SubscribeButton label="Create Loan" />
        </div>
      </form.AppForm>
    </form>
  );
}

export const section: GallerySection = { title: "Forms", group: "Forms", Component: Forms };
