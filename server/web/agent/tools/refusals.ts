import { api } from "@velto/backend/convex/_generated/api";
import type { ConvexHttpClient } from "convex/browser";

interface Reached {
  mobilePhone?: string | undefined;
  email?: string | undefined;
}

/** What each of these people no longer wants from us, in their own words. */
export async function readRefusals(backend: ConvexHttpClient, people: readonly Reached[]) {
  const ways = people.map(({ mobilePhone, email }) => mobilePhone || email || "");
  return (await backend.query(api.agentLoans.refusals, { ways })).map((refuses) => refuses ?? undefined);
}
