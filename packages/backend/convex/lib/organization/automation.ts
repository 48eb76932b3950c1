import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";

export type Automation = Omit<Doc<"automationSettings">, "_id" | "_creationTime" | "orgId">;

export const NO_AUTOMATION: Automation = {
  realtimeTranscriptionEnabled: false,
  postCallTranscriptionEnabled: false,
  propertyTaxEnabled: false,
  propertyTaxTrigger: "qualifying_credit",
  sequenceReplyHandlingEnabled: false,
};

/**
 * Several states punish recording without notice. So calls are recorded only where they are to be written down, and
 * everybody on the line hears of it first.
 */
export const recordsCalls = ({ realtimeTranscriptionEnabled, postCallTranscriptionEnabled }: Automation): boolean =>
  realtimeTranscriptionEnabled || postCallTranscriptionEnabled;

export const storedAutomation = ({ db }: QueryCtx, orgId: Id<"organizations">) =>
  db
    .query("automationSettings")
    .withIndex("by_orgId", (q) => q.eq("orgId", orgId))
    .first();

/** What the program may do by itself for an organisation: only what a member has switched on. */
export async function automationOf(ctx: QueryCtx, orgId: Id<"organizations">): Promise<Automation> {
  const stored = await storedAutomation(ctx, orgId);
  if (!stored) return NO_AUTOMATION;
  const { _id, _creationTime, orgId: _orgId, ...settings } = stored;
  return settings;
}
