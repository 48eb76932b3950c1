import { states } from "@velto/definitions/us-states";
import { z } from "zod";
import { STATUS_NUMBERS } from "../loan-lifecycle";

// Leads come from forms of many makers. A faulty value that a lead can do without is repaired, and the lead isn't
// refused for it.

const text = z.string().nullish();
const email = z.email();
/** A dollar amount; anything but a number counts as 0. */
const amount = z.number().nullish().catch(0);
const state = z.preprocess(lowerCase, z.enum(states)).catch("oh");
const streetAddress = z.string().catch("TBD");

function lowerCase(value: unknown): string | undefined {
  try {
    return String(value).toLowerCase();
  } catch {
    // A record with a member called "toString" has no text.
    return undefined;
  }
}

const application = {
  assignedLoanOfficerEmail: email.nullish(),
  createdAt: text,
  interestRate: z.number().nullish(),
  leadProviderId: text,
  loanAmount: amount,
  programProvider: z.enum(["fha", "va", "conventional", "usda", "nonQm", "other"]).nullish(),
  refiOrPurchase: z.enum(["refi", "purchase"]).nullish().default("refi"),
  status: z.enum(STATUS_NUMBERS),
  termInMonths: z.number().nullish(),
  updatedAt: text,
};

const borrower = {
  dateOfBirth: text,
  email,
  firstName: z.string(),
  lastName: z.string(),
  phone: z.string(),
  ssn: text,
};

const coborrower = z
  .object({
    dateOfBirth: text,
    email: email.nullish(),
    firstName: text,
    lastName: text,
    phone: text,
    ssn: text,
  })
  .nullish();

const subjectProperty = { appraisedValue: amount, city: z.string(), state, streetAddress, zip: z.string() };

/** A lead that an automation service turns into an application. What it sends beside these fields is kept. */
export const zapierCreateApplicationSchema = z.looseObject({
  application: z.object(application),
  borrower: z.object(borrower),
  coborrower,
  leadProviderId: text,
  losId: text,
  orgId: z.string(),
  subjectProperty: z.object(subjectProperty),
});

/**
 * Changes to such an application. An absent field stays absent, except `refiOrPurchase`, which reads "refi": write it
 * only when the sender gave it, or the update turns a purchase into a refinance.
 */
export const zapierUpdateApplicationSchema = z.object({
  id: z.string(),
  orgId: z.string(),
  application: z.object({ ...application, status: application.status.nullish() }),
  borrower: z.object({
    ...borrower,
    email: email.nullish(),
    firstName: text,
    lastName: text,
    phone: text,
  }),
  coborrower,
  leadProviderId: text,
  losId: text,
  subjectProperty: z.object({
    appraisedValue: amount,
    city: text,
    state: state.nullish(),
    streetAddress: streetAddress.nullish(),
    zip: text,
  }),
});
