import { DesktopInputError } from "../errors";
import { isRecord } from "../validation/record";
import type { DesktopConfig } from "./desktop-types";

const PREFIX = "--velto-desktop-config=";

/** The argument with which every window's bridge script learns where backend and web service are. */
export function encodeDesktopConfig({ convexUrl, webUrl }: DesktopConfig): string {
  return PREFIX + encodeURIComponent(JSON.stringify({ convexUrl, webUrl }));
}

export function decodeDesktopConfig(args: readonly string[]): DesktopConfig {
  const argument = args.find((text) => text.startsWith(PREFIX));
  if (argument === undefined) throw new DesktopInputError("Desktop config is missing.");
  const value = parse(argument.slice(PREFIX.length));
  if (!isRecord(value) || typeof value.convexUrl !== "string" || typeof value.webUrl !== "string")
    throw new DesktopInputError("Desktop config is invalid.");
  return Object.freeze({ convexUrl: value.convexUrl, webUrl: value.webUrl });
}

function parse(text: string): unknown {
  try {
    return JSON.parse(decodeURIComponent(text)) as unknown;
  } catch {
    return undefined;
  }
}
