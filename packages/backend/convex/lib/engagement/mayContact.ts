import { timeZonesOf, timeZonesOfPhone } from "@velto/definitions/time-zones";
import { type Hours, nextClosing, nextOpening, USUAL_HOURS } from "@velto/sequences/contact-hours";
import type { Doc } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { missedTextsReadBy } from "../absence";
import type { Caller } from "../caller";
import { canOpenLoan } from "../loan/loanAccess";
import { hasLicenseFor, unlicensedOfficer } from "../organization/licenses";
import { borrowersOf } from "../sequences/loanFacts";
import { namesOfRefused, refusalOf, refusalsOf, understoodBy } from "./refusals";
import { reasonToStop, stopRulesOf } from "./stopRules";

type Loan = Doc<"newLoans">;

const HOUR = 3_600_000;

export interface Contact {
  loan: Loan;
  medium: "sms" | "email" | "dial";
  /** Who is to call. Absent where it is written in the name of the loan's own officer. */
  by?: Caller | undefined;
  /** By which it is planned: its rules hold. */
  sequenceId?: Doc<"sequenceRuns">["sequenceId"] | undefined;
  /** Those that a step has of its own. */
  hours?: Hours | undefined;
  /** When they wrote to us, where they wait for an answer. */
  askedAt?: number | undefined;
}

export type Permission =
  | { kind: "yes"; until: number }
  /** It is night where they live, or a member has to do something first. */
  | { kind: "asleep"; until: number }
  /** Until somebody decides that it goes on. */
  | { kind: "paused" }
  /** A colleague may. */
  | { kind: "notTheirs" }
  /**
   * They hear nothing more from us by itself; the reason stands on the run that ends by it. With `otherWays` only this step
   * is left out: "Stop calling, text works."
   */
  | { kind: "never"; reason: string; otherWays?: true };

/**
 * May this person be contacted now, by this member? The one place that knows, asked at the moment in which something leaves by
 * itself, whichever way it waited until then. Whom a member writes to or calls by hand is the member's decision.
 */
export async function mayContact(ctx: QueryCtx, contact: Contact, now = Date.now()): Promise<Permission> {
  const { loan, by, askedAt } = contact;
  if (by && !isTheirs(by, loan)) return { kind: "notTheirs" };
  const { primary } = await borrowersOf(ctx, loan);
  const refused = primary && refusalOf(await refusalsOf(ctx, primary), contact.medium);
  if (refused?.what === "automatic") return { kind: "never", reason: "Borrower opted out" };
  if (refused)
    return { kind: "never", reason: `The borrower wants no more ${namesOfRefused([refused.what])}.`, otherWays: true };
  const reason = reasonToStop(await stopRulesOf(ctx, loan.orgId, contact.sequenceId), loan);
  if (reason) return { kind: "never", reason };
  if (loan.state === "paused" && askedAt === undefined) return { kind: "paused" };
  if (await unlicensedOfficer(ctx, loan)) return { kind: "asleep", until: now + HOUR };
  // What they have just said may be a refusal.
  const understoodAt = Math.max(
    primary ? await understoodBy(ctx, primary, contact.medium) : 0,
    await missedTextsReadBy(ctx),
  );
  if (understoodAt > now) return { kind: "asleep", until: understoodAt };
  const hours = hoursOf(contact, now);
  if (!hours) return { kind: "yes", until: Infinity };
  const timeZones = await timeZonesAt(ctx, loan, primary);
  const opensAt = nextOpening(hours, now, timeZones);
  return opensAt > now
    ? { kind: "asleep", until: opensAt }
    : { kind: "yes", until: nextClosing(hours, now, timeZones) };
}

/** Nobody calls a colleague's lead, or one from a state in which they have no licence. */
function isTheirs(by: Caller, loan: Loan): boolean {
  const { assignedLoanOfficerId: officerId, subjectPropertyState: state } = loan;
  const isOthers = officerId !== undefined && officerId !== by.membership._id;
  return canOpenLoan(by, loan) && !isOthers && hasLicenseFor(by.membership, state);
}

/**
 * Where a borrower may live. Whoever buys doesn't live there yet: without a home on record it is there, or where their number
 * belongs.
 */
export async function timeZonesAt(ctx: QueryCtx, loan: Loan, person?: Doc<"loanPeople">): Promise<readonly string[]> {
  const home = person && (await homeState(ctx, person));
  if (home) return timeZonesOf(home);
  return [...timeZonesOf(loan.subjectPropertyState), ...timeZonesOfPhone(person?.mobilePhone)];
}

/** Whoever has just written is awake. An answer that was held up, as by a computer that was closed, may come at night. */
const AWAKE = 30 * 60_000;

/** Letters wait in silence until somebody reads them. */
function hoursOf({ medium, hours, askedAt = 0 }: Contact, now: number): Hours | undefined {
  if (medium === "email" || now - askedAt < AWAKE) return hours;
  return hours ?? USUAL_HOURS;
}

async function homeState(ctx: QueryCtx, { _id }: Doc<"loanPeople">): Promise<string | undefined> {
  const residences = await ctx.db
    .query("loanPersonResidences")
    .withIndex("by_personId", (q) => q.eq("personId", _id))
    .collect();
  return residences.find(({ residencyType }) => residencyType === "Current")?.address.stateCode;
}
