import type { FontRegistration } from "@formepdf/react";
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

let loading: Promise<FontRegistration[]> | undefined;

/** Read once, with the first letter. After a failure the next one tries again. */
export function loadLetterFonts(): Promise<FontRegistration[]> {
  loading ??= Promise.all(FACES.map(async ({ url, ...face }) => ({ ...face, src: await readDataUrl(url) }))).catch(
    (error: unknown) => {
      loading = undefined;
      throw error;
    },
  );
  return loading;
}
