import { z } from "zod";

// What telephone companies want to know of a business before it may call and text.

export const businessTypes = [
  "Co-operative",
  "Corporation",
  "Limited Liability Corporation",
  "Non-profit Corporation",
  "Partnership",
] as const;
export const jobPositions = ["Director", "GM", "VP", "CEO", "CFO", "General Counsel", "Other"] as const;
export const companyTypes = ["private", "public", "non-profit", "government"] as const;

/** Employees, and calls a day. */
export const LARGEST_COUNT = 10_000_000;

/** Characters that the form's fields take. */
export const BUSINESS_LENGTHS = { text: 200, stockExchange: 30, stockTicker: 20, callerName: 15, zip: 10 } as const;

const { text: LONGEST_TEXT } = BUSINESS_LENGTHS;

// The sentences stand above the whole form, so that each names its field.
const text = (what: string) =>
  z
    .string()
    .trim()
    .min(1, `Enter the ${what}`)
    .max(LONGEST_TEXT, `Use up to ${LONGEST_TEXT} characters for the ${what}`);
const address = (what: string, insecure = `Use an HTTPS address for ${what}`) =>
  z.url(`Enter the address of ${what}`).startsWith("https://", insecure);
const count = (what: string) => {
  const message = `Enter the number of ${what}`;
  return z.int(message).min(1, message).max(LARGEST_COUNT, message);
};

/** Stands beside the box of the company's own form. Carriers are told these words, and look for them. */
export const consentToTexts = (businessName: string): string =>
  `I agree to receive texts from ${businessName} about my loan request. Message frequency varies. Message and data rates may apply. Reply STOP to opt out, HELP for help.`;

export const businessDetailsSchema = z
  .object({
    businessName: text("legal business name"),
    businessType: z.enum(businessTypes),
    callerName: z
      .string()
      .trim()
      .regex(/^[A-Za-z][A-Za-z0-9., ]{0,14}$/, "Use 1–15 characters, starting with a letter"),
    city: text("city"),
    companyType: z.enum(companyTypes),
    dailyCallVolume: count("daily calls"),
    ein: z
      .string()
      .transform((typed) => typed.replace(/\D/g, ""))
      .pipe(z.string().regex(/^\d{9}$/, "Enter a nine-digit EIN")),
    email: z.email("Enter a business email, such as name@company.com"),
    employeeCount: count("employees"),
    firstName: text("first name"),
    jobPosition: z.enum(jobPositions),
    lastName: text("last name"),
    phone: z.string().regex(/^\+1[2-9]\d{9}$/, "Use +1 followed by your ten-digit number"),
    postalCode: z
      .string()
      .trim()
      .regex(/^\d{5}(-\d{4})?$/, "Enter a US ZIP code"),
    region: z
      .string()
      .trim()
      .regex(/^[A-Z]{2}$/, "Use a two-letter US state code"),
    stockExchange: z.string().trim().max(BUSINESS_LENGTHS.stockExchange),
    stockTicker: z.string().trim().max(BUSINESS_LENGTHS.stockTicker),
    street: text("street address"),
    streetSecondary: z.string().trim().max(BUSINESS_LENGTHS.text),
    title: text("job title"),
    website: address("the website", "Use an HTTPS website"),
    privacyPolicy: address("the privacy policy"),
    terms: address("the terms for texts"),
  })
  // Reported together with the faults of other fields, not only once those are mended.
  .check(
    z.refine(
      ({ companyType, stockExchange, stockTicker }) =>
        companyType !== "public" || (stockExchange.trim() !== "" && stockTicker.trim() !== ""),
      { path: ["stockTicker"], error: "Public companies need a stock exchange and ticker" },
    ),
  );

export type BusinessDetails = z.infer<typeof businessDetailsSchema>;
