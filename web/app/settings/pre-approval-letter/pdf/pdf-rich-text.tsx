// The renderer calls these components as plain functions, outside of any page.
"use no memo";

import { ListItem, OrderedList, type Style, Text, UnorderedList, View } from "@formepdf/react";
import type { ReactNode } from "react";
import type { LetterValues } from "../document/letter-fields";
import { resolveLetterHtml } from "../document/resolve-letter-html";

/** The sheet counts in pixels, 96 per inch; the PDF in points, 72 per inch. */
export const pt = (pixels: number): number => pixels * 0.75;

interface Run {
  text: string;
  style: Style;
}

const NO_BREAK_SPACE = "\u00a0";

function styleOf(tag: string, strongStyle: Style): Style {
  if (tag === "STRONG" || tag === "B") return { fontWeight: 700, ...strongStyle };
  if (tag === "EM" || tag === "I") return { fontStyle: "italic" };
  if (tag === "U") return { textDecoration: "underline" };
  if (tag === "S" || tag === "STRIKE") return { textDecoration: "line-through" };
  return {};
}

/** The styled pieces of a paragraph; a line break is a "\n". */
export function inlineContent(nodes: Iterable<ChildNode>, strongStyle: Style = {}, style: Style = {}): Run[] {
  return [...nodes].flatMap((node) => {
    if (node.nodeType === Node.TEXT_NODE) return { text: node.textContent ?? "", style };
    if (node.nodeType !== Node.ELEMENT_NODE) return [];
    if (node.nodeName === "BR") return { text: "\n", style };
    return inlineContent(node.childNodes, strongStyle, { ...style, ...styleOf(node.nodeName, strongStyle) });
  });
}

/** The paragraph's lines as its breaks divide it. */
function splitLines(runs: Run[]): Run[][] {
  const lines: Run[][] = [[]];
  for (const run of runs) {
    if (run.text === "\n") lines.push([]);
    else lines.at(-1)?.push(run);
  }
  return lines;
}

/**
 * The renderer gives all lines of a text the same height, a browser gives each line that of its largest letters. So
 * lines are separate texts where bold text has its own size.
 */
function Line({ runs, style }: { runs: Run[]; style: Style }) {
  const size = style.fontSize ?? 0;
  const largest = Math.max(size, ...runs.map((run) => run.style.fontSize ?? 0));
  const lineHeight = largest > size && size > 0 ? ((style.lineHeight ?? 1) * largest) / size : style.lineHeight;
  const isEmpty = runs.every(({ text }) => !text || text === "\n");
  return (
    <Text style={{ ...style, lineHeight }}>
      {runs.map((run, index) => (
        <Text key={index} style={run.style}>
          {run.text}
        </Text>
      ))}
      {(isEmpty || runs.at(-1)?.text === "\n") && NO_BREAK_SPACE}
    </Text>
  );
}

const LIST_INDENT = pt(22);

/** The renderer indents list text by the width of its widest marker; the sheet always by the same width. */
function listStart(list: Element, fontSize = pt(14)): number {
  const signs = list.tagName === "OL" ? String(list.children.length).length + 1 : 1;
  return LIST_INDENT - (signs * 0.6 * fontSize + 6);
}

interface Look {
  style: Style;
  strongStyle: Style;
}

function Paragraph({ element, marginTop, style, strongStyle }: Look & { element: Element; marginTop: number }) {
  const runs = inlineContent(element.childNodes, strongStyle);
  if (strongStyle.fontSize === undefined) return <Line runs={runs} style={{ ...style, marginTop }} />;
  return splitLines(runs).map((line, index) => (
    <Line key={index} runs={line} style={{ ...style, marginTop: index ? 0 : marginTop }} />
  ));
}

function Elements({ parent, gapOf, ...look }: Look & { parent: Element; gapOf: (index: number) => number }): ReactNode {
  return [...parent.children].map((element, index) => {
    const isItem = parent.tagName === "LI";
    if (element.tagName !== "UL" && element.tagName !== "OL") {
      return <Paragraph key={index} element={element} marginTop={isItem ? 0 : gapOf(index)} {...look} />;
    }
    const List = element.tagName === "OL" ? OrderedList : UnorderedList;
    return (
      <List
        key={index}
        style={{ ...look.style, marginTop: gapOf(index), marginLeft: listStart(element, look.style.fontSize) }}
      >
        {[...element.children].map((item, place) => (
          <ListItem key={place}>
            <Elements parent={item} gapOf={gapOf} {...look} />
          </ListItem>
        ))}
      </List>
    );
  });
}

interface PdfRichTextProps {
  value: unknown;
  values: Partial<LetterValues>;
  style?: Style;
  /** Extra styles for bold text. */
  strongStyle?: Style;
  /** In pixels. */
  paragraphGap?: number;
  /** Whether the text holds pairs of labels and values. */
  details?: boolean;
}

/** One text of the letter. */
export function PdfRichText(props: PdfRichTextProps) {
  const { value, values, style = {}, strongStyle = {}, paragraphGap = 12, details = false } = props;
  if (typeof value !== "string") return null;
  const { body } = new DOMParser().parseFromString(resolveLetterHtml(value, values), "text/html");
  const gapOf = (index: number) => (index === 0 ? 0 : pt(details && index % 2 === 0 ? 16 : paragraphGap));
  return (
    <View>
      <Elements parent={body} gapOf={gapOf} style={style} strongStyle={strongStyle} />
    </View>
  );
}
