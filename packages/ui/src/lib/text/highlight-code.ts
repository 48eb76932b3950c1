import type { GrammarState, HighlighterCore, ThemedToken } from "shiki/core";

export type CodeToken = {
  content: string;
  color?: string;
  bgColor?: string;
  /** Bits: 1 italic, 2 bold, 4 underlined. */
  fontStyle?: number;
  htmlStyle?: Record<string, string>;
};

export type TokenizedCode = { bg: string; fg: string; tokens: CodeToken[][] };

/** The text as it is, one token a line. */
export function tokenizePlainly(code: string): TokenizedCode {
  const tokens = code.split("\n").map((content) => (content ? [{ content, color: "inherit" }] : []));
  return { bg: "transparent", fg: "inherit", tokens };
}

/** Lines that are coloured in one go: a few milliseconds of work. */
const SLICE = 100;

/** In characters. A longer one stays in one piece, without colours. */
export const LONGEST_COLORED_LINE = 20_000;

/** In characters. Colours of more take minutes and hundreds of megabytes. */
const LONGEST_COLORED_TEXT = 1_000_000;

const highlighters = new Map<string, Promise<HighlighterCore>>();
const finished = new Map<string, TokenizedCode>();
const waiting = new Map<string, Promise<TokenizedCode>>();

/** Grammars are large: each is read when the first text in its language appears. */
async function createHighlighter(language: string): Promise<HighlighterCore> {
  const [{ createHighlighterCore }, { createJavaScriptRegexEngine }, { bundledLanguages }, light, dark] =
    await Promise.all([
      import("shiki/core"),
      import("shiki/engine/javascript"),
      import("shiki/langs"),
      import("shiki/themes/github-light.mjs"),
      import("shiki/themes/github-dark.mjs"),
    ]);
  if (!Object.hasOwn(bundledLanguages, language)) throw new Error(`There is no grammar for "${language}".`);
  return createHighlighterCore({
    langs: [bundledLanguages[language as keyof typeof bundledLanguages]],
    themes: [light, dark],
    engine: createJavaScriptRegexEngine({ forgiving: true }),
  });
}

async function tokenize(code: string, language: string): Promise<TokenizedCode> {
  let creation = highlighters.get(language);
  if (!creation) {
    creation = createHighlighter(language);
    highlighters.set(language, creation);
  }
  const highlighter = await creation;
  const options = {
    lang: language,
    themes: { light: "github-light", dark: "github-dark" },
    // The dark theme's comments can hardly be read.
    colorReplacements: { "github-dark": { "#6a737d": "#8b949e" } },
    // The first line has to wait for the grammar, and a limit in time would leave it half coloured for good.
    tokenizeTimeLimit: 0,
    tokenizeMaxLineLength: LONGEST_COLORED_LINE,
  };
  const lines = code.split("\n");
  const tokens: CodeToken[][] = [];
  let colors = { bg: "transparent", fg: "inherit" };
  let grammarState: GrammarState | undefined;
  for (let at = 0; at < lines.length; at += SLICE) {
    const slice = lines.slice(at, at + SLICE).join("\n");
    const { bg = colors.bg, fg = colors.fg, ...result } = highlighter.codeToTokens(slice, { ...options, grammarState });
    colors = { bg, fg };
    grammarState = result.grammarState;
    for (const line of result.tokens) tokens.push(line as (ThemedToken & CodeToken)[]);
    // A long document would hold up the page: between two slices it answers to the member.
    await new Promise((resolve) => setTimeout(resolve));
  }
  return { ...colors, tokens };
}

/** The coloured text if it is ready. If not, `onReady` receives it later, unless the language can't be coloured. */
export function highlightCode(
  code: string,
  language: string,
  onReady?: (code: TokenizedCode) => void,
): TokenizedCode | undefined {
  if (language === "text" || code.length > LONGEST_COLORED_TEXT) return tokenizePlainly(code);
  const key = `${language}:${code}`;
  const ready = finished.get(key);
  if (ready) return ready;
  let work = waiting.get(key);
  if (!work) {
    work = tokenize(code, language);
    waiting.set(key, work);
    work
      .then(
        (result) => waiting.get(key) === work && finished.set(key, result),
        (error: unknown) => console.error("Failed to highlight code:", error),
      )
      .finally(() => waiting.delete(key));
  }
  if (onReady) work.then(onReady, () => undefined);
  return undefined;
}

/** The texts may be borrowers' documents: they go when somebody else signs in or the organisation changes. */
export function forgetHighlightedCode(): void {
  finished.clear();
  waiting.clear();
}
