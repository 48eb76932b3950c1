// Public addresses that the screens lead to or show pictures from. A build may set others.

/** What agencies and investors ask for, document by document. */
export const GUIDELINES_ADDRESS: string =
  import.meta.env.VITE_GUIDELINES_ADDRESS ?? "https://selling-guide.fanniemae.com/";

/** A brand's logo, with `{domain}` for the organisation's web domain. Without it entries show their initials. */
export const LOGO_ADDRESS: string = import.meta.env.VITE_LOGO_ADDRESS ?? "";
