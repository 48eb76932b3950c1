import { states } from "@velto/definitions/us-states";
import { INVESTOR_PRODUCTS, INVESTORS } from "@velto/pricing/investor-products";
import type { InvestorKey } from "@velto/pricing/types";
import type { ActionCtx, MutationCtx } from "../_generated/server";
import { plainPaper } from "../partners/plainPaper";
import { DAY } from "./facts";
import type { Demo } from "./people";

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
export async function drawGuidelines({ storage }: ActionCtx, investor: InvestorKey) {
  const { name, nmlsId } = INVESTORS[investor];
  const products = INVESTOR_PRODUCTS[investor].filter(({ eligibility }) => eligibility.length > 0);
  const lines = products.flatMap((product) => [
    [product.name] as const,
    ...linesOf([...new Set(product.eligibility.map(({ message }) => message))].join(" ")).map(
      (line, index) => [index === 0 ? product.group : "", line] as const,
    ),
  ]);
  const bytes = await plainPaper(`${name} Guidelines (sample data)`, lines);
  const contentType = "application/pdf";
  const storageId = await storage.store(new Blob([bytes], { type: contentType }));
  return { nmlsId, storageId, contentType, size: bytes.byteLength, fileName: `${name} Guidelines (sample data).pdf` };
}

/** They are the investor's, not the organisation's: one document is enough for all. */
export async function addGuidelines(
  ctx: MutationCtx,
  { nmlsId, ...file }: Awaited<ReturnType<typeof drawGuidelines>>,
): Promise<void> {
  const known = await ctx.db
    .query("investorGuidelines")
    .withIndex("by_investorNmlsId", (q) => q.eq("investorNmlsId", nmlsId))
    .first();
  if (known) return ctx.storage.delete(file.storageId);
  const storageKey = crypto.randomUUID();
  await ctx.db.insert("files", { ...file, key: storageKey, purpose: "guidelines", state: "used" });
  await ctx.db.insert("investorGuidelines", {
    investorNmlsId: nmlsId,
    storageKey,
    archive: { fileName: file.fileName },
  });
}

/** What the investors pay, with an agreement that was replaced. */
export async function addDemoCompensation(ctx: MutationCtx, { orgId, now }: Demo): Promise<void> {
  const common = {
    orgId,
    states: Object.fromEntries(states.map((state) => [state, true])),
    appliesToAllStates: true,
    applyForPurchase: true,
    applyForRefinance: true,
    minimumCompensation: 2500,
    maximumCompensation: 12_500,
  };
  const agreements = [
    { investorNmlsId: "3038", compensation: 1.75, isArchived: true, days: 200 },
    { investorNmlsId: "3038", compensation: 2, isArchived: false, days: 45 },
    { investorNmlsId: "3030", compensation: 1.875, isArchived: false, days: 90, teamIdentifier: "RIV" },
  ];
  for (const { days, ...agreement } of agreements)
    await ctx.db.insert("brokerCompensations", {
      ...common,
      ...agreement,
      effectiveDate: new Date(now - days * DAY).toISOString(),
    });
}
