import type { Doc } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import type { Caller } from "../caller";

/** More than this a hosted deployment looks at in no search. */
const SEARCHED = 1000;

/** Phone numbers are found however they are written, and a loan's key is one word: "lak" alone has the team's loans. */
export function searchWords(searchQuery: string): string {
  const text = searchQuery.trim().toLowerCase();
  if (/^[\d\s()+.-]{7,}$/.test(text)) return text.replace(/\D/g, "").replace(/^1(?=\d{10}$)/, "");
  return text.replace(/-(?=\d+(?:\s|$))/g, "");
}

/** Those that the caller may open, as `canOpenLoan` decides: what others have would fill an officer's search. */
export async function searchLoans(
  { db, caller }: QueryCtx & { caller: Caller },
  text: string,
): Promise<Doc<"newLoans">[]> {
  const { role, membership, teamIds } = caller;
  const scopes =
    role === "loan_officer"
      ? [{ assignedLoanOfficerId: membership._id }, ...teamIds.map((teamId) => ({ teamId }))]
      : [{}];
  const lists = await Promise.all(
    scopes.map((scope: Partial<Pick<Doc<"newLoans">, "assignedLoanOfficerId" | "teamId">>) =>
      db
        .query("newLoans")
        .withSearchIndex("search_searchText", (q) => {
          const words = q.search("searchText", text).eq("orgId", caller.organization._id);
          if (scope.teamId) return words.eq("teamId", scope.teamId);
          return scope.assignedLoanOfficerId ? words.eq("assignedLoanOfficerId", scope.assignedLoanOfficerId) : words;
        })
        .take(Math.floor(SEARCHED / scopes.length)),
    ),
  );
  // The best of each first.
  const places = lists.flatMap((loans) =>
    loans.filter(({ searchText }) => holdsAll(searchText, text)).map((loan, place) => ({ loan, place })),
  );
  const ranked = places.toSorted((one, other) => one.place - other.place);
  return [...new Map(ranked.map(({ loan }) => [loan._id, loan])).values()];
}

/** The index finds any of the words, which for "Ada Thornquist" are all the Adas, too. */
export function holdsAll(searched: string, text: string): boolean {
  const held = wordsIn(searched);
  return wordsIn(text).every((word) => held.some((other) => other.startsWith(word)));
}

const wordsIn = (text: string): string[] => text.match(/[\p{L}\p{N}]+/gu) ?? [];
