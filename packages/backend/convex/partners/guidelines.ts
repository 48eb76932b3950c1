import { INVESTOR_PRODUCTS, INVESTORS } from "@velto/pricing/investor-products";
import type { InvestorKey } from "@velto/pricing/types";
import { choosePartner, type PartnerAccess } from "./choosePartner";
import { plainPaper } from "./plainPaper";
import { fetchPublished, type PublishedFile } from "./published";

/** Hands out an investor's newest guidelines as they were published. Fails when there are none. */
interface GuidelinesPartner {
  newestGuidelines(investorNmlsId: string): Promise<PublishedFile>;
}

const client = (access: PartnerAccess): GuidelinesPartner => ({
  newestGuidelines: (investorNmlsId) =>
    fetchPublished(access, investorNmlsId, {
      name: "The guidelines",
      contentType: "application/pdf",
      extension: "pdf",
      largest: 50_000_000,
    }),
});

const LONGEST_LINE = 56;

/** Breaks a text between its words. */
function linesOf(text: string): string[] {
  const lines = [""];
  for (const word of text.split(" ")) {
    const longer = `${lines.at(-1)} ${word}`.trim();
    if (longer.length > LONGEST_LINE) lines.push(word);
    else lines[lines.length - 1] = longer;
  }
  return lines;
}

/** An investor's products with the very rules by which loans are judged, as a document. */
const standIn: GuidelinesPartner = {
  async newestGuidelines(investorNmlsId) {
    const investor = (Object.keys(INVESTORS) as InvestorKey[]).find((key) => INVESTORS[key].nmlsId === investorNmlsId);
    if (!investor) throw new Error("This investor publishes no guidelines.");
    const title = `${INVESTORS[investor].name} Guidelines (sample data)`;
    const products = INVESTOR_PRODUCTS[investor].filter(({ eligibility }) => eligibility.length > 0);
    const lines = products.flatMap((product) => [
      [product.name] as const,
      ...linesOf([...new Set(product.eligibility.map(({ message }) => message))].join(" ")).map(
        (line, index) => [index === 0 ? product.group : "", line] as const,
      ),
    ]);
    const bytes = await plainPaper(title, lines);
    return { fileName: `${title}.pdf`, contentType: "application/pdf", bytes: bytes.buffer };
  },
};

export const guidelinesPartner = () =>
  choosePartner({ settings: "GUIDELINES", client, standIn, missing: "No guidelines service is connected." });
