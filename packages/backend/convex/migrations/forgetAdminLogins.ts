import { changeRows } from "./migration";

/** Administrators' logins at credit agencies were asked for and used by nothing. */
export const forgetAdminLogins = changeRows("orgConnections", ({ adminLogin }) =>
  adminLogin === undefined ? null : { adminLogin: undefined },
);
