import { api } from "@velto/backend/convex/_generated/api";
import {
  LOAN_PIPELINE_LABELS,
  LOAN_STAGE_LABELS,
  LOAN_STAGES,
  LOAN_STATE_LABELS,
  LOAN_STATES,
  type LoanState,
} from "@velto/loan/loan-lifecycle";
import { type StateCode, stateNames } from "@velto/definitions/us-states";
import { parseAnyPhone } from "@velto/utils/phone";
import { holdsTyped } from "@velto/utils/search-text";
import type { ConvexHttpClient } from "convex/browser";
import type { FunctionArgs, FunctionReturnType } from "convex/server";
import * as z from "zod/mini";
import { daysAgo, daysSince, localTime } from "../local-time";
import { dollars } from "./loans";
import { isNearlyNamed } from "./misspelt";
import { readRefusals } from "./refusals";
import { date, tool, type ToolContext, ToolError } from "./tool";

type Loan = FunctionReturnType<typeof api.agentLoans.list>["page"][number];
type Reachable = FunctionReturnType<typeof api.agentLoans.some>[number];

const READ_AT_ONCE = 1000;
/** Of a company with tens of thousands of loans the totals are "at least" so many. */
const MOST_READS = 30;

type Reading = Omit<FunctionArgs<typeof api.agentLoans.list>, "paginationOpts">;

async function readPipeline(backend: ConvexHttpClient, wanted: Reading) {
  const loans: Loan[] = [];
  let cursor: string | null = null;
  for (let reads = 0; reads < MOST_READS; reads += 1) {
    const paginationOpts = { cursor, numItems: READ_AT_ONCE };
    const result: FunctionReturnType<typeof api.agentLoans.list> = await backend.query(api.agentLoans.list, {
      ...wanted,
      paginationOpts,
    });
    loans.push(...result.page);
    if (result.isDone) return { loans, isWhole: true };
    cursor = result.continueCursor;
  }
  return { loans, isWhole: false };
}

const isClosed = ({ stage, closedAt }: Loan) => stage === "postClosing" && closedAt !== undefined;

/** A closed loan's day is the one on which it closed, whatever was planned. */
const closingDay = (loan: Loan, timeZone: string | undefined) =>
  isClosed(loan) ? localTime(new Date(loan.closedAt!), timeZone) : loan.anticipatedClosingDate;

async function rowsOf(backend: ConvexHttpClient, loanIds: string[], timeZone: string | undefined) {
  const loans = await backend.query(api.agentLoans.some, { loanIds });
  const refusals = await readRefusals(
    backend,
    loans.map(({ phone, email }) => ({ mobilePhone: phone, email })),
  );
  return loans.map((loan, place) => ({ ...rowOf(loan, timeZone), refuses: refusals[place] }));
}

const rowOf = (loan: Reachable, timeZone: string | undefined) => ({
  loanKey: loan.loanKey,
  borrower: loan.borrower,
  stage: LOAN_STAGE_LABELS[loan.stage],
  inStageSince: loan.stageSince === undefined ? undefined : daysAgo(loan.stageSince, timeZone),
  ...(loan.pipelineStatus !== loan.stage && { submission: LOAN_PIPELINE_LABELS[loan.pipelineStatus] }),
  ...(loan.state !== "active" && { status: LOAN_STATE_LABELS[loan.state] }),
  loanOfficer: loan.loanOfficer ?? "nobody",
  team: loan.team,
  loanAmount: loan.loanAmountCents === undefined ? undefined : dollars(loan.loanAmountCents),
  purpose: loan.purpose,
  propertyState: loan.propertyState?.toUpperCase(),
  leadSource: loan.leadSource,
  received: daysAgo(loan.receivedAt, timeZone),
  [isClosed(loan) ? "closedOn" : "closingDate"]: closingDay(loan, timeZone) ?? "not set",
  lastContact: loan.lastContactedAt === undefined ? "never" : daysAgo(loan.lastContactedAt, timeZone),
  phone: parseAnyPhone(loan.phone)?.formatted,
  email: loan.email,
});

const FOUND = 10;

const searchLoans = tool({
  name: "search_loans",
  description:
    "Finds a borrower's loan by name, phone number, e-mail address or loan key: whose number it is, or how to reach somebody. It can't look for stages, dates or officers: use list_loans for these.",
  input: { query: z.string().check(z.maxLength(200)) },
  async begin({ query }, { backend, timeZone }) {
    const { page, isDone } = await backend.query(api.loans.search, {
      searchQuery: query,
      paginationOpts: { cursor: null, numItems: FOUND },
    });
    const loanIds = page.map(({ _id }) => _id);
    if (loanIds.length > 0 || !/\p{L}/u.test(query))
      return { result: { hasMore: !isDone, loans: await rowsOf(backend, loanIds, timeZone) } };
    const open = await readPipeline(backend, { isMine: false, state: "active" });
    const alike = open.loans.filter(({ borrower }) => isNearlyNamed(borrower, query)).slice(0, FOUND);
    const rows = rowsOf(
      backend,
      alike.map(({ _id }) => _id),
      timeZone,
    );
    return { result: { loans: [], ...(alike.length > 0 && { withSimilarNames: await rows }) } };
  },
});

