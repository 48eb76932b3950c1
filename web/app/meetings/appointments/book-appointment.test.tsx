import { api } from "@velto/backend/convex/_generated/api";
import { toastManager } from "@velto/ui/components/toast";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { convex } from "@/lib/data/backend-client";
import { BackendError } from "@/lib/data/readable-error";
import { answer } from "@/testing/answer";
import { bookAppointment } from "./book-appointment";

type Toast = Parameters<typeof toastManager.add>[0];

const booking = {
  startsAt: 1,
  endsAt: 2,
  timeZone: "UTC",
  title: "Time with Ada",
  participants: [],
  requestId: "r1",
};

let toasts: Toast[];
let sent: unknown[];
beforeEach(() => {
  vi.useFakeTimers();
  [toasts, sent] = [[], []];
  vi.spyOn(toastManager, "add").mockImplementation((toast) => {
    toasts.push(toast);
    return "";
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** The calendar's answers, given one by one. */
function withCalendar(refusals: Error[] = []) {
  vi.spyOn(convex, "mutation").mockImplementation((async (_: unknown, args: { requestId: string }) => {
    sent.push(args.requestId);
    const refusal = refusals.shift();
    if (refusal) throw refusal;
    return "m1";
  }) as never);
  let tell = () => {};
  let result: object | undefined;
  const stop = vi.fn();
  vi.spyOn(convex, "watchQuery").mockReturnValue({
    onUpdate: (listener: () => void) => {
      tell = listener;
      return stop;
    },
    localQueryResult: () => result,
  } as never);
  return {
    stop,
    become: (next: object) => {
      result = next;
      tell();
    },
  };
}

test.each([
  [{ syncState: "synced" }, { type: "success", title: "Appointment scheduled" }],
  [
    { syncState: "failed", syncError: "No calendar is connected." },
    {
      type: "error",
      title: "Appointment saved; calendar sync needs attention",
      description: "No calendar is connected.",
    },
  ],
])("a calendar that says %j is told once", async (answer, toast) => {
  const { become, stop } = withCalendar();
  await bookAppointment(booking);
  become({ syncState: "pending" });
  become({ syncState: "syncing" });
  expect(toasts).toEqual([]);
  become(answer);
  vi.advanceTimersByTime(100_000);
  expect(toasts).toMatchObject([toast]);
  expect(stop).toHaveBeenCalledOnce();
});

test("a calendar that says nothing is waited for a minute and a half", async () => {
  const { stop } = withCalendar();
  await bookAppointment(booking);
  vi.advanceTimersByTime(89_000);
  expect(toasts).toEqual([]);
  vi.advanceTimersByTime(1000);
  expect(toasts).toMatchObject([{ title: "Appointment saved" }]);
  expect(stop).toHaveBeenCalledOnce();
});

test("an appointment stands on the disk until it is answered, since its dialog has gone", async () => {
  withCalendar();
  answer(api.organizationMemberships.getSelf, {}, { _id: "nora" });
  const booked = bookAppointment(booking);
  expect(Object.values(localStorage)).toEqual([expect.stringContaining("Time with Ada")]);
  await booked;
  expect(localStorage).toHaveLength(0);
});

test("a refused appointment is kept, with the reason, and sent again as the same one", async () => {
  const reason = new BackendError("Loan not found.", { cause: null });
  withCalendar([new Error("Offline"), reason]);
  await bookAppointment(booking);
  const retry = () => (toasts.at(-1) as { actionProps: { onClick: () => void } }).actionProps.onClick();
  retry();
  await vi.waitFor(() => expect(toasts).toHaveLength(2));
  retry();
  await vi.waitFor(() => expect(sent).toEqual(["r1", "r1", "r1"]));
  expect(toasts).toMatchObject([
    {
      title: "Couldn't schedule appointment",
      description: "Your appointment details are saved. Try again.",
      timeout: 0,
    },
    { description: "Loan not found. Your appointment details are saved. Try again." },
  ]);
});
