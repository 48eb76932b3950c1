import { LPA_AIM_PROVIDERS } from "@velto/definitions/integrations/lpa";
import type { Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import type { AgencyLogin } from "../../partners/credit";
import { unseal } from "../files/seal";
import { without } from "../rows";
import { type ConnectionConfig, connectionOfKind, connectionsOf } from "./connections";
import { lpaEnvironment } from "./environment";

type UnderwritingConfig = Extract<ConnectionConfig, { category: "aus" }>;

/** The agency's connection while it is on. */
export async function underwritingConnection(
  ctx: QueryCtx,
  orgId: Id<"organizations">,
  kind: UnderwritingConfig["kind"],
): Promise<UnderwritingConfig | null> {
  const connection = await connectionOfKind(ctx, orgId, kind);
  if (connection?.status !== "healthy" || connection.config.category !== "aus") return null;
  const { config } = connection;
  // What was saved with the environment's login has none of its own.
  const hasLogin = config.kind !== "freddie-mac" || config.password !== "" || lpaEnvironment() !== null;
  return hasLogin ? config : null;
}

/** What the agency is told about who submits. Throws when a stored secret doesn't open. */
export function openUnderwritingLogin(
  config: UnderwritingConfig,
  orgId: Id<"organizations">,
): AgencyLogin & Record<string, unknown> {
  const environment = config.kind === "freddie-mac" ? lpaEnvironment() : null;
  if (environment && config.kind === "freddie-mac") {
    const { username, password, sellerNumber, tpoNumber } = environment;
    const number = config.role === "LoanSeller" ? sellerNumber : tpoNumber;
    return { ...without(config, "category", "kind"), username, password, tpoNumber: number ?? "" };
  }
  const { passwordEncrypted, password, ...rest } = config as UnderwritingConfig & {
    passwordEncrypted?: string;
    password?: string;
  };
  const sealed = passwordEncrypted ?? password;
  return {
    ...without(rest, "category", "kind"),
    username: config.username,
    password: sealed ? unseal(sealed, orgId) : "",
  };
}

/** The services, by their codes, whose reports on assets and income the organisation sends along with its loans. */
export async function lpaVerificationServices(ctx: QueryCtx, orgId: Id<"organizations">): Promise<string[]> {
  const enabled = new Set(
    (await connectionsOf(ctx, orgId))
      .filter(({ config, status }) => config.category === "verification" && status === "healthy")
      .map(({ config }) => config.kind),
  );
  return LPA_AIM_PROVIDERS.filter(({ slug }) => enabled.has(slug)).map(({ code }) => code);
}
