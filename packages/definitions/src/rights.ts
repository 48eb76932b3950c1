import type { OrganizationRole } from "./organization-roles";

/** What functions and endpoints ask for. Staff is everybody but borrowers. */
export type Right = "staff" | "manage" | "admin" | "connectAccounts";

export const HOLDERS: Record<Right, readonly OrganizationRole[]> = {
  staff: ["owner", "admin", "manager", "loan_officer", "processor", "underwriter"],
  manage: ["owner", "admin", "manager"],
  admin: ["owner", "admin"],
  /**
   * Only the Google and Microsoft accounts of these members are of use: the program works with their mail and
   * appointments.
   */
  connectAccounts: ["owner", "admin", "loan_officer"],
};

export function holdsRight(role: string, right: Right): boolean {
  const holders: readonly string[] = HOLDERS[right];
  return holders.includes(role);
}

/** Whether the member may be given work or called in: not after leaving, nor as a borrower. */
export const worksHere = ({ isRemoved, role }: { isRemoved?: boolean; role: string }): boolean =>
  !isRemoved && role !== "borrower";

interface Offer {
  /** The right that the functions behind it ask for. */
  right: Right;
  toOwners?: false;
}

/**
 * What screens offer, and to whom. An owner leaves the daily work to the administrators, so that screens keep it out of
 * the owner's way. Functions still let owners do all of it: an owner is never refused.
 */
const OFFERS = {
  /** Lists, views and sequences of the whole organisation, its members, phone numbers, products and margins. */
  mayAdminister: { right: "admin", toOwners: false },
  mayCreateLoans: { right: "staff" },
  /** Telephone calls to borrowers. */
  mayCall: { right: "staff" },
  /** Chats with the agent, which tells of the loans that its member may open. */
  mayAskAgent: { right: "staff" },
  /** The company's own particulars, and its fees, conditions and rules. */
  mayManageCompany: { right: "manage" },
  /** Connections to outside services. */
  mayConnectServices: { right: "manage" },
  /** Where leads come from, what is known of them, and lists of them. */
  mayManageLeadSources: { right: "manage" },
  /** Which investors the organisation works with, and on what terms. */
  mayManageInvestors: { right: "manage" },
  /** Whether there is an agent, and which AI models it may ask. */
  maySetAgent: { right: "admin" },
  /** What the program does by itself, on calls and loans of everybody. */
  maySetAutomation: { right: "manage" },
  mayConnectAccounts: { right: "connectAccounts", toOwners: false },
  maySaveViewsForAnyTeam: { right: "manage", toOwners: false },
  /** The teams that the member works in, with their loans. */
  maySeeTeams: { right: "staff" },
  maySeeTeamSettings: { right: "manage" },
  maySeeEveryTeam: { right: "manage" },
} as const satisfies Record<string, Offer>;

export type Offered = keyof typeof OFFERS;

/** The right that an offer rests on. An owner who isn't offered a page may still read its data. */
export const rightBehind = (offer: Offered): Right => OFFERS[offer].right;

/** Everything that screens offer to a role. */
export function offersTo(role: string): Readonly<Record<Offered, boolean>> {
  const answers = Object.entries<Offer>(OFFERS).map(([name, { right, toOwners = true }]) => [
    name,
    holdsRight(role, right) && (toOwners || role !== "owner"),
  ]);
  return Object.fromEntries(answers) as Record<Offered, boolean>;
}
