import { api } from "@velto/backend/convex/_generated/api";
import { addOrganization, startBackend } from "@velto/backend/convex/lib/fixture.support";
import { expect, test, vi } from "vitest";
import { QueryStore } from "@/testing/query-store";
import { type NumberAssignment, type NumberPool, optimisticallyAssignNumber } from "./number-caches";

const NUMBERS = { Nora: "+16145550101", Caleb: "+16145550102", system: "+16145550100" };
type Holder = keyof typeof NUMBERS | "Priya";

const SEARCHES: { type: NumberPool; searchQuery?: string }[] = [
  { type: "personal" },
  { type: "system" },
  { type: "personal", searchQuery: "(614) 555-0101" },
  { type: "personal", searchQuery: "priya" },
  { type: "system", searchQuery: "NORA" },
];

async function open() {
  vi.useFakeTimers();
  const backend = startBackend();
  const company = await addOrganization(backend, "coo", {
    Nora: "admin",
    Caleb: "loan_officer",
    Priya: "loan_officer",
  });
  const { orgId, members } = company;
  const assignmentTo = (holder: Holder): NumberAssignment =>
    holder === "system" ? { type: "system" } : { type: "personal", membershipId: members[holder]! };
  const ids = new Map<Holder, string>();
  await backend.run(async (ctx) => {
    for (const [holder, number] of Object.entries(NUMBERS) as [keyof typeof NUMBERS, string][]) {
      const ready = { enabled: true, smsReady: true, voiceReady: true, numberType: "local" as const, assignedAt: 1 };
      ids.set(
        holder,
        await ctx.db.insert("telephonyNumbers", { orgId, number, assignment: assignmentTo(holder), ...ready }),
      );
    }
  });
  const nora = company.as("Nora");
  const requests = SEARCHES.map((args) => ({ ...args, paginationOpts: { cursor: null, numItems: 20 } }));
  const read = async () => ({
    lists: await Promise.all(requests.map(async (args) => (await nora.query(api.telephonyNumbers.list, args)).page)),
    members: await nora.query(api.telephonyNumbers.members, {}),
    viewer: await nora.query(api.sms.viewer, {}),
  });
  const store = new QueryStore();
  const first = await read();
  for (const [index, args] of requests.entries()) {
    store.add(api.telephonyNumbers.list, args, { page: first.lists[index]!, isDone: true, continueCursor: "" });
  }
  store.add(api.telephonyNumbers.members, {}, first.members).add(api.sms.viewer, {}, first.viewer);
  const shown = () => ({
    lists: requests.map((args) => store.getQuery(api.telephonyNumbers.list, args)!.page),
    members: store.getQuery(api.telephonyNumbers.members, {}),
    viewer: store.getQuery(api.sms.viewer, {}),
  });
  return { nora, store, read, shown, assignmentTo, idOf: (holder: Holder) => ids.get(holder)! };
}

test.each<[from: Holder, to: Holder]>([
  ["Nora", "system"],
  ["Nora", "Priya"],
  ["Nora", "Nora"],
  ["system", "Priya"],
])("the number of %s shows with %s as it will be stored", async (from, to) => {
  const { nora, store, read, shown, assignmentTo, idOf } = await open();
  const change = { numberId: idOf(from), assignment: assignmentTo(to) };
  optimisticallyAssignNumber(store, change);
  await nora.mutation(api.telephonyNumbers.assign, change);
  expect(shown()).toEqual(await read());
  vi.useRealTimers();
});
