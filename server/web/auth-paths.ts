/**
 * The parts of the sign-in library that this program uses. The library has many more endpoints, and any update may
 * bring others: all of them stay closed.
 */
const OPEN = [
  "get-session",
  "list-sessions",
  "multi-session/list-device-sessions",
  "sign-out",
  "change-password",
  "update-user",
  "electron/token",
  "convex/token",
  "convex/jwks",
  "organization/list",
  "organization/get-full-organization",
  "organization/set-active",
  "organization/create",
  "organization/list-members",
  "organization/update-member-role",
  "organization/remove-member",
  "organization/invite-member",
  "organization/list-invitations",
  "organization/cancel-invitation",
];

const paths = new Set(OPEN.map((path) => `/api/auth/${path}`));

export const isOpenAuthPath = (path: string): boolean => paths.has(path);
