import type { OrganizationRole } from "./organization-roles";

/** Staff is everybody but borrowers. */
export type Right = "staff" | "manage" | "admin";

const HOLDERS: Record<Right, readonly OrganizationRole[]> = {
  staff: ["owner", "admin", "manager", "loan_officer", "processor", "underwriter"],
  manage: ["owner", "admin", "manager"],
  admin: ["owner", "admin"],
};

export function holdsRight(role: string, right: Right): boolean {
  const holders: readonly string[] = HOLDERS[right];
  return holders.includes(role);
}
