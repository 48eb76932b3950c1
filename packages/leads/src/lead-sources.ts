import type { AppColor } from "@velto/utils/app-color";

interface LeadSourcePreset {
  name: string;
  slug: string;
  defaultColor: AppColor;
}

/** Companies that many lenders buy leads from. */
export const LEAD_SOURCE_PRESETS: readonly LeadSourcePreset[] = [
  { name: "Lending Tree", slug: "lending-tree", defaultColor: "green" },
  { name: "Zillow", slug: "zillow", defaultColor: "blue" },
  { name: "Free Rate Update", slug: "free-rate-update", defaultColor: "pink" },
  { name: "Mortgage Research Center", slug: "mortgage-research-center", defaultColor: "light blue" },
];

/** The whole slug must match. It stands in addresses. */
export const SLUG_PATTERN = "[a-z0-9]+(?:-[a-z0-9]+)*";

export const isSlug = (text: string): boolean => new RegExp(`^${SLUG_PATTERN}$`).test(text);

export const toSlug = (name: string): string =>
  name
    .trim()
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, "-")
    .replace(/^-|-$/g, "");
