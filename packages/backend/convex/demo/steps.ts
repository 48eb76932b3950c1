import { INVESTORS } from "@velto/pricing/investor-products";
import type { ActionCtx, MutationCtx } from "../_generated/server";
import { keepGuidelines, storeGuidelines } from "../lib/pricing/guidelines";
import { insertLeadSource, leadSourceBySlug } from "../lib/organization/leadSources";
import { addLargeBatch, arrangeLargeTeams, LARGE_BATCH, LARGE_LOANS } from "./large";
import { addDemoCalls, storeSounds } from "./calls";
import { addDemoLoans } from "./loans";
import { addDemoAutomation, approveModels } from "./agent";
import { addDemoChats } from "./chats";
import { addDemoAccounts, addDemoConnections } from "./connections";
import { addDemoConditions } from "./conditions";
import { addDemoCredit, drawDemoReports } from "./credit";
import { addDemoFindings, drawDemoFindings } from "./findings";
import { addDemoConversation, storeConversationPhotos } from "./conversation";
import { addDemoDocuments, DEMO_DOCUMENTS, drawDemoDocuments } from "./documents";
import { addDemoStopRules } from "./engagement";
import { addDemoFinances } from "./finances";
import { addDemoImports, addDemoLeads } from "./leads";
import { addLogos, storeLogos } from "./logos";
import { addDemoPhones } from "./phones";
import { addDemoPricing, addDemoSheet, DEMO_SHEETS, storeDemoSheet } from "./pricing";
import { addDemoInbox, addLongConversation, storePhotos } from "./inbox";
import { addDemoIncomes } from "./incomes";
import { addDemoCompensation } from "./investors";
import { addDemoMeetings } from "./meetings";
import { addDemoNotes } from "./notes";
import { addDemoNotifications, addManyNotifications, storeMessages } from "./notifications";
import { addOfficersInboxes } from "./officers";
import { type Demo, type Member, WEBSITE } from "./people";
import { connectArive, furnishSecondOrganization } from "./secondOrganization";
import { addDemoSequences } from "./sequences";
import { furnishOrganization, seatOffice } from "./setting";
import { addDemoTasks, storeMessage } from "./tasks";
import { addDemoWork } from "./work";

export type DemoSize = "demo" | "large" | "empty";

interface DemoStep {
  /** Work that no transaction can do, such as storing files. `run` gets its result. */
  prepare?: (ctx: ActionCtx, now: number, organizationAuthId: string) => Promise<unknown>;
  /** Runs once for each organisation, in one transaction: at most 16,000 rows. */
  run: (ctx: MutationCtx, demo: Demo, prepared: never) => Promise<void>;
}

/** A step whose `run` gets what `prepare` has made. */
const prepared = <Made>(step: {
  prepare: (ctx: ActionCtx, now: number, organizationAuthId: string) => Promise<Made>;
  run: (ctx: MutationCtx, demo: Demo, made: Made) => Promise<void>;
}): DemoStep => step;

/**
 * The data of each feature, in the order in which it is made. An organization remembers the names of its steps: an
 * existing data folder gets the new ones at the next start.
 */
