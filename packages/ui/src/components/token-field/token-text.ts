import type { ReactElement } from "react";

export interface TokenFieldAction {
  id: string;
  label: string;
  description?: string;
  keywords?: readonly string[];
  icon?: ReactElement;
  onSelect: () => void;
}

export interface TokenFieldSkill {
  /** Without blanks and "/". */
  name: string;
  description?: string;
  keywords?: readonly string[];
  icon?: ReactElement;
}

export type TokenSuggestion = { key: string } & (
  | { kind: "action"; action: TokenFieldAction }
  | { kind: "skill"; skill: TokenFieldSkill }
);

/** A known skill named in the text; `end` is behind it. */
export interface SkillToken {
  start: number;
  end: number;
  rawText: string;
  skill: TokenFieldSkill;
}

/** The word around the caret, when it begins with a trigger. */
export interface ActiveFragment {
  start: number;
  end: number;
  /** Up to the caret. */
  query: string;
  trigger: "@" | "/";
}

export const getSuggestionLabel = (suggestion: TokenSuggestion): string =>
  suggestion.kind === "action" ? suggestion.action.label : suggestion.skill.name;

export function getActiveFragment(text: string, caret: number): ActiveFragment | undefined {
  const place = Math.max(0, Math.min(caret, text.length));
  const start = place - /\S*$/.exec(text.slice(0, place))![0].length;
  const trigger = text[start];
  if (trigger !== "@" && trigger !== "/") return;
  const end = place + /^\S*/.exec(text.slice(place))![0].length;
  return { start, end, query: text.slice(start + 1, place), trigger };
}

export function matchesQuery(suggestion: TokenSuggestion, query: string): boolean {
  const wanted = query.trim().toLocaleLowerCase();
  const { description, keywords = [] } = suggestion.kind === "action" ? suggestion.action : suggestion.skill;
  return [getSuggestionLabel(suggestion), description ?? "", ...keywords].some((text) =>
    text.toLocaleLowerCase().includes(wanted),
  );
}

export function getSkillTokens(text: string, skills: readonly TokenFieldSkill[]): SkillToken[] {
  return [...text.matchAll(/\/[^\s/]+/g)].flatMap(({ index, 0: rawText }) => {
    const skill = skills.find(({ name }) => name === rawText.slice(1));
    const beginsWord = index === 0 || /\s/.test(text[index - 1]!);
    return skill && beginsWord ? [{ start: index, end: index + rawText.length, rawText, skill }] : [];
  });
}

/** Where a caret or selection may stand: never within a token. */
export function keepOutOfSkills(start: number, end: number, tokens: readonly SkillToken[]): [number, number] {
  const around = (place: number) => tokens.find((token) => token.start < place && place < token.end);
  const [first, last] = [around(start), around(end)];
  if (start !== end) return [first?.start ?? start, last?.end ?? end];
  const place = first ? (start - first.start < first.end - start ? first.start : first.end) : start;
  return [place, place];
}

export interface Edit {
  text: string;
  caret: number;
}

/** What a deletion takes away with whole tokens; nothing where it touches none. */
export function deleteWithSkills(
  text: string,
  [start, end]: readonly [number, number],
  key: "Backspace" | "Delete",
  tokens: readonly SkillToken[],
): Edit | undefined {
  let from = start;
  let to = end;
  if (start === end) {
    const token = tokens.find((each) =>
      key === "Delete"
        ? each.start <= start && start < each.end
        : each.start < start && (start <= each.end || (start === each.end + 1 && text[each.end] === " ")),
    );
    if (!token) return;
    from = token.start;
    to = token.end + (text[token.end] === " " ? 1 : 0);
  } else {
    const touched = tokens.filter((token) => token.start < end && start < token.end);
    if (touched.length === 0) return;
    from = Math.min(start, ...touched.map((token) => token.start));
    to = Math.max(end, ...touched.map((token) => token.end));
  }
  return { text: text.slice(0, from) + text.slice(to), caret: from };
}

/** The text after a suggestion was chosen for the word around the caret. */
export function chooseSuggestion(text: string, { start, end }: ActiveFragment, suggestion: TokenSuggestion): Edit {
  const [before, after] = [text.slice(0, start), text.slice(end)];
  if (suggestion.kind === "skill") {
    const inserted = `/${suggestion.skill.name}${/^\s/.test(after) ? "" : " "}`;
    return { text: before + inserted + after, caret: start + inserted.length };
  }
  const leavesTwoBlanks = /\s$/.test(before) && /^\s/.test(after);
  return { text: before + after.slice(leavesTwoBlanks ? 1 : 0), caret: start };
}
