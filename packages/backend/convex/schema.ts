import { defineSchema } from "convex/server";
import { agentTables } from "./schema/agent";
import { applicationTables } from "./schema/olderModel";
import { engagementTables } from "./schema/engagement";
import { leadTables } from "./schema/leads";
import { loanTables } from "./schema/loans";
import { messagingTables } from "./schema/messaging";
import { organisationTables } from "./schema/organisation";
import { peopleTables } from "./schema/people";
import { pricingTables } from "./schema/pricing";
import { underwritingTables } from "./schema/underwriting";
import { voiceTables } from "./schema/voice";

export default defineSchema({
  ...organisationTables,
  ...leadTables,
  ...loanTables,
  ...peopleTables,
  ...pricingTables,
  ...underwritingTables,
  ...messagingTables,
  ...voiceTables,
  ...agentTables,
  ...engagementTables,
  ...applicationTables,
});
