import type { MutationCtx } from "../_generated/server";
import { knownBusiness } from "../lib/calls/onboarding";
import { quoteFor, WORK } from "../lib/calls/onboardingPlan";
import { REGISTRATIONS } from "../partners/registrations";
import type { Demo } from "./people";

const FIRST_NUMBER = "+16145550100";
/** Rented this morning: it isn't registered in a campaign yet. */
const NEW_NUMBER = "+16145550104";

/** The phones were set up long ago, and one officer's number is new. */
export async function addDemoPhones(ctx: MutationCtx, { organization, orgId, members }: Demo): Promise<void> {
  const owen = members.get("owen");
  if (owen) {
    await ctx.db.insert("telephonyNumbers", {
      orgId,
      number: NEW_NUMBER,
      assignment: { type: "personal", membershipId: owen._id },
      enabled: true,
      smsReady: false,
      voiceReady: true,
      numberType: "local",
    });
  }
  const nora = members.get("nora");
  const user = nora && (await ctx.db.get(nora.userId));
  if (!user) return;
  const workflowId = `set up by ${user.username}`;
  const telephonyConfigId = await ctx.db.insert("telephonyConfigs", { orgId, workflowId });
  const registered = REGISTRATIONS.map((name) => [name, { sid: `played-${name}`, status: "APPROVED" }] as const);
  const { search: _hidden, ...work } = WORK;
  await ctx.db.insert("onboardingRuns", {
    orgId,
    telephonyConfigId,
    workflowId,
    status: "completed",
    mode: "mock",
    pendingInput: null,
    phoneNumber: FIRST_NUMBER,
    registrations: Object.fromEntries(registered),
    steps: Object.entries(work).map(([id, name]) => ({
      id,
      name,
      status: "success" as const,
      ...(id === "rent" && { details: [{ label: "Phone Number", value: FIRST_NUMBER }] }),
    })),
    numbers: [],
    quote: quoteFor("mock"),
    business: {
      ...knownBusiness({ organization, user, membership: nora }),
      ein: "009900417",
      phone: "+16145550101",
      website: "https://tallowbridge.example",
      employeeCount: 10,
      dailyCallVolume: 60,
    },
    answers: { isConfirmed: true, quoteVersion: quoteFor("mock").version },
  });
}
