import { format } from "date-fns";
import * as z from "zod/mini";

export interface Participant {
  email: string;
  name?: string;
}

/** An appointment before it is booked. */
export interface AppointmentDraft {
  startDate: Date;
  endDate: Date;
  participants: Participant[];
  /** Identifies the booking, however often it is sent. */
  requestId: string;
  title: string;
  /** A place, a link, or the number at which they speak. */
  location: string;
}

export const participantLabel = ({ name, email }: Participant): string => name || email;

export const formatScheduledTime = ({ startDate, endDate }: Pick<AppointmentDraft, "startDate" | "endDate">): string =>
  `${format(startDate, "EEEE, MMMM d, h:mm aaa")} - ${format(endDate, "h:mm aaa")}`;

export const canBook = ({ startDate, endDate, title }: AppointmentDraft): boolean =>
  endDate.getTime() > startDate.getTime() && title.trim() !== "";

const address = z.email();

/**
 * People who can be chosen: without search text those already chosen, so that they can be removed, otherwise all who
 * match it. Addresses that differ only in letter case are one person.
 */
export function participantOptions(chosen: readonly Participant[], typed: string): Participant[] {
  const email = typed.trim().toLowerCase();
  if (!email) return [...chosen];
  const isNew = address.safeParse(email).success && !chosen.some((one) => one.email.toLowerCase() === email);
  return isNew ? [{ email }] : [];
}
