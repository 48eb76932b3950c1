/** "harbor-cloud" as "Harbor Cloud". */
export const providerName = (provider: string): string =>
  provider
    .split(/[-_]/)
    .map((part) => part.charAt(0).toUpperCase() + part.slice(1))
    .join(" ");

/** Shown in place of a provider's picture. */
export const initials = (value: string): string =>
  value
    .split(/[-_\s]+/)
    .filter(Boolean)
    .slice(0, 2)
    .map((part) => part.charAt(0))
    .join("")
    .toUpperCase();
