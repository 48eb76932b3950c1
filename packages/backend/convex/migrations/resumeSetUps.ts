import { changeRows } from "./migration";

/** Conversations whose set-up was broken off before anybody asked for it again. */
export const resumeSetUps = changeRows("smsConversations", ({ state, setupError, setUpAt }) =>
  state === "initializing" && !setupError && setUpAt === undefined ? { setUpAt: 1 } : null,
);
