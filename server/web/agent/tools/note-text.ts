/** Formatted text, as editors store it. */
interface Node {
  type?: string;
  text?: string;
  attrs?: { checked?: boolean; level?: number; label?: string; name?: string } | null;
  content?: Node[];
}

const LINES = new Set(["paragraph", "heading", "codeBlock", "detailsSummary"]);

const wordsIn = ({ type, text, attrs, content = [] }: Node): string => {
  if (type === "mention") return `@${attrs?.label ?? ""}`;
  if (type === "emoji") return `:${attrs?.name ?? ""}:`;
  return type === "hardBreak" ? " " : (text ?? content.map(wordsIn).join(""));
};

function linesOf(node: Node, mark = ""): string[] {
  const { type = "", attrs, content = [] } = node;
  if (LINES.has(type)) return [`${type === "heading" ? `${"#".repeat(attrs?.level ?? 1)} ` : mark}${wordsIn(node)}`];
  const own = type === "taskItem" ? `- [${attrs?.checked ? "x" : " "}] ` : type === "listItem" ? "- " : mark;
  return content.flatMap((child, index) => linesOf(child, index === 0 ? own : ""));
}

/** What a stored note says, a line each, and what is still to be ticked off in it. */
export function readNote(stored: string | null): { text: string; unticked: string[] } {
  const lines = stored === null ? [] : linesOf(JSON.parse(stored) as Node).filter((line) => line.trim());
  const text = lines.join("\n");
  return { text, unticked: untickedIn(text) };
}

export const untickedIn = (markdown: string): string[] =>
  [...markdown.matchAll(/^\s*[-*] \[ \] (.+)$/gm)].map(([, line]) => line!);
