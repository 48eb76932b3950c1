/*
 * Chooses, loads and checks the fonts for the PDF of a letter. The faces that its blocks need are
 * picked from FACES and read as data URLs through a shared cache. Their character maps then tell
 * which letters of the text they lack, and fonts for other alphabets are tried in turn for those.
 * What still can't be drawn is returned next to the fonts, so the caller can report it.
 */
import type { FontRegistration } from "@formepdf/react";
import { japanese, korean, simplifiedChinese, traditionalChinese } from "@velto/ui/lib/pdf/fonts";
import type { LetterDocument } from "../document/letter-document";
import { drawnLetters } from "./drawn-letters";
import sans from "@expo-google-fonts/arimo/400Regular/Arimo_400Regular.ttf?url";
import sansItalic from "@expo-google-fonts/arimo/400Regular_Italic/Arimo_400Regular_Italic.ttf?url";
import sansBold from "@expo-google-fonts/arimo/700Bold/Arimo_700Bold.ttf?url";
import sansBoldItalic from "@expo-google-fonts/arimo/700Bold_Italic/Arimo_700Bold_Italic.ttf?url";
import serif from "@expo-google-fonts/tinos/400Regular/Tinos_400Regular.ttf?url";
import serifItalic from "@expo-google-fonts/tinos/400Regular_Italic/Tinos_400Regular_Italic.ttf?url";
import serifBold from "@expo-google-fonts/tinos/700Bold/Tinos_700Bold.ttf?url";
import serifBoldItalic from "@expo-google-fonts/tinos/700Bold_Italic/Tinos_700Bold_Italic.ttf?url";

/**
 * Registered under the names of the renderer's built-in fonts, whose apostrophe has the wrong width and which lack most
 * letters.
 */
const FACES = [
  { family: "Helvetica", fontWeight: 400, fontStyle: "normal", url: sans },
  { family: "Helvetica", fontWeight: 400, fontStyle: "italic", url: sansItalic },
  { family: "Helvetica", fontWeight: 700, fontStyle: "normal", url: sansBold },
  { family: "Helvetica", fontWeight: 700, fontStyle: "italic", url: sansBoldItalic },
  { family: "Times", fontWeight: 400, fontStyle: "normal", url: serif },
  { family: "Times", fontWeight: 400, fontStyle: "italic", url: serifItalic },
  { family: "Times", fontWeight: 700, fontStyle: "normal", url: serifBold },
  { family: "Times", fontWeight: 700, fontStyle: "italic", url: serifBoldItalic },
] as const;

/** Fonts for names written in other alphabets. The PDF embeds the whole font: some megabytes. */
const OTHERS = [
  { family: "Simplified", letters: /\p{Script=Han}/u, url: simplifiedChinese },
  { family: "Traditional", letters: /\p{Script=Han}/u, url: traditionalChinese },
  { family: "Japanese", letters: /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]/u, url: japanese },
  { family: "Korean", letters: /\p{Script=Hangul}/u, url: korean },
];

/** The font family, with the fonts that replace letters it lacks. */
export const familyWithOthers = (family: "Helvetica" | "Times"): string =>
  [family, ...OTHERS.map((other) => other.family)].join(", ");

async function readDataUrl(url: string): Promise<string> {
  const response = await fetch(url);
  // fetch doesn't reject on a status such as 404, and without this check the error page would be
  // taken for a font.
  if (!response.ok) throw new Error(`A font of the letter could not be read (${response.status}).`);
  const reader = new FileReader();
  const file = await response.blob();
  return new Promise((resolve, reject) => {
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error as Error);
    reader.readAsDataURL(file);
  });
}

/**
 * The word boundary keeps "<br>" from counting as "<b>".
 */
const isBold = (html: string) => /<(strong|b)\b/i.test(html);
const isItalic = (html: string) => /<(em|i)\b/i.test(html);

/** The font faces that a letter uses. The renderer reads each file whole, for every letter. */
function facesOf({ content, root }: LetterDocument) {
  // Joins all properties of a block, not only its texts; widths and the like contain no tags and
  // do no harm.
  const texts = content.map(({ type, props }) => ({
    family: type === "Heading" || root.props?.font === "serif" ? "Times" : "Helvetica",
    html: Object.values(props).join(""),
    isStrong: type === "Letterhead",
  }));
  // A family in use always brings its regular face. Bold and italic are looked for separately
  // within a block, so one bold word and another italic word also load the bold italic face. A
  // sans letter with a plain heading adds just the regular serif.
  return FACES.filter(({ family, fontWeight, fontStyle }) =>
    texts.some(
      (text) =>
        text.family === family &&
        (fontWeight === 400 || text.isStrong || isBold(text.html)) &&
        (fontStyle === "normal" || isItalic(text.html)),
    ),
  );
}

/**
 * Holds promises rather than finished files, so that requests made at the same time share one
 * download.
 */
const files = new Map<string, Promise<string>>();

/** Each font is loaded once. After a failure the next letter tries again. */
function readFont(url: string): Promise<string> {
  const file = files.get(url) ?? readDataUrl(url);
  files.set(url, file);
  // Removes the failed entry. The caller still gets the rejection, because the original promise is
  // returned.
  file.catch(() => files.delete(url));
  return file;
}

const loadOwnFonts = (letter: LetterDocument) =>
  Promise.all(facesOf(letter).map(async ({ url, ...face }) => ({ ...face, src: await readFont(url) })));

/**
 * Decodes the part of the data URL after the comma. atob gives one character per byte, whose code
 * is the byte's value.
 */
function lettersIn(src: string): (letter: string) => boolean {
  const [, file = ""] = src.split(",");
  const isDrawn = drawnLetters(Uint8Array.from(atob(file), (byte) => byte.charCodeAt(0)).buffer);
  return (letter) => isDrawn(letter.codePointAt(0)!);
}

/** The fonts for a letter with this text, and the letters that none of them can draw. */
export async function loadLetterFonts(
  letter: LetterDocument,
  text: string,
): Promise<{ fonts: FontRegistration[]; missing: string[] }> {
  const own = await loadOwnFonts(letter);
  const tests = own.map(({ src }) => lettersIn(src));
  // Spreading a Set of the text yields each code point once and keeps an emoji's surrogate pair
  // together. Spaces, control characters and combining marks are left out. A letter counts as
  // missing as soon as one of the loaded faces lacks it.
  let missing = [...new Set(text)].filter(
    (each) => !/[\s\p{C}\p{M}]/u.test(each) && !tests.every((isDrawn) => isDrawn(each)),
  );
  const others: FontRegistration[] = [];
  for (const { family, letters, url } of OTHERS) {
    // Avoids loading megabytes for nothing: a missing emoji matches none of these scripts, so it
    // causes no download.
    if (!missing.some((each) => letters.test(each))) continue;
    const src = await readFont(url);
    const isDrawn = lettersIn(src);
    const left = missing.filter((each) => !isDrawn(each));
    // A font that draws none of the missing letters isn't embedded, even though it was read.
    if (left.length < missing.length) others.push({ family, src });
    // Later fonts only see what is left. Han letters go to the simplified font first, and the
    // traditional one is read only if some remain, so the order of OTHERS matters.
    missing = left;
  }
  return { fonts: [...own, ...others], missing };
}
