import { api } from "@velto/backend/convex/_generated/api";
import { addOrganization, startBackend } from "@velto/backend/convex/lib/fixture.support";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { QueryStore } from "@/testing/query-store";
import { optimisticallyCreateAppointment } from "./appointment-cache";

const NOW = Date.parse("2026-03-10T15:00:00Z");
const HOUR = 3_600_000;
const DAY = 24 * HOUR;
beforeEach(() => vi.useFakeTimers({ now: NOW }));
afterEach(() => vi.useRealTimers());

test("an appointment shows in each list, week and loan as the backend will have it", async () => {
  const backend = startBackend();
  const company = await addOrganization(backend, "one", { Nora: "admin" });
  const { _id: loanId } = await company.addLoan({ officer: "Nora" });
  const nora = company.as("Nora");
  const loanKey = `${company.team.identifier}-1`;
  const book = (day: number, title: string) => ({
    startsAt: NOW + day * DAY,
    endsAt: NOW + day * DAY + HOUR,
    title,
    requestId: title,
    loanId,
    timeZone: "UTC",
    participants: [{ email: "ada@example.com", name: "Ada" }],
  });
  for (const [day, title] of [
    [2, "Second"],
    [4, "Fourth"],
    [-3, "Past"],
  ] as const)
    await nora.mutation(api.calendarEvents.create, book(day, title));

  const lists = (["upcoming", "past"] as const).flatMap((tab) =>
    [{}, { searchQuery: "Second" }].map((search) => ({
      tab,
      ...search,
      nowDate: NOW,
      paginationOpts: { cursor: null, numItems: 20 },
    })),
  );
  const weeks = [0, 3, 7].map((day) => ({ startsAt: NOW + (day - 7) * DAY, endsAt: NOW + day * DAY }));
  const read = async () => ({
    lists: await Promise.all(lists.map((args) => nora.query(api.calendarEvents.listMine, args))),
    weeks: await Promise.all(weeks.map((args) => nora.query(api.calendarEvents.listForWeek, args))),
    loan: await nora.query(api.loans.workspace, { loanKey }),
  });
  /** What the member sees of it. */
  const seen = ({ lists: meetings, weeks: events, loan }: Awaited<ReturnType<typeof read>>) => ({
    lists: meetings.map(({ page }) => page.map(({ event, loanId: id }) => [event.title, event.start, event.end, id])),
    weeks: events.map((week) =>
      week.map(({ title, accepted, startsAt, endsAt }) => [title, accepted, startsAt, endsAt]),
    ),
    next: loan.loan.nextAppointmentAt,
  });
  for (const [day, title] of [
    [3, "Third"],
    [1, "First"],
    [9, "Ninth"],
    [-1, "Yesterday"],
    [-9, "Long ago"],
  ] as const) {
    const store = new QueryStore().add(
      api.organizationMemberships.getSelf,
      {},
      await nora.query(api.organizationMemberships.getSelf, {}),
    );
    const before = await read();
    lists.forEach((args, index) => store.add(api.calendarEvents.listMine, args, before.lists[index]));
    weeks.forEach((args, index) => store.add(api.calendarEvents.listForWeek, args, before.weeks[index]));
    store.add(api.loans.workspace, { loanKey }, before.loan);
    optimisticallyCreateAppointment(store, book(day, title));
    await nora.mutation(api.calendarEvents.create, book(day, title));
    const shown = {
      lists: lists.map((args) => store.getQuery(api.calendarEvents.listMine, args)!),
      weeks: weeks.map((args) => store.getQuery(api.calendarEvents.listForWeek, args)!),
      loan: store.getQuery(api.loans.workspace, { loanKey })!,
    };
    expect(seen(shown)).toEqual(seen(await read()));
  }
});
