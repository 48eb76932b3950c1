/*
 * Checks addresses from two sources: configured origins, where a bad value throws an error that
 * names the setting, and links to be opened, where a bad value just gives undefined. Both go
 * through the same URL parser and the same test for https or http, and both refuse a user name or
 * password.
 */
import { DesktopInputError } from "../errors";

const MAX_LINK = 8192;
const MAIL_ADDRESS = /^[^\s<>@]+@[^\s<>@]+\.[^\s<>@]+$/;
/** Some mail programs attach local files when a link contains `attach=`. */
const MAIL_FIELDS = ["subject", "body", "cc", "bcc"];

/** `label` is the setting's name in error messages. */
export function parsePublicOrigin(value: unknown, label: string): string {
  const text = typeof value === "string" ? value.trim() : "";
  if (text === "") throw new DesktopInputError(`${label} is not configured.`);
  const url = parse(text);
  if (!url) throw new DesktopInputError(`${label} must be an absolute URL.`);
  if (!isWeb(url)) throw new DesktopInputError(`${label} must use https or http.`);
  if (url.username || url.password) throw new DesktopInputError(`${label} must not contain credentials.`);
  return url.origin;
}

/** The link that the system may open, or undefined when it is blocked. */
export function resolveExternalUrl(value: unknown, webOrigin: string): string | undefined {
  if (typeof value !== "string" || value === "" || value.length > MAX_LINK) return undefined;
  // A path such as `/settings` is resolved against the web origin. `//evil.test` gets no base, so
  // parsing fails and the link is blocked.
  const url = /^\/(?!\/)/.test(value) ? parse(value, webOrigin) : parse(value);
  if (url?.protocol === "mailto:") return mailLink(url);
  return url && isWeb(url) && url.hostname && !url.username && !url.password ? url.href : undefined;
}

function mailLink(url: URL): string | undefined {
  if (url.href.includes("#") || !MAIL_ADDRESS.test(url.pathname)) return undefined;
  const fields = url.search
    .slice(1)
    .split("&")
    .filter((field) => MAIL_FIELDS.some((name) => field.toLowerCase().startsWith(`${name}=`)));
  return `mailto:${url.pathname}${fields.length > 0 ? `?${fields.join("&")}` : ""}`;
}

const isWeb = (url: URL) => url.protocol === "https:" || url.protocol === "http:";

function parse(text: string, base?: string): URL | undefined {
  try {
    return new URL(text, base);
  } catch {
    return undefined;
  }
}
