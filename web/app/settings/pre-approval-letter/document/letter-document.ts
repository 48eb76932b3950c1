/*
 * Defines the shape of a letter, the defaults of its blocks and the letter a company starts with.
 * A letter is Puck data: root properties for the page, and a flat list of blocks whose texts are
 * HTML with tokens for fields. Defaults and the initial letter are built from the same small HTML
 * helpers, and startingLetter puts a logo block in front if the branding has one. Tokens stay in
 * the stored letter; resolveLetterPreview fills them in a copy, which the PDF code also uses to
 * learn which letters it needs.
 */
import type { Data } from "@puckeditor/core";
import { type LetterValues, letterToken } from "./letter-fields";
import type { LetterBranding } from "./organization-defaults";
import { resolveRichText } from "./resolve-letter-html";

export type LetterAlign = "left" | "center" | "right";
/**
 * When the PDF picks its font files, "serif" selects the Times family for all blocks, while
 * headings use Times under "sans" too.
 */
export type LetterFont = "sans" | "serif";

/** The style of the whole page. */
export type LetterRoot = {
  /** "brand" for the company's own colour, or a colour value. */
  accent: string;
  font: LetterFont;
  /** In pixels, 96 per inch. */
  margin: string;
};

type Style = { align: LetterAlign; spacing: number };
/**
 * The PDF limits the width to the space between the margins: with the default margin that is 816 −
 * 2 × 72 = 672 pixels.
 */
export type LogoProps = Style & { customUrl: string; width: number };

/** The properties of each block. Texts are HTML. */
export type LetterBlocks = {
  Letterhead: Style & { company: string; contact: string };
  SquareLogo: LogoProps;
  Wordmark: LogoProps;
  Heading: Style & { body: string };
  Paragraph: Style & { body: string };
  LoanDetails: Style & { left: string; right: string };
  Signature: Style & { body: string };
  Disclaimer: Style & { body: string };
  Divider: { spacing: number };
  Spacer: { height: number };
};

/**
 * Derived from the keys above, so a new block also needs an entry in blockDefaults before the code
 * compiles.
 */
export type LetterBlockType = keyof LetterBlocks;
export type LetterDocument = Data<LetterBlocks, LetterRoot>;
export type LetterBlock = LetterDocument["content"][number];

/** All blocks are in one zone, one below the other. */
export const LETTER_ZONE = "root:default-zone";

/** US Letter at 96 pixels an inch. */
export const PAGE = { width: 816, height: 1056 };

/**
 * The margin is a string, like the values of marginOptions, and has to be converted before
 * calculating with it.
 */
export const rootDefaults: LetterRoot = { accent: "brand", font: "sans", margin: "72" };
export const defaultStyle: Style = { align: "left", spacing: 24 };

/**
 * Forest equals DEFAULT_ACCENT in the organization defaults. Choosing it still differs from
 * "brand": a preset stays the same when the company's colour changes.
 */
export const accentPresets = [
  { label: "Forest", value: "#245c49" },
  { label: "Midnight", value: "#273d62" },
  { label: "Plum", value: "#6a4265" },
  { label: "Slate", value: "#475569" },
  { label: "Ink", value: "#242424" },
];

export const fontOptions: { label: string; value: LetterFont }[] = [
  { label: "Modern · Sans Serif", value: "sans" },
  { label: "Classic · Serif", value: "serif" },
];

/**
 * Values are pixels at 96 per inch, so 48 is ½ inch, 72 is ¾ inch and 96 is a full inch. The
 * default margin must be among them to show up as a choice.
 */
export const marginOptions = [
  { label: "Compact · ½ in", value: "48" },
  { label: "Comfortable · ¾ in", value: "72" },
  { label: "Generous · 1 in", value: "96" },
];

/**
 * Parts are joined as they are, without escaping. Pass only HTML or plain text that has no markup
 * characters.
 */
const paragraph = (...parts: string[]) => `<p>${parts.join("")}</p>`;
const bold = (html: string) => `<strong>${html}</strong>`;
const BREAK = "<br>";

/**
 * Complete properties for each block type. The shared style is spread first, so a spacing written
 * after it wins, such as 28 for the letterhead instead of 24. Company, loan and officer details
 * are tokens rather than text, so they follow the values given when the letter is resolved.
 */
