import { api } from "@velto/backend/convex/_generated/api";
import { convex } from "@/lib/data/backend-client";
import { desktop } from "@/lib/desktop";
import { openLink } from "@/lib/navigation/location";
import { rightsOf } from "@/lib/rights/use-rights";

export type AccountProvider = "google" | "outlook";

/** Opens the provider's sign-in page in the system's browser. Never throws. */
export async function connectAccount({
  provider,
  accountId,
}: {
  provider: AccountProvider;
  /** The account to renew, if there is one. */
  accountId?: string;
}): Promise<{ status: "success" | "error" }> {
  try {
    const { role } = await convex.query(api.organizationMemberships.getSelf, {});
    if (!rightsOf(role).mayConnectAccounts) return { status: "error" };
    const { url } = await convex.action(api.unipileActions.connect, {
      ...(accountId !== undefined && { accountId }),
      provider: provider === "google" ? "GOOGLE" : "OUTLOOK",
      returnUrl: `${desktop.config.webUrl}/settings/connected-accounts`,
    });
    await openLink(url);
    return { status: "success" };
  } catch {
    return { status: "error" };
  }
}
