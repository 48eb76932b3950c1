/** On a member's own machine it has another address with each start, and no copy beside it. */
export function thisDeployment(): string | undefined {
  const { CONVEX_SITE_URL: site = "" } = process.env;
  return site.startsWith("https:") ? site : undefined;
}

/** Whether a row came along with a copy of another deployment's data. What it leads to belongs to that one. */
export const isFromElsewhere = ({ deployment }: { deployment?: string | undefined }): boolean =>
  deployment !== thisDeployment();