const SORTS = ["closingDate", "longestWithoutContact", "latestContact", "newest", "loanAmount"] as const;
type Sort = (typeof SORTS)[number];

/** What the loans are sorted by, the lowest first. Loans without a value come last. */
const RANKS: Record<Sort, (loan: Loan, timeZone: string | undefined) => number | string | undefined> = {
  closingDate: closingDay,
  longestWithoutContact: ({ lastContactedAt = 0 }) => lastContactedAt,
  latestContact: ({ lastContactedAt }) => lastContactedAt && -lastContactedAt,
  newest: ({ receivedAt }) => -receivedAt,
  loanAmount: ({ loanAmountCents }) => loanAmountCents && -loanAmountCents,
};

function sorted(loans: Loan[], sort: Sort, timeZone: string | undefined): Loan[] {
  const ranked = loans.map((loan) => ({ loan, rank: RANKS[sort](loan, timeZone) }));
  return ranked
    .toSorted(({ rank: one }, { rank: other }) => {
      if (one === undefined || other === undefined) return Number(one === undefined) - Number(other === undefined);
      return one < other ? -1 : Number(one > other);
    })
    .map(({ loan }) => loan);
}

const LISTED = 30;

const name = (words: string) => z.optional(z.string().check(z.maxLength(100), z.describe(words)));

const WANTED = {
  stage: z.optional(
    z
      .enum(LOAN_STAGES)
      .check(
        z.describe("Where they stand now. Leave it out to count the leads that came in: some are further by now."),
      ),
  ),
  status: z.optional(
    z
      .enum(LOAN_STATES)
      .check(
        z.describe(
          'Without it only active loans; with closing dates also completed ones, with received dates all. To count what closed in a period, give closing dates and "completed".',
        ),
      ),
  ),
  loanOfficer: name("A loan officer's name, or \"me\" for the member's own loans. Without it everybody's."),
  team: name("A team's name. Without it all teams."),
  leadSource: name("Where they came from, by its name."),
  purpose: z.optional(z.enum(["purchase", "refinance"])),
  propertyState: name("As in TX."),
  receivedFrom: date("First day of the period in which they came in, as in 2026-03-01."),
  receivedTo: date("Last day of that period."),
  closingFrom: date("First day of the period in which they close or have closed."),
  closingTo: date("Last day of that period, as in 2026-03-31."),
  daysWithoutContact: z.optional(
    z.number().check(z.minimum(0), z.describe("Only those not contacted for so many days, or never.")),
  ),
  countsOnly: z.optional(
    z.boolean().check(z.describe("True where only numbers and amounts are asked for: lists no loans.")),
  ),
  sort: z.optional(z.enum(SORTS)),
  page: z.optional(z.number().check(z.minimum(1), z.describe(`${LISTED} loans a page.`))),
};
type Wanted = z.infer<z.ZodMiniObject<typeof WANTED>>;

const listLoans = tool({
  name: "list_loans",
  description:
    "Lists and counts the loans of the pipeline, as on My Loans: which loans close or have closed in a period, how many leads came in, who hasn't been contacted for some days, which are in a stage, whose they are, how many there are and how much they come to. Totals count all that match, also those that aren't listed.",
  input: WANTED,
  begin: async (wanted, context) => ({ result: await listed(wanted, context) }),
});

const DAY = 86_400_000;
/** Wherever the member is, the day hasn't begun yet. */
const before = (day: string | undefined) => (day === undefined ? undefined : Date.parse(day) - DAY);

const isWithin = (day: string | undefined, from = "", to = "9999") => day !== undefined && day >= from && day <= to;

/** Closed loans stay active for a while. */
const wantsClosed = ({ status, closingFrom, closingTo }: Wanted) =>
  status === "completed" && (closingFrom ?? closingTo) !== undefined;

function readWanted(backend: ConvexHttpClient, wanted: Wanted, isMine: boolean) {
  const { status, closingFrom, closingTo, receivedFrom, receivedTo } = wanted;
  const byClosing = closingFrom ?? closingTo;
  const states: readonly LoanState[] =
    status && !wantsClosed(wanted)
      ? [status]
      : byClosing
        ? ["active", "paused", "completed"]
        : (receivedFrom ?? receivedTo)
          ? LOAN_STATES
          : ["active"];
  const changedSince = before(receivedFrom);
  const closedSince = before(closingFrom);
  return Promise.all(
    states.map((state) =>
      readPipeline(backend, {
        ...{ isMine, state },
        ...(changedSince !== undefined && { changedSince }),
        ...(closedSince !== undefined && state === "completed" && { closedSince }),
      }),
    ),
  );
}

