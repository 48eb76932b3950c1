import { api } from "@velto/backend/convex/_generated/api";
import { useFastQuery } from "@/lib/data/queries";
import { LetterDesigner } from "./designer/letter-designer";
import { getOrganizationLetterDefaults } from "./document/organization-defaults";

/** Uses the company's live records: a new logo or name shows at once. */
export function PreApprovalLetterPageClient() {
  const organization = useFastQuery(api.organizations.getMine);
  const marketing = useFastQuery(api.marketingSettings.getMine);
  const square = useFastQuery(api.marketingSettings.getSquareLogoUrl);
  const wordmark = useFastQuery(api.marketingSettings.getTextLogoUrl);
  const defaults = getOrganizationLetterDefaults(organization, marketing, { square, wordmark });
  return <LetterDesigner {...defaults} />;
}