export const blockDefaults: LetterBlocks = {
  Letterhead: {
    ...defaultStyle,
    company: paragraph(letterToken("organization.name")),
    contact: paragraph(letterToken("organization.address")) + paragraph(letterToken("organization.contact")),
    spacing: 28,
  },
  SquareLogo: { ...defaultStyle, customUrl: "", width: 64, spacing: 16 },
  Wordmark: { ...defaultStyle, customUrl: "", width: 180, spacing: 16 },
  Heading: { ...defaultStyle, body: paragraph("Pre-Approval Letter") },
  Paragraph: { ...defaultStyle, body: paragraph("Your text here.") },
  LoanDetails: {
    ...defaultStyle,
    left: [
      paragraph("Purchase Price"),
      paragraph(bold(letterToken("loan.purchasePrice"))),
      paragraph("Loan Amount"),
      paragraph(bold(letterToken("loan.amount"))),
    ].join(""),
    right: [
      paragraph("Loan Program"),
      paragraph(bold(letterToken("loan.program"))),
      paragraph("Down Payment"),
      paragraph(bold(letterToken("loan.downPayment"))),
    ].join(""),
  },
  Signature: {
    ...defaultStyle,
    body:
      paragraph("Warmly,") +
      paragraph(
        bold(letterToken("loanOfficer.name")),
        BREAK,
        letterToken("loanOfficer.title"),
        " · NMLS #",
        letterToken("loanOfficer.nmls"),
        BREAK,
        letterToken("loanOfficer.phone"),
        " · ",
        letterToken("loanOfficer.email"),
      ),
  },
  Disclaimer: {
    ...defaultStyle,
    body: paragraph(
      "This pre-approval is based on the information provided and is subject to verification of income, assets, employment, and credit; an acceptable property appraisal; and final underwriting approval. This is not a commitment to lend. Rates and terms are subject to change.",
    ),
    spacing: 0,
  },
  Divider: { spacing: 24 },
  Spacer: { height: 24 },
};

/**
 * Later spreads win: defaults, then the given properties, then the id, which can't be overridden.
 * Heading with spacing 12 therefore keeps the default "left" alignment. The cast is needed because
 * TypeScript can't tie the generic type to its properties.
 */
function block<Type extends LetterBlockType>(type: Type, id: string, props: Partial<LetterBlocks[Type]> = {}) {
  return { type, props: { ...blockDefaults[type], ...props, id } } as LetterBlock;
}

/**
 * Ids are fixed and must differ from each other, since the PDF looks up logo images by block id.
 * "company-logo" is taken by the block that startingLetter adds.
 */
export const initialLetter: LetterDocument = {
  root: { props: rootDefaults },
  content: [
    block("Letterhead", "letterhead"),
    block("Heading", "title", { body: paragraph("You're one step closer to home."), spacing: 12 }),
    block("Paragraph", "recipient", {
      body: paragraph(
        bold("Pre-Approval Letter"),
        BREAK,
        letterToken("letter.date"),
        " · Prepared for ",
        letterToken("borrower.names"),
      ),
      spacing: 28,
    }),
    block("Paragraph", "introduction", {
      body:
        paragraph("Dear ", letterToken("borrower.firstNames"), ",") +
        paragraph(
          "Congratulations! You have been pre-approved for financing toward the purchase of your new home. Based on our review of your application and credit information, you qualify for the following:",
        ),
    }),
    block("LoanDetails", "loan-details"),
    block("Paragraph", "conditions", {
      body:
        paragraph(
          "This pre-approval is valid through ",
          bold(letterToken("letter.expirationDate")),
          ". Once you've found the right property, we'll work with you to finalize the details and guide you through the next steps.",
        ) +
        paragraph("We're excited to help you make your next move. Please reach out with any questions along the way."),
    }),
    block("Signature", "signature"),
    block("Divider", "divider", { spacing: 16 }),
    block("Disclaimer", "disclaimer"),
  ],
};

/** The letter with which the designer starts, headed by the company's logo if there is one. */
export function startingLetter({ wordmark, squareLogo }: LetterBranding): LetterDocument {
  // An empty or null wordmark counts as none, and then the square logo is tried.
  const logo = wordmark ? "Wordmark" : squareLogo ? "SquareLogo" : undefined;
  // This is the shared constant itself, not a copy, so callers must not change it in place.
  if (!logo) return initialLetter;
  // A new list is made, but its blocks are the ones of initialLetter. The logo block keeps an
  // empty customUrl.
  return { ...initialLetter, content: [block(logo, "company-logo"), ...initialLetter.content] };
}

/** The rich texts of each block, with the names under which they are edited. */
export const richTextFields = {
  Letterhead: { company: "Company", contact: "Contact Details" },
  Heading: { body: "Heading" },
  Paragraph: { body: "Text" },
  LoanDetails: { left: "Left Column", right: "Right Column" },
  Signature: { body: "Signature" },
  Disclaimer: { body: "Fine Print" },
} as const satisfies { [Type in LetterBlockType]?: { [Prop in keyof LetterBlocks[Type]]?: string } };

/** Property and label of each text of a block. */
export const textsOf = (type: string): [prop: string, label: string][] =>
  Object.entries(type in richTextFields ? richTextFields[type as keyof typeof richTextFields] : {});

/** A copy of the letter in which fields are replaced by their values. */
export function resolveLetterPreview(letter: LetterDocument, values: Partial<LetterValues>): LetterDocument {
  const resolve = (block: LetterBlock) => {
    // Copied first, because the loop below overwrites texts and the letter being edited must keep
    // its tokens.
    const props: Record<string, unknown> = { ...block.props };
    // Blocks without texts, such as Divider, give an empty list here and keep their properties. A
    // text that isn't a string passes through unchanged.
    for (const [name] of textsOf(block.type)) props[name] = resolveRichText(props[name], values);
    return { ...block, props } as LetterBlock;
  };
  // Root properties are carried over by reference; only the blocks are rebuilt.
  return { ...letter, content: letter.content.map(resolve) };
}
