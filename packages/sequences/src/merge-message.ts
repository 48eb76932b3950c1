interface Node {
  type: string;
  attrs?: { prompt?: Node } & Record<string, unknown>;
  content?: Node[];
  text?: string;
}

/** Includes a passage's instructions among its tokens: they are a text of their own, which several members may edit. */
const PROMPT = "prompt";

/** A letter with its marks, the beginning of a node with its attributes, or the end of one. */
type Token = string;

const END = "";

function tokensOf({ content = [], text, ...node }: Node): Token[] {
  if (node.attrs?.prompt) {
    const { prompt, ...attrs } = node.attrs;
    return tokensOf({ ...node, attrs, content: [{ type: PROMPT, content: [prompt] }, ...content] });
  }
  const own = JSON.stringify(node);
  if (text !== undefined) return Array.from(text, (letter) => `${own}\n${letter}`);
  return [own, ...content.flatMap(tokensOf), END];
}

/** Puts instructions back where their passage has them. */
function close(node: Node, parent: Node): void {
  if (node.type !== PROMPT) return;
  parent.attrs = { ...parent.attrs, prompt: node.content![0]! };
  delete parent.content;
}

function documentOf(tokens: readonly Token[]): Node {
  const root: Node = { type: "" };
  const open = [root];
  for (const token of tokens) {
    const parent = open.at(-1)!;
    if (token === END) {
      open.pop();
      close(parent, open.at(-1)!);
      continue;
    }
    const end = token.indexOf("\n");
    const own = end < 0 ? token : token.slice(0, end);
    parent.content ??= [];
    const last = parent.content.at(-1);
    if (end < 0) {
      const node = JSON.parse(own) as Node;
      parent.content.push(node);
      open.push(node);
    } else if (last?.text !== undefined && JSON.stringify({ ...last, text: undefined }) === own) {
      last.text += token.slice(end + 1);
    } else parent.content.push({ ...(JSON.parse(own) as Node), text: token.slice(end + 1) });
  }
  return root.content![0]!;
}

interface Change {
  /** The part of the earlier tokens that is replaced. */
  from: number;
  to: number;
  by: Token[];
}

function changeBetween(before: readonly Token[], after: readonly Token[]): Change {
  let from = 0;
  while (from < before.length && before[from] === after[from]) from++;
  let left = 0;
  while (left < Math.min(before.length, after.length) - from && before.at(-1 - left) === after.at(-1 - left)) left++;
  return { from, to: before.length - left, by: after.slice(from, after.length - left) };
}

/**
 * Merges a message that two members edit at once, each sending the whole text: applies what one has changed since the
 * text that they saw to the text as it is now. Where both have changed the same words, the later edit counts.
 */
export function mergeMessage(stored: string, next: string, seen: string): string {
  if (stored === seen) return next;
  const [before, now, own] = [seen, stored, next].map((body) => tokensOf(JSON.parse(body) as Node)) as [
    Token[],
    Token[],
    Token[],
  ];
  const theirs = changeBetween(before, now);
  const mine = changeBetween(before, own);
  if (mine.from < theirs.to && theirs.from < mine.to) return next;
  const [first, second] = theirs.to <= mine.from ? [theirs, mine] : [mine, theirs];
  return JSON.stringify(
    documentOf([
      ...before.slice(0, first.from),
      ...first.by,
      ...before.slice(first.to, second.from),
      ...second.by,
      ...before.slice(second.to),
    ]),
  );
}
