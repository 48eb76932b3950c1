import { api } from "@velto/backend/convex/_generated/api";
import { queryClient, queryOptions } from "@/lib/data/query-client";

const MY_LOANS = "/my-loans";
/** Texts and mail stand on one page. */
const HOMES = { "my-loans": MY_LOANS, inbox: "/inbox", messages: "/inbox" } as const;
const PATIENCE = 1000;

/**
 * The screen that the member has chosen to begin with. If the answer is slow or fails, the usual first screen opens.
 */
export async function findHome(): Promise<string> {
  const isLate = new Promise<null>((late) => setTimeout(() => late(null), PATIENCE));
  const preferences = queryClient.fetchQuery(queryOptions(api.memberPreferences.get, {})).catch(() => null);
  const chosen = (await Promise.race([preferences, isLate])) as { defaultHomeView?: keyof typeof HOMES } | null;
  return HOMES[chosen?.defaultHomeView ?? "my-loans"];
}
