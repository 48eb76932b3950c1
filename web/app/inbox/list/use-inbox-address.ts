import { useQueryStates } from "nuqs";
import { inboxSearchParams } from "../inbox-params";

/** What the address says, and the way to change it. */
export const useInboxAddress = () => useQueryStates(inboxSearchParams, { history: "replace" });

export type InboxAddress = ReturnType<typeof useInboxAddress>[0];
