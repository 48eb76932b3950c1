import { fetchWithin } from "@velto/utils/fetch-within";
import { fail } from "../lib/errors";
import { choosePartner, type PartnerAccess } from "./choosePartner";

export interface CalendarEntry {
  /** Our id, by which the calendar recognises a repeat. */
  id: string;
  /** Whose calendar: the connected account, as the gateway knows it. */
  accountId: string;
  title: string;
  location?: string;
  /** In milliseconds since the epoch. */
  startsAt: number;
  endsAt: number;
  timeZone: string;
  attendees: { email: string; name?: string }[];
}

/** A member's connected calendar. We send the invitations ourselves; the calendar doesn't. */
interface CalendarPartner {
  /** Fails with a sentence for the member when the calendar doesn't take it. */
  add(entry: CalendarEntry): Promise<{ eventId: string; calendarId: string }>;
  /** Whether colleagues' calendars are played as well. */
  isPlayed?: boolean;
}

const LONGEST_ANSWER = 20_000;
/** The pauses before a busy or absent service is asked again. After the last try the member is told at once. */
const PAUSES = [3000, 12_000];

const isPassing = (response: Response | null) => !response || response.status === 429 || response.status >= 500;

const client = ({ address, key }: PartnerAccess): CalendarPartner => ({
  async add({ accountId, startsAt, endsAt, ...entry }) {
    // The gateway recognises a repeat by its id.
    const ask = () =>
      fetchWithin(LONGEST_ANSWER, `${address}/accounts/${encodeURIComponent(accountId)}/events`, {
        method: "POST",
        headers: { "content-type": "application/json", authorization: `Bearer ${key}`, "idempotency-key": entry.id },
        body: JSON.stringify({
          ...entry,
          start: new Date(startsAt).toISOString(),
          end: new Date(endsAt).toISOString(),
          notify: false,
        }),
      }).catch(() => null);
    let response = await ask();
    for (const pause of PAUSES) {
      if (!isPassing(response)) break;
      await new Promise((goOn) => setTimeout(goOn, pause));
      response = await ask();
    }
    if (!response) fail("Your calendar can't be reached.");
    if (response.status === 404) fail("Connect your calendar to see this appointment there.");
    if (!response.ok) fail("Your calendar didn't take the appointment.");
    const { eventId, calendarId } = (await response.json()) as { eventId?: unknown; calendarId?: unknown };
    if (typeof eventId !== "string" || typeof calendarId !== "string") fail("Your calendar didn't answer.");
    return { eventId, calendarId };
  },
});

/** A title that contains "fail" is refused. */
const standIn: CalendarPartner = {
  isPlayed: true,
  async add({ id, accountId, title }) {
    if (title.toLowerCase().includes("fail")) fail("Your calendar didn't take the appointment.");
    return { eventId: `played-${id}`, calendarId: accountId };
  },
};

/** The gateway that holds the members' accounts also holds their calendars. */
export const calendarPartner = () =>
  choosePartner({ settings: "UNIPILE", client, standIn, missing: "No calendar is connected." });
