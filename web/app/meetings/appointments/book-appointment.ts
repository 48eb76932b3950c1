import { api } from "@velto/backend/convex/_generated/api";
import { toastManager } from "@velto/ui/components/toast";
import type { FunctionArgs, FunctionReturnType } from "convex/server";
import { convex } from "@/lib/data/backend-client";
import { followQuery } from "@/lib/data/follow-query";
import { optimistic } from "@/lib/data/optimistic";
import { addToOutbox } from "@/lib/data/outbox";
import { BackendError } from "@/lib/data/readable-error";
import { optimisticallyCreateAppointment } from "./appointment-cache";

type Booking = FunctionArgs<typeof api.calendarEvents.create>;

/** A calendar that answers at all has usually answered within this time. */
const LONGEST_SYNC = 90_000;

const TITLE = "Couldn't schedule appointment";
const KEPT = "Your appointment details are saved. Try again.";

/**
 * Books an appointment and reports the result, even if the member has moved on to another page. `renew` gives the booking
 * for another try, with what the member has corrected since.
 */
export async function bookAppointment(booking: Booking, renew = () => booking): Promise<void> {
  const answered = addToOutbox(api.calendarEvents.create, booking, TITLE);
  try {
    const optimisticUpdate = optimistic<Booking>(optimisticallyCreateAppointment);
    const id = await convex.mutation(api.calendarEvents.create, { ...booking }, { optimisticUpdate });
    answered();
    followSync(id);
  } catch (error) {
    answered(error);
    const toastId = `appointment-${booking.requestId}`;
    const retry = () => {
      toastManager.close(toastId);
      void bookAppointment(renew(), renew);
    };
    toastManager.add({
      id: toastId,
      type: "error",
      timeout: 0,
      title: TITLE,
      description: error instanceof BackendError ? `${error.message} ${KEPT}` : KEPT,
      actionProps: { children: "Retry", onClick: retry },
    });
  }
}

/** The appointment is booked; this reports whether it reached the member's own calendar. */
function followSync(id: string): void {
  const endWaiting = () => clearTimeout(timer);
  const tell = (meeting: FunctionReturnType<typeof api.calendarEvents.get>) => {
    if (meeting?.syncState === "pending" || meeting?.syncState === "syncing") return false;
    endWaiting();
    const hasFailed = meeting?.syncState === "failed";
    toastManager.add({
      type: hasFailed ? "error" : "success",
      title: hasFailed ? "Appointment saved; calendar sync needs attention" : "Appointment scheduled",
      description: meeting?.syncError,
    });
    return true;
  };
  const timer = setTimeout(() => {
    stop();
    toastManager.add({
      title: "Appointment saved",
      description:
        "Calendar sync is taking longer than expected. Check your connected calendar before creating it again.",
    });
  }, LONGEST_SYNC);
  const stop = followQuery(api.calendarEvents.get, { id }, { tell, onFailure: endWaiting });
}
