import type { OrganizationRole } from "./organization-roles";

/** What functions and endpoints ask for. Staff is everybody but borrowers. */
export type Right = "staff" | "manage" | "admin" | "connectAccounts";

export const HOLDERS: Record<Right, readonly OrganizationRole[]> = {
  staff: ["owner", "admin", "manager", "loan_officer", "processor", "underwriter"],
  manage: ["owner", "admin", "manager"],
  admin: ["owner", "admin"],
  /** Of Google or Microsoft: the mail and appointments of these members are what the program works with. */
  connectAccounts: ["owner", "admin", "loan_officer"],
};

export function holdsRight(role: string, right: Right): boolean {
  const holders: readonly string[] = HOLDERS[right];
  return holders.includes(role);
}

/** Who may be given work or called in: nobody who has left, nor who has become a borrower. */
export const worksHere = ({ isRemoved, role }: { isRemoved?: boolean; role: string }): boolean =>
  !isRemoved && role !== "borrower";

interface Offer {
  /** What the functions behind it ask for. */
  right: Right;
  toOwners?: false;
}

/**
 * What screens offer, and to whom. An owner answers for the company and leaves the daily work on its workspace to the
 * administrators: screens keep it out of the owner's way. Functions let owners do it all the same, so that whoever owns the
 * company is never refused.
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
  /** The teams that somebody works in, with their loans. */
  maySeeTeams: { right: "staff" },
  maySeeTeamSettings: { right: "manage" },
  maySeeEveryTeam: { right: "manage" },
} as const satisfies Record<string, Offer>;

export type Offered = keyof typeof OFFERS;

/** What an offer asks for: whoever is left out may read who isn't. */
export const rightBehind = (offer: Offered): Right => OFFERS[offer].right;

/** Everything that screens offer to a role. */
export function offersTo(role: string): Readonly<Record<Offered, boolean>> {
  const answers = Object.entries<Offer>(OFFERS).map(([name, { right, toOwners = true }]) => [
    name,
    holdsRight(role, right) && (toOwners || role !== "owner"),
  ]);
  return Object.fromEntries(answers) as Record<Offered, boolean>;
}
