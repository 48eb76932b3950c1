import { fetchWithin } from "@velto/utils/fetch-within";
import type { Absence } from "../lib/absence";
import { choosePartner, type PartnerAccess } from "./choosePartner";
import { textRefusal } from "./textRefusals";
import { LOGIN_REFUSED, report } from "./twilio";

export interface OutgoingText {
  /** Our id, by which reports name the text and the company recognises a repeat. */
  messageId: string;
  participantId: string;
  from: string;
  to: string;
  body: string;
  /** Addresses from which the company fetches the files. */
  mediaUrls: string[];
  /** When it was handed over for the first time. */
  at: number;
  /** Set when it may have left during an absence, without our knowledge. */
  missed?: Missed | undefined;
}

/** The absences, and the company's ids of the texts to the same people that we know of. */
interface Missed {
  times: Absence[];
  known: string[];
}

interface Arrived {
  from: string;
  to: string;
  body: string;
  externalId: string;
}

export type HandedOver =
  | { state: "accepted"; externalId: string }
  | { state: "refused"; reason: string }
  /** The company didn't take it; it may be offered again soon. */
  | { state: "busy" };

/** Hands texts to the telephone company, which reports their fate to the endpoints of `twilio.ts`. */
export interface MessagesPartner {
  /** Prepares texting to these numbers. "waiting" when that isn't done yet; fails when it can't be. */
  setUp(from: string, to: string[]): Promise<"ready" | "waiting">;
  /** Fails when it is unknown whether the company took the text. */
  send(text: OutgoingText): Promise<HandedOver>;
  /**
   * Looks up a text whose answer got lost, or that may have left in an absence. Never sends. "doubtful": the recipients
   * got another text then, which may have been this one in other words.
   */
  find(text: OutgoingText, missed?: Missed): Promise<HandedOver | "unknown" | "doubtful">;
  /** The texts that one of our numbers has received since then, the oldest first. */
  arrived(to: string, since: number): Promise<Arrived[]>;
  /** Whether the recipients are played too, and answer. */
  isPlayed?: boolean;
}

const LONGEST_ANSWER = 15_000;
const DAY = 86_400_000;
/** How long a text may take to show up in the company's list. */
const UNTIL_LISTED = 60_000;

interface Listed {
  sid: string;
  from: string;
  direction: string;
  body: string;
  date_created: string;
}

/** Texts run over the account that calls run over. Each recipient gets a text of their own. */
const client = ({ address, key }: PartnerAccess): MessagesPartner => {
  const account = encodeURIComponent(key.split(":")[0] ?? "");
  const all = `/2010-04-01/Accounts/${account}/Messages.json`;
  const ask = (path: string, init: RequestInit = {}) =>
    fetchWithin(LONGEST_ANSWER, `${address}${path}`, { ...init, headers: { authorization: `Basic ${btoa(key)}` } });
  /** The newest first. */
  const list = async (since: number, between: Record<string, string>): Promise<Listed[]> => {
    const day = new Date(since - DAY).toISOString().slice(0, 10);
    const query = new URLSearchParams({ ...between, "DateSent>": day, PageSize: "1000" });
    const found: Listed[] = [];
    for (let path: string | null | undefined = `${all}?${query.toString()}`; path;) {
      const response = await ask(path);
      if (!response.ok) throw new Error(`The telephone company answered with status ${response.status}.`);
      const page = (await response.json()) as { messages?: Listed[]; next_page_uri?: string | null };
      found.push(...(page.messages ?? []));
      path = page.next_page_uri;
    }
    return found;
  };
  return {
    setUp: async () => "ready",
    async send({ messageId, participantId, from, to, body, mediaUrls }) {
      const fields = new URLSearchParams({ From: from, To: to, Body: body });
      for (const url of mediaUrls) fields.append("MediaUrl", url);
      fields.set("StatusCallback", report("text-state", { messageId, participantId }));
      const response = await ask(all, { method: "POST", body: fields });
      const answer = (await response.json().catch(() => ({}))) as { sid?: string; message?: string; code?: number };
      // A fault on the company's side says nothing about the text.
      if (response.status >= 500) throw new Error(`The telephone company answered with status ${response.status}.`);
      if (response.status === 429) return { state: "busy" };
      if (response.status === 401) return { state: "refused", reason: LOGIN_REFUSED };
      if (!response.ok) {
        const reason = textRefusal(answer.code, from) ?? answer.message ?? "The telephone company refused the message.";
        return { state: "refused", reason };
      }
      if (!answer.sid) throw new Error("The telephone company didn't name the message.");
      return { state: "accepted", externalId: answer.sid };
    },
    async find({ from, to, body, at }, missed) {
      const times = missed?.times ?? [{ from: at, to: Infinity }];
      const messages = await list(times[0]!.from, { From: from, To: to });
      const candidates = messages.filter(({ sid, date_created: date }) => {
        const isThen = times.some((time) => Date.parse(date) >= time.from - 5000 && Date.parse(date) <= time.to);
        return isThen && !missed?.known.includes(sid);
      });
      const sent = candidates.find((one) => one.body === body);
      if (sent) return { state: "accepted", externalId: sent.sid };
      if (missed && candidates.length > 0) return "doubtful";
      const isListed = Date.now() - (missed?.times.at(-1)!.to ?? at) >= UNTIL_LISTED;
      return isListed ? { state: "refused", reason: "The message wasn't sent." } : "unknown";
    },
    async arrived(to, since) {
      const messages = await list(since, { To: to });
      return messages
        .filter(({ direction, date_created: date }) => direction === "inbound" && Date.parse(date) >= since - 5000)
        .map(({ from, body, sid: externalId }) => ({ from, to, body, externalId }))
        .toReversed();
    },
  };
};

/** The last digits of test numbers 555-01xx say what happens to texts to them. */
const digits = (number: string) => /55501(\d\d)$/.exec(number)?.[1];

const UNCERTAIN_FOR = 30_000;

const standIn: MessagesPartner = {
  isPlayed: true,
  arrived: async () => [],
  async setUp(_from, to) {
    if (to.some((number) => digits(number) === "90")) throw new Error("This number can't receive text messages.");
    return to.some((number) => digits(number) === "93") ? "waiting" : "ready";
  },
  async send({ messageId, participantId, to }) {
    if (digits(to) === "91") return { state: "refused", reason: "The telephone company refused the message." };
    if (digits(to) === "95") throw new Error("The telephone company didn't answer.");
    return { state: "accepted", externalId: `played-${messageId}-${participantId}` };
  },
  async find({ messageId, participantId, to, at }) {
    // The company takes a text only together with its answer. One without an answer never reached it, except to the
    // number that plays a lost answer.
    if (digits(to) !== "95") return { state: "refused", reason: "The message wasn't sent." };
    return Date.now() - at < UNCERTAIN_FOR
      ? "unknown"
      : { state: "accepted", externalId: `played-${messageId}-${participantId}` };
  },
};

export const messagesPartner = () =>
  choosePartner({ settings: "TELEPHONY", client, standIn, missing: "No telephone service is connected." });
