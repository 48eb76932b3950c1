import type { Doc, Id } from "../../_generated/dataModel";
import { internal } from "../../_generated/api";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { type EncompassLogin, encompass } from "../../partners/encompass";
import { ariveConnection } from "../../partners/arive";
import { connectionOfKind } from "../connections/connections";
import { unseal } from "../files/seal";

/** Where companies keep their loans, and the field that holds a loan's number there. */
export const LOAN_SYSTEMS = {
  arive: { name: "ARIVE", number: "ariveLoanId" },
  encompass: { name: "Encompass", number: "encompassLoanId" },
} as const;
export type LoanSystem = keyof typeof LOAN_SYSTEMS;

type EncompassConfig = Extract<Doc<"orgConnections">["config"], { kind: "encompass" }>;

/** The organisation's Encompass while it is on. */
export async function encompassConnection(ctx: QueryCtx, orgId: Id<"organizations">): Promise<EncompassConfig | null> {
  const connection = await connectionOfKind(ctx, orgId, "encompass");
  return connection?.status === "healthy" && connection.config.category === "los" ? connection.config : null;
}

export const openEncompassLogin = (config: EncompassConfig, orgId: Id<"organizations">): EncompassLogin => ({
  clientId: config.clientId,
  clientSecret: unseal(config.clientSecretEncrypted, orgId),
  instanceId: config.instanceId,
  username: config.username,
  password: unseal(config.passwordEncrypted, orgId),
});

const LONGEST_EXPORT = 5 * 60_000;

/**
 * Hands a loan over, or hands it over again. Its number there arrives on the loan. A renewal only brings the other system up
 * to date: nobody has submitted the loan anew.
 */
export async function startExport(
  ctx: MutationCtx,
  loan: Doc<"newLoans">,
  system: LoanSystem,
  { isRenewal = false } = {},
): Promise<void> {
  const { delay } = system === "arive" ? ariveConnection() : encompass();
  const request = { loanId: loan._id, requestId: crypto.randomUUID(), isRenewal };
  await ctx.db.patch(loan._id, { ariveExport: "running", ariveExportId: request.requestId, exportedTo: system });
  await ctx.scheduler.runAfter(delay, internal.zapierSubscriptions.exportLoan, request);
  // A restart in the middle swallows the answer.
  await ctx.scheduler.runAfter(LONGEST_EXPORT, internal.zapierSubscriptions.settle, request);
}

/** Long enough for whoever is still typing. */
const PAUSE = 2 * 60_000;

/** Another system keeps the loan as well: what changes here goes there a little later. */
export async function renewThere(ctx: MutationCtx, loanId: Id<"newLoans">): Promise<void> {
  const loan = await ctx.db.get(loanId);
  if (!loan || loan.isRenewalDue || !(loan.ariveLoanId ?? loan.encompassLoanId)) return;
  await ctx.db.patch(loanId, { isRenewalDue: true });
  await ctx.scheduler.runAfter(PAUSE, internal.zapierSubscriptions.renew, { loanId });
}
