import { dollarText } from "@velto/utils/money";
import { formatZipCode } from "@velto/utils/zip-code";
import { isValid, parseISO } from "date-fns";
import { formatReadableDate } from "@/app/pipeline/list/dates";

/** What isn't in the file stays absent here, too; the screen says so in one way. */
export const formatUsd = (amount: number | undefined) => (amount === undefined ? undefined : dollarText(amount));

/** A date that can't be read shows as it stands in the file. */
export function formatDate(text: string | undefined): string | undefined {
  const date = text && parseISO(text);
  return date && isValid(date) ? formatReadableDate(date) : text;
}

interface Address {
  streetAddress?: string | undefined;
  unitNumber?: string | undefined;
  city?: string | undefined;
  state?: string | undefined;
  zip?: string | undefined;
}

export function formatAddress({ streetAddress, unitNumber, city, state, zip }: Address): string | undefined {
  const parts = [streetAddress, unitNumber, city, state?.toUpperCase(), zip && formatZipCode(zip)];
  return parts.filter(Boolean).join(", ") || undefined;
}

/** "SavingsAccount" reads "Savings Account". */
export const formatType = (type: string | undefined) => type?.replace(/([a-z])(?=[A-Z])/g, "$1 ");

export const capitalize = (code: string | undefined) => code && code.charAt(0).toUpperCase() + code.slice(1);

export const maskSsn = (ssn: string | undefined) => ssn && `•••-••-${ssn.slice(-4)}`;
