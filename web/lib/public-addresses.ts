import { desktop } from "./desktop";

// Public addresses that screens link to or load pictures from. A build can replace them.

/** What agencies and investors ask for, document by document. */
export const GUIDELINES_ADDRESS: string =
  import.meta.env.VITE_GUIDELINES_ADDRESS ?? "https://selling-guide.fanniemae.com/";

/** A brand's logo, with `{domain}` for the organisation's web domain. Without it entries show their initials. */
export const LOGO_ADDRESS: string = import.meta.env.VITE_LOGO_ADDRESS ?? "";

/** Where a company finds the keys of its Encompass. */
export const ENCOMPASS_KEYS_ADDRESS: string =
  import.meta.env.VITE_ENCOMPASS_KEYS_ADDRESS ??
  "https://developer.icemortgagetechnology.com/developer-connect/page/api-key";

/** Desktop Originator, where Fannie Mae keeps a lender's settings. */
export const DO_PORTAL_ADDRESS: string =
  import.meta.env.VITE_DO_PORTAL_ADDRESS ?? "https://desktoporiginator.fanniemae.com/";

/** Where the backend answers requests from outside this program. Hosted deployments use another host name for that. */
const httpAddress = (): string =>
  import.meta.env.VITE_HTTP_ADDRESS ?? desktop.config.convexUrl.replace(/\.convex\.cloud$/, ".convex.site");

/** Where a company posts the leads that it sells. */
export const leadPostingUrl = ({ orgId, slug }: { orgId: string; slug: string }): string =>
  new URL(`/lead-ingestion/${orgId}/${slug}`, httpAddress()).href;
