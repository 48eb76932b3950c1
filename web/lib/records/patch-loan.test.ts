import { api } from "@velto/backend/convex/_generated/api";
import { addOrganization, startBackend } from "@velto/backend/convex/lib/fixture.support";
import type { LoanTableDisplay } from "@velto/loan/views/display";
import { LOAN_SALES_MILESTONES, LOAN_STAGES, LOAN_STATES } from "@velto/loan/loan-lifecycle";
import { dice } from "@velto/utils/testing/dice";
import type { FunctionArgs } from "convex/server";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { QueryStore } from "@/testing/query-store";
import type { LoanListArguments, LoanRow } from "./loan-lists";
import { patchLoan } from "./patch-loan";

const NOW = Date.parse("2026-03-10T15:00:00Z");
const DAY = 86_400_000;
beforeEach(() => vi.useFakeTimers({ now: NOW }));
afterEach(() => vi.useRealTimers());

const BY_UPDATE: LoanTableDisplay = { groupBy: "none", orderBy: "updatedAt", direction: "desc" };
const list = (args: Partial<LoanListArguments>): LoanListArguments => ({
  view: "all",
  filters: [],
  display: BY_UPDATE,
  paginationOpts: { cursor: null, numItems: 100 },
  ...args,
});

/** A company with loans of all kinds, and all that its administrator's window has read. */
async function openWindow(seed: number) {
  const { pick } = dice(seed);
  const backend = startBackend();
  const company = await addOrganization(backend, "coo", { Nora: "admin", Caleb: "loan_officer" });
  for (let index = 0; index < 12; index++)
    await company.addLoan({
      officer: pick(["Nora", "Caleb"]),
      standing: {
        stage: pick(LOAN_STAGES),
        state: pick(LOAN_STATES),
        salesMilestone: pick(LOAN_SALES_MILESTONES),
        closedAt: pick([undefined, NOW - 5 * DAY, NOW - 31 * DAY]),
        lastContactedAt: pick([undefined, NOW - 2 * DAY]),
      },
    });
  const nora = company.as("Nora");
  await nora.mutation(api.leadProviders.create, { name: "Referral", slug: "referral", color: "green" });
  const sources = await nora.query(api.leadProviders.list, {});
  const views = await Promise.all(
    (["personal", "team", "organization"] as const).map((scope) =>
      nora.mutation(api.views.create, {
        name: scope,
        scope,
        filters: [{ id: "1", field: "state", operator: "is_not", values: ["paused"] }],
        loanView: "in-process",
        displayOptions: { displayProperties: [], groupBy: "status" },
        icon: null,
        isTeamDefault: false,
        ...(scope === "team" && { teamIdentifier: company.team.identifier }),
      }),
    ),
  );
  const scopes = [{}, { workspace: true as const }, { teamIdentifier: company.team.identifier }];
  const officerFilter = { id: "2", field: "assignedUserId", operator: "equals", values: [company.members["Nora"]] };
  const lists = [
    ...scopes.flatMap((scope) =>
      (["all", "qualified", "in-process", "closed"] as const).map((view) => list({ ...scope, view })),
    ),
    list({ workspace: true, filters: [officerFilter] }),
    list({ workspace: true, filters: [{ id: "3", field: "stage", operator: "is_any_of", values: ["closing"] }] }),
    ...views.map((viewId) => list({ viewId })),
  ];

  const read = async () => ({
    lists: await Promise.all(lists.map(async (args) => (await nora.query(api.loans.list, args)).page as LoanRow[])),
    counts: await Promise.all(scopes.map((scope) => nora.query(api.loans.counts, scope))),
  });
  const store = new QueryStore()
    .add(api.organizationMemberships.getSelf, {}, await nora.query(api.organizationMemberships.getSelf, {}))
    .add(api.organizationMemberships.list, {}, await nora.query(api.organizationMemberships.list, {}))
    .add(api.leadProviders.list, {}, sources);
  for (const id of views) store.add(api.views.get, { id }, await nora.query(api.views.get, { id }));
  const before = await read();
  lists.forEach((args, index) => store.add(api.loans.list, args, { page: before.lists[index] }));
  scopes.forEach((scope, index) => store.add(api.loans.counts, scope, before.counts[index]));

  const shown = () => ({
    lists: lists.map((args) => store.getQuery(api.loans.list, args)!.page as LoanRow[]),
    counts: scopes.map((scope) => store.getQuery(api.loans.counts, scope)),
  });
  return { company, sources, nora, pick, store, before, read, shown };
}

/** What lists show of the loans they have; loans that a change adds arrive only with the live result. */
const known = (rows: LoanRow[], before: LoanRow[]) =>
  rows
    .filter((row) => before.some(({ _id }) => _id === row._id))
    .map((loan) => ({
      _id: loan._id,
      stage: loan.stage,
      state: loan.state,
      pipelineStatus: loan.pipelineStatus,
      leadSource: loan.leadSource,
      leadSourceId: loan.leadSourceId,
      // The backend makes its own times differ by a millisecond.
      closed: loan.closedAt && Math.floor(loan.closedAt / 1000),
      activity: Math.floor(loan.contactSortAt / 1000),
      officer: loan.assignedLoanOfficer?.name,
    }))
    .toSorted((a, b) => a._id.localeCompare(b._id));

type Window = Awaited<ReturnType<typeof openWindow>>;

/** What the window shows before the backend has answered, and what it will show then. */
async function compare({ before, read, shown }: Window) {
  vi.advanceTimersByTime(1000);
  const lists = (all: LoanRow[][]) => all.map((rows, index) => known(rows, before.lists[index]!));
  const [seen, stored] = [shown(), await read()];
  return [
    { ...seen, lists: lists(seen.lists) },
    { ...stored, lists: lists(stored.lists) },
  ] as const;
}

test("a changed loan shows in lists and totals as the backend will store it", async () => {
  for (let seed = 1; seed <= 20; seed++) {
    const window = await openWindow(seed);
    const { company, sources, nora, pick, store, before } = window;
    const { _id: loanId, acquisition } = pick(before.lists.flat());
    const officerId = company.members[pick(["Nora", "Caleb"])]!;
    const change = pick<Omit<FunctionArgs<typeof api.loans.updateWorkspace>, "loanId">>([
      { stage: pick(LOAN_STAGES) },
      { state: pick(LOAN_STATES.filter((state) => state !== "completed")) },
      { assignedLoanOfficerId: officerId },
      { leadSourceId: pick(sources)._id },
    ]);
    const { leadSourceId, ...others } = change;
    patchLoan(store, loanId, leadSourceId ? { acquisition: { receivedAt: 0, ...acquisition, leadSourceId } } : others);
    await nora.mutation(api.loans.updateWorkspace, { loanId, ...change });
    const [seen, stored] = await compare(window);
    expect({ seed, change, ...seen }).toEqual({ seed, change, ...stored });
  }
});

test("reassigned loans leave and stay as the backend will have it", async () => {
  for (let seed = 1; seed <= 8; seed++) {
    const window = await openWindow(seed);
    const { company, nora, pick, store, before } = window;
    const loanIds = [...new Set(before.lists.flat().map(({ _id }) => _id))].slice(0, 4);
    const args = { loanIds, toMembershipId: company.members[pick(["Nora", "Caleb"])]! };
    patchLoan(store, loanIds, { assignedLoanOfficerId: args.toMembershipId });
    await nora.mutation(api.loans.reassign, args);
    const [seen, stored] = await compare(window);
    expect({ seed, ...seen }).toEqual({ seed, ...stored });
  }
});
