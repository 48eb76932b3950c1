/*
 * Draws two logos as SVG text and makes them the organization's marketing pictures. This takes two
 * steps, because Convex can store a blob only from an action, while rows are written in a
 * mutation: `storeLogos` gives back the storage ids, and `addLogos` takes them.
 */
import type { Id } from "../_generated/dataModel";
import type { ActionCtx, MutationCtx } from "../_generated/server";
import { settingsOf } from "../marketingSettings";

/**
 * Used for the drawings and for the stored brand color, so that both match.
 */
const COLOR = "#2f6f5e";

/** A bridge over water, and the same beside the company's name. */
const BRIDGE = `<path d="M10 40h44M14 40c4-16 32-16 36 0M22 40V29M32 40V27M42 40V29" fill="none" stroke="#fff" stroke-width="3.5" stroke-linecap="round"/><path d="M14 49c4-3 8 3 12 0s8 3 12 0 8 3 12 0" fill="none" stroke="#b9dccf" stroke-width="2.5" stroke-linecap="round"/>`;

/**
 * Width and height are saved with the settings and have to agree with those written in the SVG.
 */
const SQUARE_LOGO = {
  width: 64,
  height: 64,
  svg: `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 64" width="64" height="64"><rect width="64" height="64" rx="14" fill="${COLOR}"/>${BRIDGE}</svg>`,
};

/**
 * The square of the other logo at the left, with the name starting 14 units to the right of it.
 */
const TEXT_LOGO = {
  width: 320,
  height: 64,
  svg: `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 320 64" width="320" height="64"><rect width="64" height="64" rx="14" fill="${COLOR}"/>${BRIDGE}<text x="78" y="41" font-family="Inter, Helvetica, Arial, sans-serif" font-size="27" font-weight="600" fill="${COLOR}">Tallowbridge</text></svg>`,
};

export async function storeLogos({ storage }: ActionCtx) {
  const store = (svg: string) => storage.store(new Blob([svg], { type: "image/svg+xml" }));
  return { square: await store(SQUARE_LOGO.svg), text: await store(TEXT_LOGO.svg) };
}

/** The company's marketing settings, with both pictures. */
export async function addLogos(
  ctx: MutationCtx,
  orgId: Id<"organizations">,
  { square, text }: Awaited<ReturnType<typeof storeLogos>>,
): Promise<void> {
  // Existing settings are kept as they are, so a second run adds neither files nor settings.
  if (await settingsOf(ctx, orgId)) return;
  // The settings refer to a logo by this random key, not by its storage id; the `files` row
  // connects the two.
  const insertLogo = async (purpose: "squareLogo" | "textLogo", storageId: Id<"_storage">) => {
    const key = crypto.randomUUID();
    const contentType = "image/svg+xml";
    await ctx.db.insert("files", { key, orgId, purpose, storageId, contentType, state: "confirmed" });
    return key;
  };
  await ctx.db.insert("marketingSettings", {
    orgId,
    subdomain: "tallowbridge",
    brandColor: COLOR,
    squareLogoStorageKey: await insertLogo("squareLogo", square),
    squareLogoWidth: SQUARE_LOGO.width,
    squareLogoHeight: SQUARE_LOGO.height,
    textLogoStorageKey: await insertLogo("textLogo", text),
    textLogoWidth: TEXT_LOGO.width,
    textLogoHeight: TEXT_LOGO.height,
  });
}
