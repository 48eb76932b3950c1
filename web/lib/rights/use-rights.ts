import { api } from "@velto/backend/convex/_generated/api";
import type { OrganizationRole } from "@velto/definitions/organization-roles";
import { useFastQuery } from "@/lib/data/queries";

/** What screens offer to whom. What a member may really do is decided by the backend. */
const RIGHTS = {
  /** Lists, views and sequences of the whole organisation, its members, phone numbers, products and margins. */
  mayAdminister: ["admin"],
  /** Telephone calls to borrowers. */
  mayCall: ["owner", "admin", "manager", "loan_officer", "processor", "underwriter"],
  /** The company's own particulars, and its fees, conditions and rules. */
  mayManageCompany: ["owner", "admin", "manager"],
  /** Connections to outside services. */
  mayConnectServices: ["owner", "admin", "manager"],
  /** Where leads come from, what is known of them, and lists of them. */
  mayManageLeadSources: ["owner", "admin", "manager"],
  /** Which investors the organisation works with, and on what terms. */
  mayManageInvestors: ["owner", "admin", "manager"],
  /** Whether there is an agent, and which AI models it may ask. */
  maySetAgent: ["owner", "admin"],
  /** What the program does by itself, on calls and loans of everybody. */
  maySetAutomation: ["owner", "admin", "manager"],
  maySaveViewsForAnyTeam: ["admin", "manager"],
  maySeeTeamSettings: ["owner", "admin", "manager"],
  maySeeEveryTeam: ["owner", "admin", "manager"],
} as const satisfies Record<string, readonly OrganizationRole[]>;

export type Right = keyof typeof RIGHTS;

/** The role by its plain name: the member's own one comes with a prefix. */
export const plainRole = (role: string): string => role.replace(/^org:/, "");

const known = new Map<string, Readonly<Record<Right, boolean>>>();

/** The same object for the same role. */
function rightsOf(role: string): Readonly<Record<Right, boolean>> {
  const name = plainRole(role);
  const rights =
    known.get(name) ??
    (Object.fromEntries(
      Object.entries(RIGHTS).map(([right, roles]) => [right, roles.some((each) => each === name)]),
    ) as Record<Right, boolean>);
  known.set(name, rights);
  return rights;
}

/** `const { mayAdminister } = useRights()` */
export const useRights = (): Readonly<Record<Right, boolean>> =>
  rightsOf(useFastQuery(api.organizationMemberships.getSelf, {}).role);
