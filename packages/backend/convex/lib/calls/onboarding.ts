import { type BusinessDetails, companyTypes, businessTypes, jobPositions } from "@velto/definitions/business-details";
import { internal } from "../../_generated/api";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { registrationsPartner } from "../../partners/registrations";
import type { Caller } from "../caller";
import { writeToAdministrators } from "../messages/writeToAdministrators";
import { scheduleNumberSetUp } from "./numberPools";
import { isInReview, isRefused, nextOf, quoteFor, untilReviewed, type Work, WORK } from "./onboardingPlan";

type Run = Doc<"onboardingRuns">;

/** Longer than any step takes. */
const LONGEST_STEP = 60_000;

/** Asks the members or begins the next step, whichever the run needs. */
export async function continueOnboarding(ctx: MutationCtx, runId: Id<"onboardingRuns">): Promise<void> {
  const run = await ctx.db.get(runId);
  if (!run) return;
  const next = nextOf(run);
  if (next === "completed") return complete(ctx, run);
  if ("work" in next) return startWork(ctx, run, next.work);
  const pendingInput = { eventName: `${next.ask}:${crypto.randomUUID()}`, kind: next.ask };
  const quote = next.ask === "a2p" ? quoteFor(run.mode) : run.quote;
  await ctx.db.patch(runId, { status: "inProgress", pendingInput, quote, work: undefined });
}

async function startWork(ctx: MutationCtx, run: Run, name: Work): Promise<void> {
  const stepId = crypto.randomUUID();
  const steps = [...run.steps, { id: stepId, name: WORK[name], status: "pending" as const }];
  await ctx.db.patch(run._id, { status: "inProgress", pendingInput: null, steps });
  await scheduleWork(ctx, run._id, { name, stepId }, registrationsPartner().delay);
}

/** The step is stored in the run before it is carried out, so that another job can follow one that breaks off. */
export async function scheduleWork(
  ctx: MutationCtx,
  runId: Id<"onboardingRuns">,
  { name, stepId }: { name: string; stepId: string },
  pause: number,
): Promise<void> {
  const due = Date.now() + pause + LONGEST_STEP;
  await ctx.db.patch(runId, { work: { name, stepId, due } });
  await ctx.scheduler.runAfter(pause, internal.onboardingSteps.carryOut, { runId, stepId, due });
  await ctx.scheduler.runAfter(pause + LONGEST_STEP, internal.onboardingSteps.followUp, { runId, due });
}

async function complete(ctx: MutationCtx, run: Run): Promise<void> {
  const reviewAt = isInReview(run.registrations) ? Date.now() + untilReviewed(run.mode) : undefined;
  await ctx.db.patch(run._id, { status: "completed", pendingInput: null, work: undefined, reviewAt });
  await setUpNumbers(ctx, run.orgId);
  if (isRefused(run.registrations)) await tellOfRefusal(ctx, run._id);
}

/** The business couldn't be verified, or its texts were refused: what is wrong shows above the details. */
export async function askForCorrection(ctx: MutationCtx, runId: Id<"onboardingRuns">): Promise<void> {
  const pendingInput = { kind: "business" as const, eventName: `business:${crypto.randomUUID()}`, correction: true };
  await ctx.db.patch(runId, { status: "failed", pendingInput });
}

/**
 * A review takes days, in which nobody looks at the set-up: without a letter the company would wait for ever to send
 * its first text.
 */
export async function tellOfRefusal(ctx: MutationCtx, runId: Id<"onboardingRuns">): Promise<void> {
  await askForCorrection(ctx, runId);
  const run = (await ctx.db.get(runId))!;
  const issues = Object.values(run.registrations).flatMap((registered) => registered.issues ?? []);
  const reasons = issues.map(({ label, message }) => `${label}: ${message}\n`).join("");
  await writeToAdministrators(ctx, run.orgId, {
    about: `refused-texts-${run._id}-${run.answers?.corrections ?? 0}`,
    subject: "Carriers refuse your company's texts",
    text: `${reasons}\nNo texts leave until the business details are corrected: Settings, Phone Numbers, Phone Setup.\n`,
  });
}

