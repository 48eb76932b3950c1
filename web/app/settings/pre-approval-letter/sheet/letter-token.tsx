import { mergeAttributes, Node } from "@tiptap/core";
import { type NodeViewProps, NodeViewWrapper, ReactNodeViewRenderer } from "@tiptap/react";
import { Badge } from "@velto/ui/components/badge";
import { use } from "react";
import { isLetterFieldKey, type LetterFieldKey, letterFieldLabel } from "../document/letter-fields";
import { LetterDataContext } from "./letter-contexts";

/** Short labels for fields with short values: a badge is no wider than its value. */
const compactLabels: Partial<Record<LetterFieldKey, string>> = {
  "loan.amount": "Amount",
  "loan.downPayment": "DP",
  "loan.purchasePrice": "Price",
  "loanOfficer.nmls": "ID",
  "organization.name": "Name",
};

const EMPTY = "\u200b";

/**
 * A field in the text: its label on a badge, or its value. Both take the width of the value, so that line breaks stay
 * the same.
 */
export function LetterTokenView({ node }: Pick<NodeViewProps, "node">) {
  const data = use(LetterDataContext);
  const key = String(node.attrs.field);
  const label = letterFieldLabel(key);
  const value = (isLetterFieldKey(key) && data?.values[key]) || "";
  return (
    <NodeViewWrapper
      as="span"
      className="letter-token"
      contentEditable={false}
      data-show-values={data?.showValues}
      data-empty={!value}
      title={value ? `${label} · ${value}` : label}
    >
      <span className="letter-token-value">{value || EMPTY}</span>
      <Badge color="blue" size="sm" aria-hidden className="letter-token-badge">
        {(isLetterFieldKey(key) && compactLabels[key]) || label}
      </Badge>
    </NodeViewWrapper>
  );
}

export const LetterToken = Node.create({
  name: "letterToken",
  group: "inline",
  inline: true,
  atom: true,
  selectable: true,

  addAttributes: () => ({
    field: {
      default: "borrower.names",
      parseHTML: (element: HTMLElement) => element.getAttribute("data-letter-token"),
      renderHTML: ({ field }: Record<string, unknown>) => ({ "data-letter-token": field }),
    },
  }),

  parseHTML: () => [
    {
      tag: "span[data-letter-token]",
      getAttrs: (element) => (isLetterFieldKey(element.getAttribute("data-letter-token") ?? "") ? null : false),
    },
  ],

  renderHTML: ({ node, HTMLAttributes }) => ["span", mergeAttributes(HTMLAttributes), String(node.attrs.field)],
  renderText: ({ node }) => `{{${String(node.attrs.field)}}}`,
  addNodeView: () => ReactNodeViewRenderer(LetterTokenView, { as: "span" }),
});
