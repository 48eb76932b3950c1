/*
 * Defines the permission sets that better-auth checks for members of an organisation, and derives
 * the role type and the role check from one map of names to sets. Names share sets by reference: a
 * permission added to admin also reaches owners, and one added to everyday reaches four roles,
 * borrowers included.
 */
import { createAccessControl } from "better-auth/plugins/access";
import { defaultStatements } from "better-auth/plugins/organization/access";

export const accessControl = createAccessControl({ ...defaultStatements, teamSettings: ["read", "update"] });

const everyday = accessControl.newRole({ organization: [], member: [], invitation: [], teamSettings: [] });
const manager = accessControl.newRole({
  organization: [],
  member: [],
  invitation: [],
  teamSettings: ["read", "update"],
});
const admin = accessControl.newRole({
  organization: ["update"],
  member: ["create", "update", "delete"],
  invitation: ["create", "cancel"],
  teamSettings: ["read", "update"],
});

/** Only an owner makes, changes or removes an owner; everything else an administrator may do as well. */
export const organizationRoles = {
  owner: admin,
  admin,
  manager,
  loan_officer: everyday,
  processor: everyday,
  underwriter: everyday,
  borrower: everyday,
};

export type OrganizationRole = keyof typeof organizationRoles;

export const roleLabels: Record<OrganizationRole, string> = {
  owner: "Owner",
  admin: "Admin",
  manager: "Manager",
  loan_officer: "Loan Officer",
  processor: "Processor",
  underwriter: "Underwriter",
  borrower: "Borrower",
};

export function isOrganizationRole(role: string): role is OrganizationRole {
  // Own keys only: with the in operator, inherited names such as "toString" would pass as roles.
  return Object.hasOwn(organizationRoles, role);
}
