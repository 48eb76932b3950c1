import { defineSchema } from "convex/server";
import { agentTables } from "./schema/agent";
import { balanceSheetTables } from "./schema/balanceSheet";
import { engagementTables } from "./schema/engagement";
import { incomeTables } from "./schema/income";
import { jobTables } from "./schema/jobs";
import { leadTables } from "./schema/leads";
import { loanTables } from "./schema/loans";
import { messagingTables } from "./schema/messaging";
import { migrationTables } from "./schema/migrations";
import { organizationTables } from "./schema/organization";
import { olderTables } from "./schema/olderModel";
import { peopleTables } from "./schema/people";
import { pricingTables } from "./schema/pricing";
import { propertyTables } from "./schema/property";
import { termsTables } from "./schema/terms";
import { underwritingTables } from "./schema/underwriting";
import { voiceTables } from "./schema/voice";

export default defineSchema({
  ...organizationTables,
  ...leadTables,
  ...loanTables,
  ...peopleTables,
  ...propertyTables,
  ...termsTables,
  ...incomeTables,
  ...balanceSheetTables,
  ...pricingTables,
  ...underwritingTables,
  ...messagingTables,
  ...voiceTables,
  ...agentTables,
  ...engagementTables,
  ...olderTables,
  ...jobTables,
  ...migrationTables,
});
