"use no memo";

import { init, renderDocument } from "@formepdf/core/worker";
import engine from "@formepdf/core/pkg-web/forme_bg.wasm?url";
import { type LetterDocument, PAGE, resolveLetterPreview } from "../document/letter-document";
import type { LetterValues } from "../document/letter-fields";
import type { LetterBranding } from "../document/organization-defaults";
import { logoUrl, WORDMARK_HEIGHT } from "../sheet/company-logo";
import { loadLetterFonts } from "./letter-fonts";
import { LetterPdf } from "./letter-pdf";
import { loadLogo, type LogoImage } from "./load-logo";

interface Letter {
  data: LetterDocument;
  values: LetterValues;
  branding: LetterBranding;
}

/** The images of all logo blocks, by block id. */
async function loadLogos({ data, branding }: Letter): Promise<Map<string, LogoImage>> {
  const contentWidth = PAGE.width - 2 * Number(data.root.props?.margin ?? 72);
  const logos = await Promise.all(
    data.content.map(async ({ type, props }) => {
      if (type !== "SquareLogo" && type !== "Wordmark") return undefined;
      const isSquare = type === "SquareLogo";
      const url = logoUrl(isSquare ? "square" : "wordmark", props.customUrl, branding);
      if (!url) return undefined;
      const logo = await loadLogo(url, Math.min(props.width, contentWidth), isSquare ? props.width : WORDMARK_HEIGHT);
      return [props.id, logo] as const;
    }),
  );
  return new Map(logos.filter((logo) => logo !== undefined));
}

function textOf({ data, values }: Letter): string {
  const texts = resolveLetterPreview(data, values).content.flatMap(({ props }) => Object.values(props));
  return new DOMParser().parseFromString(texts.join(" "), "text/html").body.textContent ?? "";
}

/** The PDF's fonts lack some alphabets, and emoji. On the sheet the system's own fonts draw them. */
export const missingLetters = async (letter: Letter): Promise<string[]> =>
  (await loadLetterFonts(letter.data, textOf(letter))).missing;

/**
 * Creates the letter's PDF. If a part such as the logo fails, the whole letter fails: a letter without it isn't the one
 * on the sheet.
 */
export async function createLetterPdfBlob(letter: Letter): Promise<Blob> {
  const [images, { fonts }] = await Promise.all([
    loadLogos(letter),
    loadLetterFonts(letter.data, textOf(letter)),
    init(new URL(engine, window.location.href)),
  ]);
  const bytes = await renderDocument(<LetterPdf {...letter} images={images} fonts={fonts} />);
  return new Blob([new Uint8Array(bytes)], { type: "application/pdf" });
}
