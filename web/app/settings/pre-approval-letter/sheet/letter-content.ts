import { type Extensions, Node } from "@tiptap/core";
import { StarterKit } from "@tiptap/starter-kit";

/** What letter text can hold. The rest of what is pasted leaves its words behind. */
const CONTENT = {
  blockquote: false,
  code: false,
  codeBlock: false,
  heading: false,
  horizontalRule: false,
  link: false,
  // The letter has one history for blocks, styles and typing: the page builder's.
  undoRedo: false,
  // Else a list at the end of a text would be followed by an empty line, in print too.
  trailingNode: false,
} as const;

export const letterContent: Extensions = [StarterKit.configure(CONTENT)];

/** Two blanks after a full stop stay two, as while typing. */
export const KEEP_BLANKS = { preserveWhitespace: true } as const;

/** The same content for the page builder's own renderer, which can't be told how to read blanks. */
export const renderedContent: Extensions = [
  StarterKit.configure({ ...CONTENT, paragraph: false }),
  Node.create({
    name: "paragraph",
    priority: 1000,
    group: "block",
    content: "inline*",
    parseHTML: () => [{ tag: "p", ...KEEP_BLANKS }],
    renderHTML: () => ["p", 0],
  }),
];

/** Its own set, all of it left out. */
export const NO_BUILT_IN_CONTENT = {
  blockquote: false,
  bold: false,
  bulletList: false,
  code: false,
  codeBlock: false,
  document: false,
  hardBreak: false,
  heading: false,
  horizontalRule: false,
  italic: false,
  link: false,
  listItem: false,
  listKeymap: false,
  orderedList: false,
  paragraph: false,
  strike: false,
  text: false,
  textAlign: false,
  underline: false,
} as const;