/** What follows the brand's review begins days later, when nobody looks at it either. */
export async function tellOfFailure(ctx: MutationCtx, { orgId, registrations, work }: Run, reason = ""): Promise<void> {
  if (!registrations["brand"] || !work) return;
  await writeToAdministrators(ctx, orgId, {
    about: `stopped-setup-${work.stepId}`,
    subject: "Your company's phone setup has stopped",
    text: `${reason}\n\nNo texts leave until the failed step is tried again: Settings, Phone Numbers, Phone Setup.\n`,
  });
}

/** Numbers that waited for a campaign may text now. */
export async function setUpNumbers(ctx: MutationCtx, orgId: Id<"organizations">): Promise<void> {
  for (const type of ["personal", "system"] as const) {
    const numbers = await ctx.db
      .query("telephonyNumbers")
      .withIndex("by_orgId_assignment_type", (q) => q.eq("orgId", orgId).eq("assignment.type", type))
      .filter((q) => q.eq(q.field("smsReady"), false))
      .collect();
    for (const { _id } of numbers) await scheduleNumberSetUp(ctx, _id);
  }
}

/** Begins a run. `business` is what the form shows at first. */
export async function startRun(
  ctx: MutationCtx,
  config: Doc<"telephonyConfigs">,
  business: Run["business"],
): Promise<void> {
  const workflowId = crypto.randomUUID();
  const runId = await ctx.db.insert("onboardingRuns", {
    orgId: config.orgId,
    telephonyConfigId: config._id,
    workflowId,
    status: "inProgress",
    mode: registrationsPartner().isPlayed ? "mock" : "live",
    pendingInput: null,
    registrations: {},
    steps: [],
    numbers: [],
    quote: null,
    business,
  });
  await ctx.db.patch(config._id, { workflowId });
  await continueOnboarding(ctx, runId);
}

export const EMPTY_BUSINESS: BusinessDetails = {
  businessName: "",
  businessType: businessTypes[2],
  callerName: "",
  city: "",
  companyType: companyTypes[0],
  dailyCallVolume: 0,
  ein: "",
  email: "",
  employeeCount: 0,
  firstName: "",
  jobPosition: jobPositions[6],
  lastName: "",
  phone: "",
  postalCode: "",
  region: "",
  stockExchange: "",
  stockTicker: "",
  street: "",
  streetSecondary: "",
  title: "",
  website: "",
  privacyPolicy: "",
  terms: "",
};

const LONGEST_CALLER_NAME = 15;

/** Letters, digits and a few signs, from the first letter on, cut between words where that is possible. */
function callerNameOf(company: string): string {
  const allowed = company.replace(/[^A-Za-z0-9., ]/g, "").replace(/^[^A-Za-z]+/, "");
  if (allowed.length <= LONGEST_CALLER_NAME) return allowed.trim();
  const cut = allowed.slice(0, LONGEST_CALLER_NAME + 1);
  return cut.slice(0, Math.max(cut.lastIndexOf(" "), 0) || LONGEST_CALLER_NAME).trim();
}

/** What is known of the organisation, and of the member who sets it up. */
export function knownBusiness(
  { organization, user, membership }: Pick<Caller, "organization" | "user" | "membership">,
  contact?: Pick<Doc<"marketingSettings">, "domain" | "supportPhoneNumber"> | null,
): Run["business"] {
  const { name, address } = organization;
  const website = contact?.domain?.trim();
  return {
    ...EMPTY_BUSINESS,
    businessName: name,
    callerName: callerNameOf(name),
    street: address?.streetAddress ?? "",
    city: address?.city ?? "",
    region: (address?.state ?? "").toUpperCase(),
    postalCode: address?.zip ?? "",
    firstName: user.firstName,
    lastName: user.lastName,
    email: user.email,
    title: membership.publicMetadata?.title ?? "",
    phone: contact?.supportPhoneNumber ?? "",
    website: website ? `https://${website.replace(/^(https?:)?\/\//i, "")}` : "",
  };
}
