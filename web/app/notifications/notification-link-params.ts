import { parseAsBoolean, parseAsString } from "nuqs";

/** Any address may open the notifications, and one of them on top. */
export const notificationLinkParams = {
  notificationId: parseAsString.withDefault(""),
  notifications: parseAsBoolean.withDefault(false),
};
