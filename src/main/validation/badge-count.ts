/*
 * Accepts whole numbers from 0 to 2^53 - 1 and throws for anything else.
 */
import { ensure } from "./request";

export function parseNotificationBadgeCount(value: unknown): number {
  ensure(Number.isSafeInteger(value) && (value as number) >= 0, "Invalid notification badge count.");
  return value as number;
}
