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

const text = z.string().trim().min(1).max(BUSINESS_LENGTHS.text);
const count = z.int().min(1).max(LARGEST_COUNT);

export const businessDetailsSchema = z
  .object({
    businessName: text,
    businessType: z.enum(businessTypes),
    callerName: z
      .string()
      .trim()
      .regex(/^[A-Za-z][A-Za-z0-9., ]{0,14}$/, "Use 1–15 characters, starting with a letter"),
    city: text,
    companyType: z.enum(companyTypes),
    dailyCallVolume: count,
    ein: z
      .string()
      .transform((typed) => typed.replace(/\D/g, ""))
      .pipe(z.string().regex(/^\d{9}$/, "Enter a nine-digit EIN")),
    email: z.email(),
    employeeCount: count,
    firstName: text,
    jobPosition: z.enum(jobPositions),
    lastName: text,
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
    street: text,
    streetSecondary: z.string().trim().max(BUSINESS_LENGTHS.text),
    title: text,
    website: z.url().startsWith("https://", "Use an HTTPS website"),
  })
  // Told together with faults of other fields, not only once these are mended.
  .check(
    z.refine(
      ({ companyType, stockExchange, stockTicker }) =>
        companyType !== "public" || (stockExchange.trim() !== "" && stockTicker.trim() !== ""),
      { path: ["stockTicker"], error: "Public companies need a stock exchange and ticker" },
    ),
  );

export type BusinessDetails = z.infer<typeof businessDetailsSchema>;
