import type { FontRegistration } from "@formepdf/react";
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

/** Under the names of the renderer's own fonts, whose apostrophe has the wrong width and which lack most letters. */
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

async function readDataUrl(url: string): Promise<string> {
  const response = await fetch(url);
  if (!response.ok) throw new Error(`A font of the letter could not be read (${response.status}).`);
  const reader = new FileReader();
  const file = await response.blob();
  return new Promise((resolve, reject) => {
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error as Error);
    reader.readAsDataURL(file);
  });
}

const isBold = (html: string) => /<(strong|b)\b/i.test(html);
const isItalic = (html: string) => /<(em|i)\b/i.test(html);

/** The faces that a letter is set in. The renderer reads each one whole, for every letter. */
function facesOf({ content, root }: LetterDocument) {
  const texts = content.map(({ type, props }) => ({
    family: type === "Heading" || root.props?.font === "serif" ? "Times" : "Helvetica",
    html: Object.values(props).join(""),
    isStrong: type === "Letterhead",
  }));
  return FACES.filter(({ family, fontWeight, fontStyle }) =>
    texts.some(
      (text) =>
        text.family === family &&
        (fontWeight === 400 || text.isStrong || isBold(text.html)) &&
        (fontStyle === "normal" || isItalic(text.html)),
    ),
  );
}

const files = new Map<string, Promise<string>>();

/** Read once. After a failure the next letter tries again. */
function readFont(url: string): Promise<string> {
  const file = files.get(url) ?? readDataUrl(url);
  files.set(url, file);
  file.catch(() => files.delete(url));
  return file;
}

export function loadLetterFonts(letter: LetterDocument): Promise<FontRegistration[]> {
  return Promise.all(facesOf(letter).map(async ({ url, ...face }) => ({ ...face, src: await readFont(url) })));
}

/** The letters of a text that the PDF would show as boxes. */
export async function findMissingLetters(letter: LetterDocument, text: string): Promise<string[]> {
  const fonts = await loadLetterFonts(letter);
  const tests = fonts.map(({ src }) => {
    const [, file = ""] = String(src).split(",");
    const bytes = Uint8Array.from(atob(file), (byte) => byte.charCodeAt(0));
    return drawnLetters(bytes.buffer);
  });
  return [...new Set(text)].filter(
    (letter) => !/[\s\p{C}\p{M}]/u.test(letter) && !tests.every((isDrawn) => isDrawn(letter.codePointAt(0)!)),
  );
}