const NAMED = ["loanOfficer", "team", "leadSource"] as const;

/** A name that no loan has is misspelt: that is no reason to report zero loans. */
function ofName(loans: Loan[], field: (typeof NAMED)[number], wanted: string | undefined): Loan[] {
  if (!wanted) return loans;
  const found = loans.filter((loan) => holdsTyped([loan[field]], wanted));
  const names = [...new Set(loans.flatMap((loan) => loan[field] ?? []))];
  if (found.length === 0 && names.length > 0)
    throw new ToolError(
      `The member sees no such loan with the ${field} "${wanted}", which says nothing of others' loans. There are some with: ${names.join(", ")}.`,
    );
  return found;
}

/** Members say "Texas", lists show "TX". */
const isIn = ({ propertyState: code = "" }: Loan, wanted: string) =>
  [code, stateNames[code as StateCode]].some((each) => each?.toLowerCase() === wanted.trim().toLowerCase());

async function listed(wanted: Wanted, { backend, timeZone }: ToolContext) {
  const { stage, purpose, propertyState, receivedFrom, receivedTo, closingFrom, closingTo } = wanted;
  const { daysWithoutContact, page = 1, countsOnly = false } = wanted;
  const isMine = wanted.loanOfficer?.trim().toLowerCase() === "me";
  const parts = await readWanted(backend, wanted, isMine);
  const all = parts.flatMap(({ loans }) => loans);
  if (isMine && all.length === 0)
    throw new ToolError("The member is the loan officer of no such loan. Leave out loanOfficer to see others' loans.");
  const names = { ...wanted, loanOfficer: isMine ? undefined : wanted.loanOfficer };
  const named = NAMED.reduce((loans, field) => ofName(loans, field, names[field]), all);
  const isSilent = ({ lastContactedAt: at }: Loan) =>
    daysWithoutContact === undefined || at === undefined || daysSince(at, timeZone) >= daysWithoutContact;
  const byReceipt = receivedFrom !== undefined || receivedTo !== undefined;
  const byClosing = closingFrom !== undefined || closingTo !== undefined;
  const open = named.filter(
    (loan) =>
      (!stage || loan.stage === stage) &&
      (!wantsClosed(wanted) || isClosed(loan)) &&
      (!purpose || loan.purpose === purpose) &&
      (!propertyState || isIn(loan, propertyState)) &&
      (!byReceipt || isWithin(localTime(new Date(loan.receivedAt), timeZone), receivedFrom, receivedTo)) &&
      isSilent(loan),
  );
  const found = byClosing ? open.filter((loan) => isWithin(closingDay(loan, timeZone), closingFrom, closingTo)) : open;
  const sort = byClosing
    ? "closingDate"
    : byReceipt
      ? "newest"
      : daysWithoutContact === undefined
        ? "latestContact"
        : "longestWithoutContact";
  const shown = sorted(found, wanted.sort ?? sort, timeZone).slice((page - 1) * LISTED, page * LISTED);
  const dateless = byClosing
    ? open.filter((loan) => loan.stage === "closing" && loan.state !== "completed" && !closingDay(loan, timeZone))
    : [];
  return {
    total: found.length,
    ...(parts.some(({ isWhole }) => !isWhole) && {
      caution: "There are more loans than could be counted: the totals are at least these.",
    }),
    totalLoanAmount: amountOf(found),
    byStage: countBy(found, (loan) => LOAN_STAGE_LABELS[loan.stage]),
    byLoanOfficer: countBy(found, (loan) => loan.loanOfficer ?? "nobody"),
    byTeam: countBy(found, (loan) => loan.team ?? "none"),
    byLeadSource: countBy(found, (loan) => loan.leadSource ?? "unknown"),
    ...(!countsOnly && {
      ...(found.length > LISTED && { page, pages: Math.ceil(found.length / LISTED) }),
      loans: await rowsOf(
        backend,
        shown.map(({ _id }) => _id),
        timeZone,
      ),
    }),
    ...(dateless.length > 0 && {
      inClosingWithoutDate: `These are in the stage Closing too, but nobody has set their closing date: ${dateless
        .slice(0, LISTED)
        .map(({ loanKey, borrower }) => `${loanKey} ${borrower}`)
        .join(", ")}.`,
    }),
  };
}

const amountOf = (loans: Loan[]) => dollars(loans.reduce((sum, { loanAmountCents = 0 }) => sum + loanAmountCents, 0));

/** As in "Closing: 3, $900,000". */
const countBy = (loans: Loan[], nameOf: (loan: Loan) => string): string[] =>
  [...new Set(loans.map(nameOf))].map((name) => {
    const group = loans.filter((loan) => nameOf(loan) === name);
    return `${name}: ${group.length}, ${amountOf(group)}`;
  });

export const pipelineTools = [searchLoans, listLoans];
