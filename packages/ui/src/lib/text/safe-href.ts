const SCHEMES = new Set(["http:", "https:", "mailto:", "tel:"]);

/** Addresses come from stored data too: one that would run code leads nowhere. Paths inside the program pass. */
export function safeHref(href: string | undefined): string | undefined {
  if (href === undefined || !URL.canParse(href, "https://app.invalid")) return undefined;
  return SCHEMES.has(new URL(href, "https://app.invalid").protocol) ? href : undefined;
}
