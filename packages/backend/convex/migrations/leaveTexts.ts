import { isShown } from "@velto/notifications/notifications";
import { changeRows } from "./migration";

/** The bell read through one notice for each conversation that its member ever had, and showed none. */
export const leaveTexts = changeRows("notificationEvents", ({ kind, inApp }) =>
  kind && !isShown(kind) && inApp ? { inApp: false } : null,
);
