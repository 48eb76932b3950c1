import { changeRows } from "./migration";

/** Which contacts had a number when it refused something is told by the contacts. */
export const forgetContacts = changeRows("refusals", (row) => ("contactIds" in row ? { contactIds: undefined } : null));
