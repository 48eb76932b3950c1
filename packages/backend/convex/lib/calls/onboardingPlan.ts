import type { Doc } from "../../_generated/dataModel";
import type { Registration } from "../../partners/registrations";

type Run = Doc<"onboardingRuns">;
export type Question = "business" | "number" | "a2p";

/** What is done, with the words that members read. Each begins with its verb. */
export const WORK = {
  business: "Register business",
  search: "Find phone numbers",
  rent: "Buy phone number",
  callerName: "Register caller name",
  calls: "Verify outgoing calls",
  brand: "Register brand",
  review: "Review brand",
  campaign: "Register campaign",
  automationCampaign: "Register automation campaign",
} as const;
export type Work = keyof typeof WORK;

export type Next = { ask: Question } | { work: Work } | "completed";

const CHARGED = { brandCents: 4400, campaignCents: 1500, campaignCount: 2, monthlyCents: 2500 };
/** What the telephone company asks, and a quarter on top. */
const MARK_UP = 1.25;

export function quoteFor(mode: Run["mode"]): NonNullable<Run["quote"]> {
  const { brandCents, campaignCents, campaignCount, monthlyCents } = CHARGED;
  // A test costs nothing.
  const totalCents = mode === "mock" ? 0 : Math.round((brandCents + campaignCents * campaignCount) * MARK_UP);
  // Another price is another version by itself.
  const version = [mode, totalCents, monthlyCents].join("-");
  return { ...CHARGED, totalCents, mode, version };
}

/** Registered with details that have been corrected since. */
export const OUTDATED = "OUTDATED";

/**
 * The next step, read from what exists already: so a run that broke off goes on where it was, and nothing is paid for
 * twice.
 */
export function nextOf({ answers = {}, registrations, numberId, mode }: Run): Next {
  const isRegistered = (what: Registration) =>
    registrations[what] !== undefined && registrations[what].status !== OUTDATED;
  if (!answers.isConfirmed) return { ask: "business" };
  if (!isRegistered("business")) return { work: "business" };
  if (!numberId) {
    if (answers.choice) return { work: "rent" };
    return answers.areaCode === undefined ? { ask: "number" } : { work: "search" };
  }
  if (!isRegistered("callerName")) return { work: "callerName" };
  if (!isRegistered("calls")) return { work: "calls" };
  // Once the brand is paid for, a new price no longer matters.
  if (!registrations.brand && answers.quoteVersion !== quoteFor(mode).version) return { ask: "a2p" };
  if (!isRegistered("brand")) return { work: "brand" };
  if (registrations.brand?.status !== "APPROVED") return { work: "review" };
  if (!isRegistered("campaign")) return { work: "campaign" };
  if (!isRegistered("automationCampaign")) return { work: "automationCampaign" };
  return "completed";
}

/** Whether carriers still look at one of the campaigns. */
export const isInReview = ({ campaign, automationCampaign }: Run["registrations"]): boolean =>
  [campaign, automationCampaign].some((registered) => registered?.status === "PENDING");

export const isRefused = (registrations: Run["registrations"]): boolean =>
  Object.values(registrations).some(({ status }) => status === "FAILED");

/** How long to wait before the carriers are asked again. Played ones are quick. */
export const untilReviewed = (mode: Run["mode"]): number => (mode === "mock" ? 1 : 60) * 60_000;
