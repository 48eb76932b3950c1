import { api } from "@velto/backend/convex/_generated/api";
import { type Offered, offersTo } from "@velto/definitions/rights";
import { useFastQuery } from "@/lib/data/queries";

/** The role without the prefix that the member's own role comes with. */
export const plainRole = (role: string): string => role.replace(/^org:/, "");

const known = new Map<string, Readonly<Record<Offered, boolean>>>();

/** The same object for the same role. */
export function rightsOf(role: string): Readonly<Record<Offered, boolean>> {
  const name = plainRole(role);
  const rights = known.get(name) ?? offersTo(name);
  known.set(name, rights);
  return rights;
}

/** `const { mayAdminister } = useRights()`. This only decides what is shown: the backend checks every right itself. */
export const useRights = (): Readonly<Record<Offered, boolean>> =>
  rightsOf(useFastQuery(api.organizationMemberships.getSelf, {}).role);
