/*
 * Turns what automation services post into the values of a lead, and merges the records of one
 * lead into its latest state. readPosted checks the payload against a form, renames its facts to
 * lead fields and keeps the rest in `more`; a payload of another shape goes to postedValues.
 * readRecords puts the records in order and lets later ones overwrite earlier ones. For the form
 * read here, that rests on blanks being dropped first: an empty value left in would wipe out a
 * fact told before.
 */
import { zapierCreateApplicationSchema, zapierUpdateApplicationSchema } from "@velto/loan/intake/lead-intake";
import type { STATUS_NUMBERS } from "@velto/loan/loan-lifecycle";
import { type Lead, type LeadStanding, type LeadValues, postedValues, readLead, readPerson } from "./read-lead";

type Payload = Readonly<Record<string, unknown>>;

type More = Pick<Lead, "coborrower" | "noteRatePercent" | "officerEmail" | "standing">;

export interface PostedRecord {
  values: LeadValues;
  more?: More;
  /** When the sender changed it. */
  updatedAt?: number;
}

export type PostedLead =
  | PostedRecord
  /** Changes to a lead that was posted before: `id` is its loan's, or the sender's own. */
  | (PostedRecord & { id: string })
  | { fault: string };

const isRecord = (value: unknown): value is Payload => typeof value === "object" && value !== null;

/** The loan standing behind each status number of such records. */
const STANDINGS: Record<(typeof STATUS_NUMBERS)[number], LeadStanding> = {
  "0": {},
  "1": { salesMilestone: "attempted" },
  "2": { salesMilestone: "contacted" },
  "3": { salesMilestone: "qualified" },
  "4": { salesMilestone: "presented" },
  "5": { stage: "application" },
  "6": { stage: "processing" },
  "7": { stage: "underwriting", submissionStatus: "submitted" },
  "8": { stage: "underwriting", submissionStatus: "resubmitted" },
  "9": { stage: "underwriting", submissionStatus: "conditionallyApproved" },
  "10": { stage: "closing" },
  "11": { stage: "closing" },
  "12": { stage: "postClosing" },
  "13": { stage: "postClosing" },
  "14": { stage: "postClosing", state: "completed" },
  "15": { state: "withdrawn" },
  "16": { state: "denied" },
};

/** Automation services send leads in a form of their own: `{"borrower": {…}, "subjectProperty": {…}, "application": {…}}`. */
export function readPosted(payload: Payload): PostedLead {
  if (!isRecord(payload.borrower) || !isRecord(payload.application)) return { values: postedValues(payload) };
  // A string id marks a change, which is checked against the update form and returned with that
  // id.
  const isChange = typeof payload.id === "string";
  const parsed = (isChange ? zapierUpdateApplicationSchema : zapierCreateApplicationSchema).safeParse(payload);
  if (!parsed.success) {
    // Only the first problem is told, its path joined by dots: ["borrower", "email"] becomes
    // "borrower.email".
    const { path = [], message = "unreadable" } = parsed.error.issues[0] ?? {};
    return { fault: `${path.join(".")}: ${message}` };
  }
  const { borrower, coborrower, application, subjectProperty, losId } = parsed.data;
  // Taken from the payload, since the form fills a missing state with Ohio.
  const said = isRecord(payload.subjectProperty) ? payload.subjectProperty : {};
  const text = (value: unknown) => (typeof value === "string" ? value : undefined);
  // An amount of 0 is turned into undefined, since withoutEmpty keeps zeros and this one could
  // replace a real amount from an earlier record.
  const values = {
    ...personValues(borrower),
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
  const { assignedLoanOfficerEmail: officerEmail, interestRate: rate, status } = application;
  // The co-borrower goes through the same primaryBorrower names on the way to readPerson; one with
  // nothing but blanks is left out.
  const second = coborrower && withoutEmpty(personValues(coborrower));
  // A key is set only where there is something to say: with Object.assign in readRecords, even an
  // undefined value would overwrite an earlier one.
  const more: More = {
    ...(second && Object.keys(second).length > 0 && { coborrower: readPerson(second) }),
    ...(officerEmail && { officerEmail }),
    ...(rate && rate > 0 && rate <= 100 && { noteRatePercent: rate }),
    ...(status && { standing: STANDINGS[status] }),
  };
  // A missing or unreadable date gives NaN, and the record then counts as undated.
  const updatedAt = Date.parse(application.updatedAt ?? "");
  return {
    values: withoutEmpty(values),
    more,
    ...(!Number.isNaN(updatedAt) && { updatedAt }),
    ...(isChange && { id: payload.id as string }),
  };
}

/** The last word on each fact of a lead, from all records of it as they arrived: a delayed run may bring an older one late. */
export function readRecords(records: readonly PostedRecord[]): { lead: Lead } | { fault: string } {
  const dated = records.filter(({ updatedAt }) => updatedAt !== undefined);
  const inTurn = dated.toSorted((a, b) => a.updatedAt! - b.updatedAt!);
  // Undated records keep their place, and dated ones fill the other places from oldest to newest:
  // arrivals dated 30, undated, 10 become 10, undated, 30. Equal dates stay in order of arrival,
  // as the sort is stable.
  const ordered = records.map((record) => (record.updatedAt === undefined ? record : inTurn.shift()!));
  const read = readLead(Object.assign({}, ...ordered.map(({ values }) => values)) as LeadValues);
  if ("fault" in read) return read;
  const more = Object.assign({}, ...ordered.map((record) => record.more)) as More;
  // The merge above replaces a co-borrower whole, so a later record with just a phone number would
  // lose the name. Here the filled-in facts of the records are laid over one another instead, in
  // the same order.
  const said = ordered.map((record) => Object.entries(record.more?.coborrower ?? {}).filter(([, value]) => value));
  const coborrower = more.coborrower && { ...more.coborrower, ...Object.fromEntries(said.flat()) };
  return { lead: { ...read.lead, ...more, ...(coborrower && { coborrower }) } };
}

type PersonRecord = Partial<
  Record<"dateOfBirth" | "email" | "firstName" | "lastName" | "phone" | "ssn", string | null | undefined>
>;

const personValues = (person: PersonRecord) => ({
  "primaryBorrower.firstName": person.firstName,
  "primaryBorrower.lastName": person.lastName,
  "primaryBorrower.email": person.email,
  "primaryBorrower.phone": person.phone,
  "primaryBorrower.dob": person.dateOfBirth,
  "primaryBorrower.ssn": person.ssn,
});

/**
 * Keeps 0 and false; only undefined, null and the empty string go.
 */
const withoutEmpty = (values: { [Name in keyof LeadValues]: unknown }): LeadValues =>
  Object.fromEntries(
    Object.entries(values).filter(([, value]) => value !== undefined && value !== null && value !== ""),
  ) as LeadValues;
