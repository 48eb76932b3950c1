import type { Doc } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import type { Caller } from "../caller";
import { teamsOf } from "../organization/teams";
import { canOpenLoan } from "./loanAccess";
import { personOf } from "./loanPeople";

type Ctx = QueryCtx & { caller: Caller };
type Loan = Doc<"newLoans">;

/** More than this a hosted deployment looks at in no search. */
const SEARCHED = 1000;
/** Of those whose phone number begins as it was typed. */
const CONTACTS = 400;

/** Phone numbers are found however they are written, and a loan's key is one word: "lak" alone has the team's loans. */
export function searchWords(searchQuery: string): string {
  const text = searchQuery.trim().toLowerCase();
  if (/^[\d\s()+.-]{7,}$/.test(text)) return text.replace(/\D/g, "").replace(/^1(?=\d{10}$)/, "");
  return text.replace(/-(?=\d+(?:\s|$))/g, "");
}

/**
 * Those that the caller may open: with most of the words whole first, then the newest.
 *
 * A search index follows a half-typed word to 64 words at most, in their order and across companies, and filters
 * afterwards. Of numbers it finds next to none, so these are looked up by ordinary indexes as well.
 */
export async function searchLoans(ctx: Ctx, text: string): Promise<Loan[]> {
  const lists = await Promise.all([loansWithWords(ctx, text), loansWithNumber(ctx, text), loansWithPhone(ctx, text)]);
  const distinct = new Map(lists.flat().map((loan) => [loan._id, loan]));
  const words = wordsIn(text);
  return [...distinct.values()]
    .filter((loan) => canOpenLoan(ctx.caller, loan) && holdsAll(loan.searchText, text))
    .map((loan) => {
      const held = new Set(wordsIn(loan.searchText));
      return { loan, whole: words.filter((word) => held.has(word)).length };
    })
    .sort((one, other) => other.whole - one.whole || other.loan._creationTime - one.loan._creationTime)
    .map(({ loan }) => loan);
}

/** Searches the loans that the caller may open: colleagues' loans would fill an officer's results. */
async function loansWithWords({ db, caller }: Ctx, text: string): Promise<Loan[]> {
  const { role, membership, teamIds } = caller;
  const scopes =
    role === "loan_officer"
      ? [{ assignedLoanOfficerId: membership._id }, ...teamIds.map((teamId) => ({ teamId }))]
      : [{}];
  const lists = await Promise.all(
    scopes.map((scope: Partial<Pick<Loan, "assignedLoanOfficerId" | "teamId">>) =>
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
  return lists.flat();
}

/** For "lak2" and "2". The few numbers that are written with a zero first are found as words. */
async function loansWithNumber(ctx: Ctx, text: string): Promise<Loan[]> {
  if (!/\d$/.test(text)) return [];
  const teams = await teamsOf(ctx, ctx.caller.organization._id);
  const ranges = teams.flatMap(({ _id, identifier }) => {
    const key = identifier.toLowerCase();
    const number = text.startsWith(key) ? text.slice(key.length) : text;
    return /^[1-9]\d*$/.test(number) ? [{ teamId: _id, number }] : [];
  });
  const lists = await Promise.all(
    ranges.map(({ teamId, number }) =>
      ctx.db
        .query("newLoans")
        .withIndex("by_teamId_loanNumber", (q) =>
          q.eq("teamId", teamId).gte("loanNumber", number).lt("loanNumber", `${number}:`),
        )
        .take(Math.floor(SEARCHED / ranges.length)),
    ),
  );
  return lists.flat();
}

async function loansWithPhone(ctx: Ctx, text: string): Promise<Loan[]> {
  if (!/^\d{3,}$/.test(text)) return [];
  const contacts = await ctx.db
    .query("contacts")
    .withIndex("by_orgId_phone", (q) =>
      q.eq("orgId", ctx.caller.organization._id).gte("phone", `+1${text}`).lt("phone", `+1${text}:`),
    )
    .take(CONTACTS);
  const loans = await Promise.all(
    contacts.map(async ({ _id }) => {
      const person = await personOf(ctx, _id);
      return person && ctx.db.get(person.loanId);
    }),
  );
  return loans.filter((loan) => loan !== null);
}

/** A search finds any of the words, which for "Ada Thornquist" are all the Adas, too. */
export function holdsAll(searched: string, text: string): boolean {
  const held = wordsIn(searched);
  return wordsIn(text).every((word) => held.some((other) => other.startsWith(word)));
}

const wordsIn = (text: string): string[] => text.match(/[\p{L}\p{N}]+/gu) ?? [];
