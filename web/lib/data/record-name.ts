import { api } from "@velto/backend/convex/_generated/api";
import { cachedResults } from "./query-client";

/** By which members know a record, whatever it is. */
const NAMES = ["borrowerName", "fullName", "holderName", "employerName", "streetAddress", "name", "title"] as const;

type Named = Partial<Record<(typeof NAMES)[number] | "loanId", unknown>>;

/** "LAK-029, Bluestem": whoever reads of it may be on another page by then. */
export function recordName(record: Named): string {
  const loans = cachedResults(api.loans.get) as ({ _id: string; identifier: string } | undefined)[];
  const loan = loans.find((each) => each?._id === record.loanId);
  const name = NAMES.map((field) => record[field]).find((text) => typeof text === "string" && text);
  return [loan?.identifier, name].filter(Boolean).join(", ");
}
