import { states } from "@velto/definitions/us-states";
import { z } from "zod";

const text = (message: string) => z.string().trim().min(1, message);

export const borrowerSchema = z.object({
  firstName: text("Enter the borrower’s first name."),
  middleInitial: z.string().trim(),
  lastName: text("Enter the borrower’s last name."),
  email: z.email("Enter a valid email address."),
  phone: text("Enter the borrower’s phone number."),
});

export const propertySchema = z.object({
  streetAddress: text("Enter the street address."),
  city: text("Enter the city."),
  county: z.string().trim(),
  state: z.enum(states, "Select the state."),
  zip: text("Enter the ZIP code."),
});

export const sourceSchema = z.object({ leadProviderId: text("Select a lead source.") });

/** What was typed into the three steps. */
export interface LoanDraft {
  borrower: z.infer<typeof borrowerSchema>;
  property: Omit<z.infer<typeof propertySchema>, "state"> & { state: string };
  source: z.infer<typeof sourceSchema>;
}

export const emptyDraft = (leadProviderId: string): LoanDraft => ({
  borrower: { firstName: "", middleInitial: "", lastName: "", email: "", phone: "" },
  property: { streetAddress: "", city: "", county: "", state: "", zip: "" },
  source: { leadProviderId },
});