const demoSteps: Record<string, DemoStep> = {
  setting: {
    run: async (ctx, { organization, members, now }) => {
      await furnishOrganization(ctx, organization);
      const nora = members.get("nora");
      if (nora) await furnishOther(ctx, nora, now);
    },
  },
  logos: prepared({ prepare: storeLogos, run: (ctx, { orgId }, logos) => addLogos(ctx, orgId, logos) }),
  loans: { run: (ctx, { orgId, now }) => addDemoLoans(ctx, orgId, now) },
  work: {
    run: async (ctx, { members, now }) => {
      const nora = members.get("nora");
      if (nora) await addDemoWork(ctx, nora, now);
    },
  },
  calls: prepared({ prepare: storeSounds, run: addDemoCalls }),
  ...Object.fromEntries(
    Object.keys(DEMO_DOCUMENTS).map((loanKey) => [
      `documents of ${loanKey}`,
      prepared({
        prepare: (ctx, now) => drawDemoDocuments(ctx, loanKey, now),
        run: (ctx, demo, drawn) => addDemoDocuments(ctx, demo, loanKey, drawn),
      }),
    ]),
  ),
  ...Object.fromEntries(
    DEMO_SHEETS.map((investorNmlsId) => [
      `rate sheet of ${investorNmlsId}`,
      prepared({
        prepare: (ctx, now) => storeDemoSheet(ctx, investorNmlsId, now),
        run: (ctx, _demo, sheet) => addDemoSheet(ctx, sheet),
      }),
    ]),
  ),
  pricing: { run: (ctx, { orgId }) => addDemoPricing(ctx, orgId) },
  notes: { run: addDemoNotes },
  finances: { run: addDemoFinances },
  conversation: prepared({ prepare: storeConversationPhotos, run: addDemoConversation }),
  sequences: { run: addDemoSequences },
  incomes: { run: addDemoIncomes },
  ARIVE: { run: connectArive },
  connections: { run: addDemoConnections },
  credit: prepared({ prepare: drawDemoReports, run: addDemoCredit }),
  findings: prepared({ prepare: drawDemoFindings, run: addDemoFindings }),
  inbox: prepared({ prepare: storePhotos(1), run: addDemoInbox }),
  compensation: { run: addDemoCompensation },
  "AI models": { run: approveModels },
  chats: { run: addDemoChats },
  conditions: { run: addDemoConditions },
  ...Object.fromEntries(
    Object.entries(INVESTORS).map(([investor, { nmlsId }]) => [
      `guidelines of ${investor}`,
      prepared({
        prepare: (ctx) => keepGuidelines(ctx, nmlsId),
        run: (ctx, _demo, kept) => storeGuidelines(ctx, kept),
      }),
    ]),
  ),
  "rules of engagement": { run: addDemoStopRules },
  tasks: prepared({ prepare: storeMessage, run: addDemoTasks }),
  notifications: prepared({ prepare: storeMessages, run: addDemoNotifications }),
  meetings: { run: addDemoMeetings },
  phones: { run: addDemoPhones },
  "other inboxes": { run: addOfficersInboxes },
  accounts: { run: addDemoAccounts },
  "lead data": { run: addDemoLeads },
  "lead imports": { run: addDemoImports },
  "the office's team": { run: (ctx, { orgId, members }) => seatOffice(ctx, orgId, members) },
};

async function furnishOther(ctx: MutationCtx, nora: Member, now: number): Promise<void> {
  const memberships = await ctx.db
    .query("organizationMemberships")
    .withIndex("by_userId_orgId", (q) => q.eq("userId", nora.userId))
    .collect();
  for (const membership of memberships) {
    const other = await ctx.db.get(membership.orgId);
    if (other?.slug === "osprey-hollow") await furnishSecondOrganization(ctx, other, membership, now);
  }
}

/** A company on its first day: its own team, and one place where leads come from. */
const firstDay: DemoStep = {
  run: async (ctx, { orgId }) => {
    if (!(await leadSourceBySlug(ctx, orgId, WEBSITE.slug))) await insertLeadSource(ctx, { ...WEBSITE, orgId });
  },
};

const largeSteps: Record<string, DemoStep> = {
  "many notifications": { run: addManyNotifications },
  "long conversation": { run: addLongConversation },
  "large teams": { run: (ctx, { orgId }) => arrangeLargeTeams(ctx, orgId) },
  ...Object.fromEntries(
    Array.from({ length: Math.ceil(LARGE_LOANS / LARGE_BATCH) }, (_, batch): [string, DemoStep] => [
      `loans up to ${Math.min((batch + 1) * LARGE_BATCH, LARGE_LOANS)}`,
      { run: (ctx, { orgId, now }) => addLargeBatch(ctx, orgId, batch * LARGE_BATCH, now) },
    ]),
  ),
};

/** Switched on last, so that automations don't react to the data of the other steps. */
const lastSteps: Record<string, DemoStep> = { automation: { run: addDemoAutomation } };

export const demoStepsOf: Record<DemoSize, Record<string, DemoStep>> = {
  empty: { "first day": firstDay },
  demo: { ...demoSteps, ...lastSteps },
  large: { ...demoSteps, ...largeSteps, ...lastSteps },
};
