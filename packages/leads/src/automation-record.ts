import { zapierCreateApplicationSchema, zapierUpdateApplicationSchema } from "@velto/loan/intake/lead-intake";
import { type LeadValues, postedValues } from "./read-lead";

type Payload = Readonly<Record<string, unknown>>;

export type PostedLead =
  | { values: LeadValues }
  /** Changes of a lead that came before: `id` is that of its loan, or the sender's own. */
  | { values: LeadValues; id: string }
  | { fault: string };

const isRecord = (value: unknown): value is Payload => typeof value === "object" && value !== null;

/** Automation services send leads in a form of their own: `{"borrower": {…}, "subjectProperty": {…}, "application": {…}}`. */
export function readPosted(payload: Payload): PostedLead {
  if (!isRecord(payload.borrower) || !isRecord(payload.application)) return { values: postedValues(payload) };
  const isChange = typeof payload.id === "string";
  const parsed = (isChange ? zapierUpdateApplicationSchema : zapierCreateApplicationSchema).safeParse(payload);
  if (!parsed.success) {
    const { path = [], message = "unreadable" } = parsed.error.issues[0] ?? {};
    return { fault: `${path.join(".")}: ${message}` };
  }
  const { borrower, application, subjectProperty, losId } = parsed.data;
  // What the form repairs was never said: an unknown state isn't Ohio.
  const said = isRecord(payload.subjectProperty) ? payload.subjectProperty : {};
  const text = (value: unknown) => (typeof value === "string" ? value : undefined);
  const values = {
    "primaryBorrower.firstName": borrower.firstName,
    "primaryBorrower.lastName": borrower.lastName,
    "primaryBorrower.email": borrower.email,
    "primaryBorrower.phone": borrower.phone,
    "primaryBorrower.dob": borrower.dateOfBirth,
    "primaryBorrower.ssn": borrower.ssn,
    "subjectProperty.streetAddress": text(said.streetAddress),
    "subjectProperty.city": subjectProperty.city,
    "subjectProperty.state": text(said.state),
    "subjectProperty.zip": subjectProperty.zip,
    "subjectProperty.estimatedValue": subjectProperty.appraisedValue || undefined,
    "loanSetup.loanAmount": application.loanAmount || undefined,
    "loanSetup.refiOrPurchase": text(payload.application.refiOrPurchase),
    "loanSetup.programProvider": application.programProvider === "nonQm" ? "other" : application.programProvider,
    "loanSetup.termInMonths": application.termInMonths,
    "app.leadProviderExternalId": losId,
  } satisfies { [Name in keyof LeadValues]: unknown };
  const given = Object.entries(values).filter(([, value]) => value !== undefined && value !== null);
  return { values: Object.fromEntries(given) as LeadValues, ...(isChange && { id: payload.id as string }) };
}
