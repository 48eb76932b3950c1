import { type Extensions, Node } from "@tiptap/core";
import { StarterKit } from "@tiptap/starter-kit";

/** Formats that letter text can hold. From anything else that is pasted only the words remain. */
const CONTENT = {
  blockquote: false,
  code: false,
  codeBlock: false,
  heading: false,
  horizontalRule: false,
  link: false,
  // The letter has a single history for blocks, styles and typing: the page builder's.
  undoRedo: false,
  // Otherwise a list at the end of a text would be followed by an empty line, also in the PDF.
  trailingNode: false,
} as const;

export const letterContent: Extensions = [StarterKit.configure(CONTENT)];

/** Keeps double spaces, such as those after a full stop, as typing does. */
export const KEEP_BLANKS = { preserveWhitespace: true } as const;

/** The same formats for the page builder's own renderer, which has no option for spaces. */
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

/** Switches off all of the page builder's own formats. */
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
