import { api } from "@velto/backend/convex/_generated/api";
import { cachedResults } from "./query-client";

/** The fields by which members recognise a record, whatever its kind. */
const NAMES = ["borrowerName", "fullName", "holderName", "employerName", "streetAddress", "name", "title"] as const;

type Named = Partial<Record<(typeof NAMES)[number] | "loanId", unknown>>;

/** "LAK-029, Bluestem": for a notice that the member may read on another page. */
export function recordName(record: Named): string {
  const loans = cachedResults(api.loans.get) as ({ _id: string; identifier: string } | undefined)[];
  const loan = loans.find((each) => each?._id === record.loanId);
  const name = NAMES.map((field) => record[field]).find((text) => typeof text === "string" && text);
  return [loan?.identifier, name].filter(Boolean).join(", ");
}
