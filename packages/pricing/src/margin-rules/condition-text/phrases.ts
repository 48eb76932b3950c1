const escaped = (text: string) => text.replaceAll(/[$()*+.?[\\\]^{|}]/g, String.raw`\$&`);

/** Whole words in any letter case; the longest of several that begin at one place. */
export function wordPattern(phrases: readonly string[], flags = "i"): RegExp {
  const longestFirst = phrases.toSorted((a, b) => b.length - a.length).map(escaped);
  return new RegExp(`\\b(?:${longestFirst.join("|")})\\b`, flags);
}

/** A name as people write it: its blanks and hyphens may be several, and stand for each other. */
export function namePattern(name: string): RegExp {
  return new RegExp(
    `\\b${name
      .split(/[\s-]+/)
      .map(escaped)
      .join(String.raw`[\s-]+`)}\\b`,
    "gi",
  );
}
