import type { EmojiData } from "frimousse";
import { drawEmoji, isOnePicture, loadEmojiFont } from "./draw-emoji";
import { capitalize } from "../text/relative-date";

export type CatalogueEmoji = EmojiData["emojis"][number];

/** Fonts draw an emoji they know in its own colours, whatever the colour of the text. */
function isDrawn(emoji: string): boolean {
  const [blue, red] = [drawEmoji(emoji, "#00f"), drawEmoji(emoji, "#f00")];
  return !!blue && !!red && blue.some((value) => value > 0) && blue.every((value, at) => value === red[at]);
}

/** Leaves out what this machine's font doesn't know, and flags where they are only letters. */
function keepDrawn(emojis: CatalogueEmoji[]): CatalogueEmoji[] {
  const samples = new Map<number, string>();
  for (const { version, emoji } of emojis) {
    // A joined one would be drawn as its pieces.
    if (!samples.has(version) && !emoji.includes("\u200d")) samples.set(version, emoji);
  }
  const newest = [...samples.keys()].toSorted((a, b) => b - a).find((version) => isDrawn(samples.get(version)!));
  if (newest === undefined) return emojis;
  const flags = isDrawn("🇺🇸");
  const isOne = isOnePicture();
  return emojis.filter(
    ({ version, countryFlag, emoji }) => version <= newest && (flags || !countryFlag) && isOne(emoji),
  );
}

// Written this way because the compiler's target is older than the flag.
const ONE_EMOJI = new RegExp(String.raw`^\p{RGI_Emoji}$`, "v");

/** The data marks some emoji as such although they are nothing else; messages know them without that mark. */
const toPlainForm = (emoji: string) => (ONE_EMOJI.test(emoji) ? emoji : emoji.replaceAll("\ufe0f", ""));

async function load(): Promise<EmojiData> {
  // Part of the program, so that the catalogue appears without a network; read only when a picker opens.
  const [{ default: emojis }, { default: messages }] = await Promise.all([
    import("emojibase-data/en/data.json"),
    import("emojibase-data/en/messages.json"),
    loadEmojiFont(),
  ]);
  const groups = messages.groups.filter(({ key }) => key !== "component");
  const flags = messages.subgroups.find(({ key }) => key === "country-flag")?.order;
  const entries = emojis.flatMap((entry): CatalogueEmoji[] => {
    if (!groups.some(({ order }) => order === entry.group)) return [];
    const skins = entry.skins ?? [];
    const toned = (tone: number) => skins.find((skin) => skin.tone === tone)?.emoji ?? entry.emoji;
    const mixed = skins.filter(({ tone }) => Array.isArray(tone)).map(({ emoji }) => emoji);
    return [
      {
        emoji: toPlainForm(entry.emoji),
        category: entry.group!,
        version: entry.version,
        label: capitalize(entry.label),
        tags: entry.tags ?? [],
        ...(entry.subgroup === flags && { countryFlag: true }),
        ...(mixed.length > 0 && { aliases: mixed }),
        ...(skins.length > 0 && {
          skins: {
            light: toned(1),
            "medium-light": toned(2),
            medium: toned(3),
            "medium-dark": toned(4),
            dark: toned(5),
          },
        }),
      },
    ];
  });
  const tones = Object.fromEntries(messages.skinTones.map(({ key, message }) => [key, capitalize(message)]));
  return {
    locale: "en",
    emojis: keepDrawn(entries),
    categories: groups.map(({ order, message }) => ({ index: order, label: capitalize(message) })),
    skinTones: tones as EmojiData["skinTones"],
  };
}

let loaded: Promise<EmojiData> | undefined;

/** All emoji with their names and search words. A failed try is forgotten, so that the next one starts anew. */
export function loadEmojiCatalogue(): Promise<EmojiData> {
  loaded ??= load().catch((error: unknown) => {
    loaded = undefined;
    throw error;
  });
  return loaded;
}
