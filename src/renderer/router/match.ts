import type { RouteParams } from "@/lib/navigation/router-context";

export interface Match<Entry> {
  entry: Entry;
  params: RouteParams;
  score: number;
}

/** The best entry of a table for a path; of equal scores the earlier one. */
export function matchEntry<Entry extends { path: string }>(
  entries: readonly Entry[],
  pathname: string,
): Match<Entry> | undefined {
  let best: Match<Entry> | undefined;
  for (const entry of entries) {
    const pattern = compile(entry.path);
    if (best && pattern.score <= best.score) continue;
    const found = pattern.expression.exec(pathname);
    if (found) best = { entry, score: pattern.score, params: readParams(pattern.names, found) };
  }
  return best;
}

interface Pattern {
  expression: RegExp;
  names: { name: string; catchAll: boolean }[];
  score: number;
}

const compiled = new Map<string, Pattern>();

/** Literal text counts 4, a parameter 2, a catch-all −1: the more precise pattern wins. */
function compile(path: string): Pattern {
  const known = compiled.get(path);
  if (known) return known;
  const names: Pattern["names"] = [];
  let score = 0;
  const segments = path.split("/").map((segment) => {
    const catchAll = segment.startsWith("*");
    if (!catchAll && !segment.startsWith(":")) {
      score += 4;
      return segment.replaceAll(/[$()*+.?[\\\]^{|}]/g, String.raw`\$&`);
    }
    score += catchAll ? -1 : 2;
    names.push({ name: segment.slice(1), catchAll });
    return catchAll ? "(.*)" : "([^/]+)";
  });
  const pattern = { expression: new RegExp(`^${segments.join("/")}/?$`), names, score };
  compiled.set(path, pattern);
  return pattern;
}

function readParams(names: Pattern["names"], found: RegExpExecArray): RouteParams {
  const entries = names.map(({ name, catchAll }, index) => {
    const text = found[index + 1]!;
    return [name, catchAll ? text.split("/").map(decodeURIComponent) : decodeURIComponent(text)] as const;
  });
  return Object.fromEntries(entries);
}
