import { LONGEST_LENDER_BRANCH, type LpaRole, lpaNumberFault } from "@velto/definitions/integrations/lpa";
import { WHOLESALE_LENDERS } from "@velto/pricing/wholesale-lenders";
import type { Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { isSandbox } from "../../partners/sandbox";
import { fail } from "../errors";
import { checkLoginLength, type ConnectionConfig, connectionOfKind } from "./connections";
import { lpaEnvironment } from "./environment";

export type LpaConfig = Extract<ConnectionConfig, { kind: "freddie-mac" }>;

/** The enabled investors marked as sponsors; all enabled ones while none is marked. */
async function sponsoringLenders(ctx: QueryCtx, orgId: Id<"organizations">): Promise<{ key: string; name: string }[]> {
  const investors = await ctx.db
    .query("orgInvestors")
    .withIndex("by_orgId_nmlsId", (q) => q.eq("orgId", orgId))
    .collect();
  const enabled = investors.filter((investor) => investor.enabled);
  const marked = enabled.filter(({ isSponsor }) => isSponsor);
  const sponsors = new Set((marked.length > 0 ? marked : enabled).map(({ nmlsId }) => nmlsId));
  return WHOLESALE_LENDERS.filter(({ nmlsId }) => sponsors.has(nmlsId)).map(({ nmlsId, name }) => ({
    key: nmlsId,
    name,
  }));
}

/** How Loan Product Advisor is reached from here, without any secret. */
export async function lpaSetup(ctx: QueryCtx, orgId: Id<"organizations">) {
  const environment = lpaEnvironment();
  const { sellerNumber, tpoNumber, sellerReady = false, tpoReady = false } = environment ?? {};
  return {
    credentialSource: environment ? ("environment" as const) : ("organization" as const),
    environment: environment || isSandbox() ? ("sandbox" as const) : ("production" as const),
    environmentCredentials: { sellerNumber, tpoNumber, sellerReady, tpoReady },
    sponsoringLenders: await sponsoringLenders(ctx, orgId),
  };
}

export interface TypedLpaLogin {
  role: LpaRole;
  username: string;
  /** Sealed; without one the stored password stays. */
  password: string;
  tpoNumber: string;
  lenderBranch?: string;
  sponsoringLenderKey?: string;
}

/** The connection to be stored, after the same checks as in the dialog. */
export async function lpaConfig(
  ctx: QueryCtx,
  orgId: Id<"organizations">,
  { role, password, ...typed }: TypedLpaLogin,
): Promise<LpaConfig> {
  const known = (await connectionOfKind(ctx, orgId, "freddie-mac"))?.config as LpaConfig | undefined;
  const stored = known?.password ?? "";
  const config: LpaConfig = {
    category: "aus",
    kind: "freddie-mac",
    role,
    username: typed.username.trim(),
    tpoNumber: typed.tpoNumber.trim(),
    lenderBranch: typed.lenderBranch?.trim() || undefined,
    // Sellers submit for themselves.
    sponsoringLenderKey: role === "LoanSeller" ? undefined : typed.sponsoringLenderKey || undefined,
    password: password || stored,
  };
  if ((config.lenderBranch?.length ?? 0) > LONGEST_LENDER_BRANCH) fail("Use at most 4 characters.");
  const { sponsoringLenders: sponsors, environmentCredentials, credentialSource } = await lpaSetup(ctx, orgId);
  if (config.sponsoringLenderKey && !sponsors.some(({ key }) => key === config.sponsoringLenderKey))
    fail("Choose another sponsoring lender.");
  if (credentialSource === "environment") {
    const { sellerReady, tpoReady } = environmentCredentials;
    const isReady = role === "LoanSeller" ? sellerReady : tpoReady && (!config.sponsoringLenderKey || sellerReady);
    if (!isReady) fail("Complete the server's LPA test-account configuration before saving.");
    return config;
  }
  if (!config.username) fail("Enter your S2S username.");
  const fault = lpaNumberFault(role, config.tpoNumber);
  if (fault) fail(fault);
  checkLoginLength(config.username);
  if (!config.password) fail("Enter your S2S password.");
  return config;
}
